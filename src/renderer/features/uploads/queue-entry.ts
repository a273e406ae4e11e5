/*
 * Turns upload jobs, and queued items that have no job, into the entries that the lists of the
 * queue page draw. The builders for waiting, planned and failed entries start from plainEntry and
 * spread what else is known over it, so the later spread wins wherever two of them set the same
 * field. What is known comes from outside as a preflight verdict and a connection check; nothing
 * here asks for either. The status is the shown text itself, and statusLook finds its colour by
 * comparing that text.
 */
import type { ConnectionCheck } from '../../../shared/records/agency.ts';
import type { ListedUploadJob, UploadItem, UploadQueueItem } from '../../../shared/records/upload.ts';
import { ui } from '../../../shared/ui.ts';

/** Whether a queued file may go, as far as the page knows. The queue itself looks again before each transfer. */
export type PreflightVerdict =
  | { state: 'checking' }
  | { state: 'refused'; code: PreflightRefusal; reason: string }
  | { state: 'ok'; metadataReady: boolean };

export type PreflightRefusal = 'file' | 'filename' | 'excluded' | 'eligibility' | 'failed';

/** What a section of the queue page lists. */
export interface QueueListEntry extends UploadItem {
  /** None for an asset that is marked as queued but has no job. */
  id?: number;
  filename: string;
  mediaKind: 'photo' | 'video';
  /**
   * The size may be unknown, which is null and not zero.
   */
  fileSizeBytes: number | null;
  withoutSound?: 0 | 1;
  status: string;
  note: string | null;
  preflightReason?: string;
  preflightBlocked?: boolean;
  metadataWarning?: string | null;
  scheduledAt?: string | null;
  batchId?: string | null;
  createdAt?: string;
}

export const GETTY = 'Getty Images / iStock';
export const STILL_ALLOWED = ui('Metadata incomplete — allowed to upload');

/** Jobs and items with the same key stand for the same asset at the same agency. */
export const queueItemKey = ({ sourcePath, agency }: UploadItem): string => `${sourcePath}\0${agency}`;

const REFUSALS: Record<PreflightRefusal, string> = {
  file: ui('File unavailable'),
  filename: ui('Filename needs attention'),
  excluded: ui('Agency excluded'),
  eligibility: ui('Not eligible'),
  failed: ui('Preflight failed'),
};
/**
 * Built with the same ui texts as the statuses: a status reworded in one place alone would no
 * longer be found and would lose its colour.
 */
const FAILURES = new Set([...Object.values(REFUSALS), ui('Failed')]);
const WARNINGS = new Set([ui('Check connection'), ui('Metadata incomplete')]);

export function statusLook(status: string): '' | 'error' | 'warning' {
  if (FAILURES.has(status)) return 'error';
  return WARNINGS.has(status) ? 'warning' : '';
}

/** An agency that can be sent to now; Getty's sign-in is tested only when its upload starts. */
export const isUsable = (agency: string, connection: ConnectionCheck | undefined): boolean =>
  agency === GETTY ? connection?.state !== 'unsupported' : connection?.state === 'connected';

export function waitingEntry(
  job: ListedUploadJob | UploadQueueItem,
  verdict: PreflightVerdict | undefined,
  connection: ConnectionCheck | undefined,
): QueueListEntry {
  // A verdict that allows the upload with incomplete metadata replaces the job's own
  // metadataWarning, since its note is spread last.
  return { ...plainEntry(job), ...waitingState(job, verdict, connection), ...metadataNote(verdict) };
}

export function plannedEntry(job: ListedUploadJob, verdict: PreflightVerdict | undefined): QueueListEntry {
  // Planned stands unless the file is refused: a verdict with the code filename turns the status
  // into the text for that code and sets preflightBlocked, while other verdicts add no status.
  return { ...plainEntry(job), status: ui('Planned'), ...refusal(verdict), ...metadataNote(verdict) };
}

export const failedEntry = (job: ListedUploadJob): QueueListEntry => ({
  ...plainEntry(job),
  status: ui('Failed'),
});

function plainEntry(job: ListedUploadJob | UploadQueueItem): QueueListEntry {
  const { sourcePath, agency, filename, mediaKind, fileSizeBytes } = job;
  const shared = { sourcePath, agency, filename, mediaKind, fileSizeBytes, status: '' };
  // The id tells a job from an item without one; such an item has a note of its own, whereas a job
  // shows its last error in that place.
  if (!('id' in job)) return { ...shared, note: job.note };
  const { id, error, metadataWarning, withoutSound, scheduledAt, batchId, createdAt } = job;
  return { ...shared, note: error, id, metadataWarning, withoutSound, scheduledAt, batchId, createdAt };
}

/**
 * Status is required, so each branch of waitingState has to name one.
 */
type State = Pick<QueueListEntry, 'status'> & Partial<QueueListEntry>;

/**
 * The first matching reason wins, so the order is the rule: a folder that is away comes before the
 * verdict, and the verdict before the other failure codes. A job that failed on the network but is
 * still being checked therefore shows as checking.
 */
function waitingState(
  job: ListedUploadJob | UploadQueueItem,
  verdict: PreflightVerdict | undefined,
  connection: ConnectionCheck | undefined,
): State {
  const { failureCode, error } = 'id' in job ? job : { failureCode: null, error: null };
  if (failureCode === 'folder-away') return { status: ui('File unavailable') };
  if (!verdict || verdict.state === 'checking') return { status: ui('Checking…') };
  // The cast holds because refusal fills in the status for just this state.
  if (verdict.state === 'refused') return refusal(verdict) as State;
  if (failureCode === 'network')
    return {
      status: ui('Retrying internet'),
      note: error ?? ui('Waiting for internet connection; retrying for up to one hour.'),
    };
  if (failureCode === 'paused') return { status: ui('Paused by you') };
  if (failureCode === 'interrupted') return { status: ui('Resume pending') };
  // Returns before the connection and metadata tests below, so incomplete metadata shows for this
  // agency in the warning and not in the status.
  if (job.agency === GETTY) return { status: connection?.state === 'checking' ? ui('Signing in') : ui('In queue') };
  // No check at all counts like a failed one, and so does one that is still running.
  if (connection?.state !== 'connected') return { status: ui('Check connection') };
  return { status: verdict.metadataReady ? ui('In queue') : ui('Metadata incomplete') };
}

function refusal(verdict: PreflightVerdict | undefined): Partial<QueueListEntry> {
  if (verdict?.state !== 'refused') return {};
  return { status: REFUSALS[verdict.code], preflightReason: verdict.reason, preflightBlocked: true };
}

const metadataNote = (verdict: PreflightVerdict | undefined): Partial<QueueListEntry> =>
  verdict?.state === 'ok' && !verdict.metadataReady ? { metadataWarning: STILL_ALLOWED } : {};
