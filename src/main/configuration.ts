/** The addresses of the services the program talks to. Reserved names stand where no real one was given. */

/** Asked in turn to tell an internet outage from a failing server. */
export const connectivityProbes: readonly string[] = [
  'https://www.gstatic.com/generate_204',
  'https://www.cloudflare.com/cdn-cgi/trace',
];

const serverOrigin = 'https://ferlane.example';

/** Where the program signs in, and whose web pages it opens. An unpackaged run may name another server. */
export const ferlaneServer = (isPackaged: boolean, environment = process.env): string =>
  (!isPackaged && environment.FERLANE_SERVER) || serverOrigin;

export const updateManifestUrl = `${serverOrigin}/updates/latest.json`;

/** Verifies the keyword dictionaries. The private half stays with the publisher. */
export const DICTIONARY_PUBLIC_KEY_PEM = `-----BEGIN PUBLIC KEY-----
MCowBQYDK2VwAyEAaOkZ93+vUQQpcLAZlUrbOvZCg6CMqHiXT0yyBEEHLzU=
-----END PUBLIC KEY-----
`;

/** Verifies new versions of the program. The private half stays with the publisher. */
export const UPDATE_PUBLIC_KEY_PEM = `-----BEGIN PUBLIC KEY-----
MCowBQYDK2VwAyEAyCVdIpbru1O4FOfNfkxhf8+gup5XjoTMppeQ1D+PHAY=
-----END PUBLIC KEY-----
`;

/** The agencies' contributor portals, with the domains on which they may open further windows. */
const portals = {
  adobe: { portal: 'contributor.stock.adobe.com', domain: 'adobe.com', stockDomain: 'stock.adobe.com' },
  getty: { portal: 'esp.gettyimages.com', domains: ['gettyimages.com', 'istockphoto.com'] },
  amazingAerials: {
    // The user enters it.
    site: '',
    domain: '',
    // The site also lets people in with a Google account, through a service of its own.
    signInHost: 'accounts.google.com',
    signInDomain: 'accounts.dev',
  },
};

export type PortalHosts = typeof portals;

/** An unpackaged run may use the test portals instead, which play all of them on this computer. */
export function portalHosts(isPackaged: boolean, environment = process.env): PortalHosts {
  if (isPackaged || !environment.FERLANE_TEST_PORTALS) return portals;
  return {
    adobe: { portal: 'contributor.stock.adobe.example', domain: 'adobe.example', stockDomain: 'stock.adobe.example' },
    getty: { portal: 'esp.gettyimages.example', domains: ['gettyimages.example', 'istockphoto.example'] },
    amazingAerials: { ...portals.amazingAerials, site: 'www.amazingaerials.example', domain: 'amazingaerials.example' },
  };
}
