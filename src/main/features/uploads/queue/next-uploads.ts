import { amazingAerials } from '../../../../shared/agencies/amazing-aerials.ts';
import { gettyImages } from '../../../../shared/agencies/getty-images.ts';
import { agencyNamed } from '../../../../shared/agencies/index.ts';
import type { UploadSettings } from '../../../../shared/records/upload.ts';
import { sortWaitingUploadJobs } from '../../../../shared/rules/upload-priority.ts';
import type { QueuedUpload } from '../../../persistence/operations.ts';
import { planBatch } from '../../portals/amazing-aerials/plan-batch.ts';
import { isServerSilent, type UploadTask } from './queue-state.ts';

const AMAZING_AERIALS = amazingAerials.name;

const MOST_AT_ONCE = 10;
/** Photos take longer to be made ready than to be sent. */
const READ_AHEAD = 8;
/** Of long videos two are enough. */
const READ_AHEAD_BYTES = 200_000_000;

export interface UploadConditions {
  settings: Partial<UploadSettings>;
  /** Adobe Stock goes through its web portal. */
  adobeByBrowser: boolean;
  /** Its agency's server does not answer. */
  isResting(job: QueuedUpload): boolean;
  /** How many uploads its agency's server takes at once. */
  placesFor(job: QueuedUpload): number;
}

export interface NextUploads {
  now: QueuedUpload[];
  /** Likely the next ones: their files can be read meanwhile. */
  soon: QueuedUpload[];
}

/**
 * Which waiting jobs start now, in order. Web portals take many files in one go, so that their jobs start together;
 * the user's limits hold for all others.
 */
export function nextUploads(
  jobs: readonly QueuedUpload[],
  tasks: ReadonlyMap<number, UploadTask>,
  conditions: UploadConditions,
): NextUploads {
  const next: NextUploads = { now: [], soon: [] };
  const isHeld = ({ failureCode }: QueuedUpload) => failureCode === 'network' || failureCode === 'folder-away';
  const waiting = jobs.filter((job) => job.stage === 'waiting' && !isHeld(job));
  if (waiting.length === 0) return next;
  const uploading = jobs.filter(({ id, stage }) => stage === 'uploading' && !tasks.get(id)?.isSent);
  const sending = [...tasks.values()].filter(({ isSent }) => !isSent);
  const running = countRunning(uploading, sending);
  const limits = limitsOf(waiting, conditions);
  let bytesAhead = 0;
  const isEnough = () => next.soon.length === READ_AHEAD || (next.soon.length >= 2 && bytesAhead > READ_AHEAD_BYTES);
  const silent = sending.filter(isServerSilent).length;
  let capacity = limits.total + silent - Math.max(uploading.length, sending.length);

  const batch = new Set(
    running.of(AMAZING_AERIALS) > 0
      ? []
      : planBatch(waiting.filter((job) => job.agency === AMAZING_AERIALS && !conditions.isResting(job))),
  );
  for (const job of sortWaitingUploadJobs(waiting, conditions.settings)) {
    if (capacity <= 0 && isEnough()) break;
    if (tasks.has(job.id) || (job.agency === AMAZING_AERIALS && !batch.has(job))) continue;
    // Asked only here: of thousands, few are looked at.
    if (conditions.isResting(job)) continue;
    const hasRoom =
      capacity > 0 &&
      running.of(job.agency) < Math.min(limits.of(job.agency), conditions.placesFor(job)) &&
      running.of(job.agency, job.mediaKind) < limits.ofKind(job);
    if (hasRoom) {
      running.add(job);
      next.now.push(job);
      capacity--;
    } else if (!isEnough()) {
      next.soon.push(job);
      bytesAhead += job.fileSizeBytes ?? 0;
    }
  }
  return next;
}

/** The user's two limits, whatever is stored. */
export function userLimits({ maxConcurrent, maxPerAgency }: Partial<UploadSettings>): [total: number, agency: number] {
  const total = within(Math.trunc(Number(maxConcurrent)) || 3, MOST_AT_ONCE);
  return [total, within(Math.trunc(Number(maxPerAgency)) || 2, total)];
}

const within = (value: number, most: number): number => Math.min(most, Math.max(1, value));

function limitsOf(waiting: readonly QueuedUpload[], { settings, adobeByBrowser, isResting }: UploadConditions) {
  const [total, perAgency] = userLimits(settings);
  const batchOf = (agency: string) => {
    const website = agencyNamed(agency)?.website;
    return website?.isOptional && !adobeByBrowser ? undefined : website?.batch;
  };
  const portal = waiting.find((job) => batchOf(job.agency) && !isResting(job))?.agency;
  return {
    total: Math.max(total, (portal && batchOf(portal)?.all) || 0),
    of: (agency: string) => batchOf(agency)?.all ?? perAgency,
    ofKind({ agency, mediaKind, withoutSound }: QueuedUpload) {
      // Each needs a copy first.
      if (agency === gettyImages.name && withoutSound) return 1;
      return batchOf(agency)?.[mediaKind] ?? perAgency;
    },
  };
}

/** By agency and kind of file; an upload that has not claimed its job yet counts too. */
function countRunning(uploading: readonly QueuedUpload[], tasks: readonly UploadTask[]) {
  const counts = new Map<string, number>();
  const of = (agency: string, kind = '') => counts.get(`${kind} ${agency}`) ?? 0;
  const add = ({ agency, mediaKind }: UploadTask | QueuedUpload) => {
    for (const kind of ['', mediaKind]) counts.set(`${kind} ${agency}`, of(agency, kind) + 1);
  };
  const claimed = new Set(uploading.map(({ id }) => id));
  for (const job of [...uploading, ...tasks.filter(({ id }) => !claimed.has(id))]) add(job);
  return { of, add };
}
