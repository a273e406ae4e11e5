import type { AssetMetadata, TechnicalMetadata } from '../../../shared/records/asset.ts';

/**
 * Deliveries through the agencies' own web sites, as the upload queue and the agency connections call them.
 * Each portal has a browser profile of its own, in which the user stays signed in over restarts.
 */
export interface Portals extends PortalSessions, PortalUploaders {}

/** What a session check found; it never fails. */
export interface BrowserSessionCheck {
  configured: boolean;
  /** Only when the check itself could not run, for example without a connection: it then says nothing of the session. */
  error?: string;
}

export type GettySignInResult = { ok: true } | { ok: false; error: string };

export interface GettyLogin {
  username: string;
  password: string;
}

export interface PortalSessions {
  /** Shows the portal until the user has signed in there; every other end is an error with a text for the user. */
  loginAdobeBrowser(): Promise<{ ok: true }>;
  checkAdobeBrowserSession(): Promise<BrowserSessionCheck>;
  clearAdobeBrowserSession(): Promise<void>;
  loginAmazingAerialBrowser(): Promise<{ ok: true }>;
  checkAmazingAerialBrowserSession(): Promise<BrowserSessionCheck>;
  clearAmazingAerialBrowserSession(): Promise<void>;
  testGettyBrowserCredentials(username: string, password: string): Promise<GettySignInResult>;
  clearGettyBrowserSession(): Promise<void>;
}

/** One file that the queue hands to a portal. */
export interface BrowserUploadItem {
  /** The file to send. The portal shows its base name, which must be the library file's. */
  filePath: string;
  filename: string;
  mediaKind: 'photo' | 'video';
  /** Aborted when uploads are paused or the account is locked. */
  signal: AbortSignal;
  /** Bytes of the file at `filePath`. */
  size: number;
}

export interface AmazingAerialUploadItem extends BrowserUploadItem {
  /** The library file: files of one folder are sent together. */
  sourcePath: string;
}

export type GettyConnectionState = 'checking' | 'connected' | 'check-failed';

export interface GettyUploadItem extends BrowserUploadItem {
  /** SHA-256 of the library file: tells it from another file of the same name that the portal already has. */
  fingerprint: string;
  epsJpegCompanionPath?: string | null | undefined;
  /** None: the user signs in by hand, in a window that opens for it. */
  credentials?: GettyLogin | null | undefined;
  metadata: AssetMetadata;
  /** The capture time as the library has it; empty when there is none. */
  capturedAt: string;
  technical: TechnicalMetadata;
  onConnectionStatus(state: GettyConnectionState, message?: string): void;
}

/** Each upload ends with the file confirmed by the portal, or with a `PortalError`. */
export interface PortalUploaders {
  uploadAdobeInBrowser(item: BrowserUploadItem): Promise<{ bytesSent: number }>;
  uploadAmazingAerialInBrowser(item: AmazingAerialUploadItem): Promise<{ bytesSent: number }>;
  uploadGettyInBrowser(item: GettyUploadItem): Promise<{ bytesSent: number; batchId: string }>;
  /** Called on every pass of the queue, with whether a job of that agency is waiting, uploading or failed. */
  closeAdobeBrowserIfIdle(hasQueuedJobs: boolean): void;
  closeAmazingAerialBrowserIfIdle(hasQueuedJobs: boolean): void;
  closeGettyBrowserIfIdle(hasQueuedJobs: boolean): void;
}

export type PortalFailureCode =
  | 'paused'
  /** The portal could not be reached. */
  | 'agency-connection'
  /** The session has ended, or the login was refused. */
  | 'credentials'
  /** The portal reported a problem, or never confirmed the file. */
  | 'transfer'
  /** The agency refused the file. */
  | 'eligibility'
  /** The portal already has another file of this name. */
  | 'filename'
  /** Only the user can go on, in the window that is now shown. */
  | 'browser-user-action';

/** Without a code, the queue judges by the message whether it was the connection. */
export class PortalError extends Error {
  readonly failureCode?: PortalFailureCode;

  constructor(message: string, failureCode?: PortalFailureCode) {
    super(message);
    this.name = 'PortalError';
    if (failureCode) this.failureCode = failureCode;
  }
}
