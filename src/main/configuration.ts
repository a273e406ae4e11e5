/** The addresses of the services the program talks to. Reserved names stand where no real one was given. */

/** Where the preset file-transfer agencies take uploads. */
export const agencyHosts = Object.freeze({
  VideoHive: 'ftps.videohive.example',
  Dreamstime: 'ftp.dreamstime.example',
  Depositphotos: 'ftp.depositphotos.example',
  '123RF': 'ftp.123rf.example',
  '123RF Video': 'sftp.123rf.example',
  Storyblocks: 'sftp.storyblocks.example',
});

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
