import type { AgencyConnectionResult, ConnectionType } from '../../../shared/records/agency.ts';
import type { UploadLog } from '../../diagnostics/upload-diagnostics.ts';
import type { Connect } from '../../integrations/transports/connect.ts';
import type { UploadCredentials } from '../../integrations/transports/types.ts';
import type { GetDatabase } from '../../persistence/operations.ts';
import type { SecureStorage } from '../../security/secure-storage.ts';
import type { PortalSessions } from '../portals/types.ts';

/** What the upload queue needs of the agencies' logins. */
export interface AgencyConnections {
  /**
   * The saved login for one kind of file. Rejects with the code "ENOENT" when a built-in agency has none, and with the
   * failure code "unsupported" when nothing is saved for any other.
   */
  uploadCredentialsForAgency(agency: string, mediaKind?: 'photo' | 'video'): Promise<UploadCredentials>;
  /** Null when it could not be stored; the caller goes on. Without a type, the agency's usual one. */
  recordAgencyConnectionResult(
    agency: string,
    ok: boolean,
    connectionType?: ConnectionType,
  ): AgencyConnectionResult | null;
}

export interface AgencyConnectionsDependencies extends SecureStorage {
  userData: string;
  getDatabase: GetDatabase;
  uploadLog: UploadLog;
  /** Told what a login consists of before an upload uses it. */
  hideLogin(texts: readonly (string | undefined)[]): void;
  /** Opens a connection to a file server. */
  connect: Connect;
  portals: PortalSessions;
  /** Whether an upload to this agency has signed in, as soon as that is known; false when there is none. */
  isUploadingTo(agency: string): Promise<boolean>;
  /** A login was saved, or the user has signed in to a web site. */
  whenConnected(): void;
}
