import { isOnDomain } from '../addresses.ts';

export interface GettyHosts {
  /** The contributor portal. */
  portal: string;
  /** The agency's web domains. */
  domains: string[];
}

export const isGettyPage = (url: string, { domains }: GettyHosts): boolean => isOnDomain(url, ...domains);
