import { rm } from 'node:fs/promises';
import type { ConnectionCheck } from '../../../../shared/records/agency.ts';
import { VECTOR_EXTENSIONS } from '../../../../shared/rules/media-types.ts';
import { ui } from '../../../../shared/ui.ts';
import { errorCode } from '../../../../shared/values.ts';
import type { UploadLog } from '../../../diagnostics/upload-diagnostics.ts';
import type { PageMessages } from '../../../ipc/page-messages.ts';
import { extensionOf } from '../../../platform/file-names.ts';
import type { AgencyConnections } from '../../agencies/types.ts';
import type { BrowserSessionCheck, GettyConnectionState, GettyLogin, Portals } from '../../portals/types.ts';
import type { ClaimedUpload, Delivery } from './job-runner.ts';
import { stageForBrowser } from './stage-for-browser.ts';
import { UploadFailure } from './upload-failure.ts';
import type { UploadFile } from './upload-file.ts';

interface PortalDependencies extends AgencyConnections {
  portals: Portals;
  messages: Pick<PageMessages, 'toAll'>;
  uploadLog: UploadLog;
}

/** One way through an agency's web site: first the sign-in, then the file. */
export interface PortalDelivery {
  signIn(upload: ClaimedUpload): Promise<void>;
  send(upload: ClaimedUpload, file: UploadFile): Promise<Delivery>;
}

/** By agency. */
export function createPortalDeliveries(dependencies: PortalDependencies): Record<string, PortalDelivery> {
  const { portals, messages, uploadLog, uploadCredentialsForAgency, recordAgencyConnectionResult } = dependencies;
  const gettyLogins = new WeakMap<ClaimedUpload, GettyLogin>();

  return {
    'Adobe Stock': {
      signIn: (upload) =>
        requireSession(upload, portals.checkAdobeBrowserSession, {
          expired: ui('Adobe browser session expired. Sign in again in Agency settings.'),
        }),
      send: async (upload, file) => {
        const isStaged = file.copy !== null || VECTOR_EXTENSIONS.has(extensionOf(upload.job.sourcePath));
        const filePath = isStaged ? await staged(upload, file, 'adobe') : file.path;
        return through(await portals.uploadAdobeInBrowser({ ...itemOf(upload, file), filePath }));
      },
    },
    AmazingAerials: {
      signIn: (upload) =>
        requireSession(upload, portals.checkAmazingAerialBrowserSession, {
          expired: ui('AmazingAerials session expired. Sign in again in Agency settings.'),
        }),
      send: async (upload, file) =>
        through(
          await portals.uploadAmazingAerialInBrowser({ ...itemOf(upload, file), sourcePath: upload.job.sourcePath }),
        ),
    },
    'Getty Images / iStock': {
      signIn: async (upload) => {
        const login = await savedLogin(upload.job.agency);
        if (login) gettyLogins.set(upload, login);
        upload.log('browser.login-starting-at-upload', { savedCredentialsAvailable: login !== null });
      },
      send: async (upload, file) => {
        const { job, info } = upload;
        const filePath = file.copy ? await staged(upload, file, 'getty') : file.path;
        const result = await portals.uploadGettyInBrowser({
          ...itemOf(upload, file),
          filePath,
          fingerprint: upload.source.fingerprint,
          epsJpegCompanionPath: info.epsJpegCompanionPath,
          credentials: gettyLogins.get(upload),
          metadata: info.metadata,
          capturedAt: info.technical.captured ?? '',
          technical: info.technical,
          onConnectionStatus: (state, message) => reportGettyConnection(job.id, job.agency, state, message),
        });
        return through(result);
      },
    },
  };

  async function requireSession(
    { job, log }: ClaimedUpload,
    check: () => Promise<BrowserSessionCheck>,
    { expired }: { expired: string },
  ): Promise<void> {
    const { configured, error } = await check();
    // The check itself has failed, for example without a connection: nothing is known of the session.
    if (!configured && error) throw new Error(error);
    recordAgencyConnectionResult(job.agency, configured, 'Browser');
    if (!configured) throw new UploadFailure(expired, 'credentials');
    log('browser.session-available');
  }

  /** Without a complete one the user signs in by hand. */
  async function savedLogin(agency: string): Promise<GettyLogin | null> {
    try {
      const { username, password } = await uploadCredentialsForAgency(agency);
      return username && password ? { username, password } : null;
    } catch (error) {
      if (errorCode(error) === 'ENOENT') return null;
      throw error;
    }
  }

  function reportGettyConnection(jobId: number, agency: string, state: GettyConnectionState, message?: string): void {
    if (state !== 'checking') recordAgencyConnectionResult(agency, state === 'connected', 'Browser');
    const result: ConnectionCheck = { state, ...(message && { message }) };
    messages.toAll('onAgencyConnectionStatus', { agency, result });
    uploadLog(state === 'check-failed' ? 'warn' : 'info', 'connection.upload-status', { jobId, agency, ...result });
  }
}

const through = ({ bytesSent }: { bytesSent: number }): Delivery => ({ bytesSent, connectionType: 'Browser' });

const itemOf = ({ job, signal }: ClaimedUpload, { path, size }: UploadFile) => ({
  filePath: path,
  filename: job.filename,
  mediaKind: job.mediaKind,
  signal,
  size,
});

/** The file under its own name. */
async function staged({ job, cleanUps }: ClaimedUpload, file: UploadFile, portal: 'adobe' | 'getty'): Promise<string> {
  const folder = file.copy?.directory;
  const { path, directory } = await stageForBrowser(file.path, job.filename, { folder, portal });
  if (directory) cleanUps.push(() => rm(directory, { recursive: true, force: true }));
  return path;
}
