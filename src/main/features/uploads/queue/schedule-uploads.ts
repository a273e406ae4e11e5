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
    const check = ({ sourcePath, agencies }: RequestedFile) =>
      Promise.all(
        agencies.map((agency) => inTurn(() => requireSendable(sourcePath, agency, known)).then(() => '', errorText)),
      );
    const refusals = await Promise.all(files.map(check));

    const library = requireLibrary();
    const schedule = ({ sourcePath, agencies }: RequestedFile, index: number): ScheduledFile => {
      const result: ScheduledFile = { jobs: [], refusals: [] };
      for (const [place, agency] of agencies.entries()) {
        const refusal = refusals[index]?.[place];
        try {
          if (refusal) throw new Error(refusal);
          // The queue takes only what the library holds as "To upload"; until now that was derived.
          library.changeStatuses(sourcePath, { [agency]: READY });
          result.jobs.push(...library.scheduleUploadJobs(sourcePath, [agency], scheduledAt, batchId));
        } catch (error) {
          // The library itself has failed, as on a full disk: nothing at all is queued.
          if (errorCode(error).startsWith('SQLITE_')) throw error;
          result.refusals.push({ agency, reason: errorText(error) });
        }
      }
      return result;
    };
    const scheduled = library.inOneCommit(() => files.map(schedule));
    files.forEach((file, index) => {
      log(file, scheduled[index], scheduledAt);
    });
    return scheduled;
  };

  /** What the library alone cannot tell. */
  async function requireSendable(sourcePath: string, agency: string, known: KnownConnections): Promise<void> {
    const names = await unconnectedAgencies(sourcePath, [agency], known);
    if (names.length > 0) throw new Error(ui`Not connected: ${agency}. Connect in Agency settings first.`);
    if (agency === GETTY) {
      const metadata = requireLibrary().getUploadPreflightInfo(sourcePath, GETTY)?.metadata ?? {};
      await requireGettyKeywords(metadata, dependencies.getGettyKeywordLibrary());
    }
    await measurePreview({ sourcePath, agency }, dependencies.inspectAsset);
  }

  function log({ sourcePath }: RequestedFile, found: ScheduledFile | undefined, time?: string): void {
    const { jobs = [], refusals = [] } = found ?? {};
    const filename = basename(sourcePath);
    for (const { agency, reason } of refusals) uploadLog('warn', 'queue.add-rejected', { filename, agency, reason });
    if (jobs.length === 0) return;
    uploadLog('info', time === undefined ? 'queue.items-added' : 'queue.items-planned', {
      filename,
      count: jobs.length,
      agencies: jobs.map(({ agency }) => agency),
      scheduledAt: time ?? null,
      jobIds: jobs.map(({ id }) => id),
    });
  }
}
