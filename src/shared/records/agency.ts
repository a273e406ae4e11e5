/** What the user does with one agency. */
export interface AgencyInclusionFlags {
  enabled: boolean;
  photos: boolean;
  videos: boolean;
  exclusive: boolean;
}

/** By agency name. An agency that is missing has no stored choice yet. */
export type AgencyInclusion = Record<string, AgencyInclusionFlags>;

/** A file-transfer agency. */
export interface CustomAgency {
  name: string;
  protocol?: 'FTP' | 'FTPS' | 'SFTP';
  host?: string;
  port?: number;
  username?: string;
  folder?: string;
}

/** An agency's answer to a connection test. */
export interface ConnectionResult {
  ok: boolean;
  message?: string;
  checkedAt?: string;
  [detail: string]: unknown;
}
