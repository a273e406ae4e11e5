/** What the user does with one agency. */
export interface AgencyInclusionFlags {
  enabled: boolean;
  photos: boolean;
  videos: boolean;
  exclusive: boolean;
}

/** By agency name. An agency that is missing has no stored choice yet. */
export type AgencyInclusion = Record<string, AgencyInclusionFlags>;

/** FTPS is explicit TLS. */
export type TransferProtocol = 'FTP' | 'FTPS' | 'SFTP';
export type ConnectionType = TransferProtocol | 'Browser';

/** The public details of a file-transfer agency, as the preference `agency.custom` holds them. */
export interface CustomAgency {
  name: string;
  protocol?: TransferProtocol;
  /** Empty where the agency's server is not known. */
  host?: string;
  port?: number;
  /** Empty until a login has been saved. */
  username?: string;
  folder?: string;
}

/** The same with the state of its login. */
export interface CustomAgencyEntry extends CustomAgency {
  configured: boolean;
  /** The logins of all these agencies lie in one file: when it cannot be read, every entry says so. */
  credentialsUnreadable: boolean;
  /** With a working storage, an unreadable login can be removed or replaced. */
  secureStorageAvailable: boolean;
}

export interface ServerAddress {
  host: string;
  port: number;
}

/** What the user types to connect one of the built-in file-transfer agencies. */
export interface ServerLogin extends ServerAddress {
  username: string;
  /** Never trimmed: a space can belong to it. */
  password: string;
}

export interface WebLogin {
  username: string;
  /** For a test: empty to use the saved one. */
  password: string;
}

/** What the user types to connect an agency of their own, or a preset. */
export interface CustomAgencyLogin extends ServerLogin {
  name: string;
  protocol: TransferProtocol;
  /** Empty for the folder in which the login lands. */
  folder: string;
}

export type ConnectionTest =
  | { ok: true }
  | {
      ok: false;
      error: string;
      /** SFTP: what the server shows now, as agencies publish it. It has shown another one before. */
      newFingerprint?: string;
    };

/** `saved`: the saved login was tested, not a new one. */
export type WebLoginTest = ConnectionTest & { saved?: boolean };

/** The outcome of an agency's last test, check, sign-in or completed upload. */
export interface AgencyConnectionResult {
  status: 'connected' | 'failed';
  checkedAt: string;
  connectionType: ConnectionType;
}

/** By agency name; Adobe Stock has one for each way to it: "Adobe Stock:SFTP" and "Adobe Stock:Browser". */
export type AgencyConnectionResults = Record<string, AgencyConnectionResult>;

/** Whether what is saved for an agency still opens it. */
export interface ConnectionCheck {
  state:
    | 'connected'
    /** Checked when an upload starts. */
    | 'deferred'
    | 'checking'
    | 'credentials-required'
    | 'renew-credentials'
    | 'check-failed'
    | 'unsupported';
  message?: string;
}

/** What is saved for one of the built-in agencies; never the password. */
export interface CredentialStatus {
  configured: boolean;
  secureStorageAvailable: boolean;
  username?: string;
  host?: string;
  port?: number;
  /** The file is there, but cannot be read. */
  error?: string;
  /** Only when the secure storage is unavailable. */
  platform?: string;
  diagnostics?: SecureStorageDetails;
}

/** What is known of the system's store for secrets when it does not work. */
export interface SecureStorageDetails {
  platform: string;
  backend: string;
  syncAvailable: boolean;
  asyncAvailable: boolean;
  shellVersion: string;
  appPath: string;
  packaged: boolean;
}

/** Whether the user is signed in to an agency's web site. */
export interface BrowserSessionStatus {
  configured: boolean;
  lastConnection?: AgencyConnectionResult | null;
  /** The check could not decide. */
  error?: string;
}
