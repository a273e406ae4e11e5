/** Whether an address is https on exactly this host. */
export const isOnHost = (url: string, host: string): boolean => hostOf(url) === host;

/** Whether an address is https on one of these domains or a subdomain of it. */
export function isOnDomain(url: string, ...domains: string[]): boolean {
  const host = hostOf(url);
  return domains.some((domain) => host === domain || host.endsWith(`.${domain}`));
}

function hostOf(url: string): string {
  const address = URL.canParse(url) ? new URL(url) : null;
  return address?.protocol === 'https:' ? address.hostname : '';
}
