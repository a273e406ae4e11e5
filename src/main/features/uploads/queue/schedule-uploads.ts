import { basename } from 'node:path';
import { gettyImages } from '../../../../shared/agencies/getty-images.ts';
import type { ScheduledFile, UploadRequest } from '../../../../shared/records/upload.ts';
import { ui } from '../../../../shared/ui.ts';
import { errorCode, errorText } from '../../../../shared/values.ts';
import type { UploadLog } from '../../../diagnostics/upload-diagnostics.ts';
import type { Library } from '../../../persistence/operations.ts';
import { createSlots } from '../../../platform/slots.ts';
import { type GettyKeywordLibrary, measurePreview, requireGettyKeywords } from './check-upload.ts';
import type { KnownConnections } from './connection-check.ts';
import type { PreflightDependencies } from './preflight-item.ts';

const GETTY = gettyImages.name;
const CHECKS_AT_ONCE = 8;

const READY = { status: 'To upload', before: null } as const;

type RequestedFile = UploadRequest['files'][number];

export interface SchedulingDependencies {
  /** Throws while no library is open. */
  requireLibrary(): Library;
  uploadLog: UploadLog;
  inspectAsset: PreflightDependencies['inspectAsset'];
  unconnectedAgencies(sourcePath: string, agencies?: readonly string[], known?: KnownConnections): Promise<string[]>;
  getGettyKeywordLibrary(): GettyKeywordLibrary | null;
}

/**
 * Takes all that the user wants to send with one click into the queue by one commit: whatever ends the program, no part
 * of it is left behind. A file that cannot go does not hold up the others.
 */
export function createScheduling(dependencies: SchedulingDependencies) {
  const { requireLibrary, uploadLog, unconnectedAgencies } = dependencies;

  return async ({ files, scheduledAt, batchId }: UploadRequest): Promise<ScheduledFile[]> => {
    requireLibrary();
    const inTurn = createSlots(CHECKS_AT_ONCE);
    const known: KnownConnections = new Map();
    const check = (file: RequestedFile) => inTurn(() => requireSendable(file, known)).then(() => '', errorText);
    const refusals = await Promise.all(files.map(check));

    const library = requireLibrary();
    const schedule = ({ sourcePath, agencies }: RequestedFile, index: number): ScheduledFile => {
      const refusal = refusals[index];
      if (refusal) return { jobs: [], refusal };
      try {
        // The queue takes only what the library holds as "To upload"; until now that was derived.
        library.changeStatuses(sourcePath, Object.fromEntries(agencies.map((agency) => [agency, READY])));
        return { jobs: library.scheduleUploadJobs(sourcePath, agencies, scheduledAt, batchId), refusal: '' };
      } catch (error) {
        // The library itself has failed, as on a full disk: nothing at all is queued.
        if (errorCode(error).startsWith('SQLITE_')) throw error;
        return { jobs: [], refusal: errorText(error) };
      }
    };
    const scheduled = library.inOneCommit(() => files.map(schedule));
    files.forEach((file, index) => {
      log(file, scheduled[index], scheduledAt);
    });
    return scheduled;
  };

  /** What the library alone cannot tell. */
  async function requireSendable({ sourcePath, agencies }: RequestedFile, known: KnownConnections): Promise<void> {
    const names = await unconnectedAgencies(sourcePath, agencies, known);
    if (names.length > 0) throw new Error(ui`Not connected: ${names.join(', ')}. Connect in Agency settings first.`);
    if (agencies.includes(GETTY)) {
      const metadata = requireLibrary().getUploadPreflightInfo(sourcePath, GETTY)?.metadata ?? {};
      await requireGettyKeywords(metadata, dependencies.getGettyKeywordLibrary());
    }
    for (const agency of agencies) await measurePreview({ sourcePath, agency }, dependencies.inspectAsset);
  }

  function log({ sourcePath, agencies }: RequestedFile, found: ScheduledFile | undefined, time?: string): void {
    const { jobs = [], refusal: reason = '' } = found ?? {};
    const filename = basename(sourcePath);
    if (reason) uploadLog('warn', 'queue.add-rejected', { filename, agencies, reason });
    if (reason) return;
    uploadLog('info', time === undefined ? 'queue.items-added' : 'queue.items-planned', {
      filename,
      count: jobs.length,
      agencies: jobs.map(({ agency }) => agency),
      scheduledAt: time ?? null,
      jobIds: jobs.map(({ id }) => id),
    });
  }
}
