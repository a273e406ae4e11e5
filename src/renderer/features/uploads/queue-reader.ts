/*
 * Keeps a sorted copy of the unfinished upload jobs and brings it up to date with each call. The
 * closure holds the list and the number of the latest change seen; a reading sends that number,
 * then replaces the list or merges the difference into it. Jobs without an entry and the finished
 * count are fetched afresh alongside.
 */
import type { ListedUploadJob, UploadQueueItem } from '../../../shared/records/upload.ts';
import type { WorkspaceContext } from '../../runtime/context.ts';

export interface QueueReading {
  /** All but the finished ones, in the order of the queue. */
  jobs: readonly ListedUploadJob[];
  /** Assets marked as queued without a job. */
  withoutJob: UploadQueueItem[];
  finishedCount: number;
}

type QueueRequests = Pick<WorkspaceContext['api'], 'getUploadQueueChanges' | 'getUploadQueueItems' | 'countUploadJobs'>;

/**
 * The position here is the sorting rank in `byTurn`, so reordering this array reorders the queue
 * on the page.
 */
const STAGES: ListedUploadJob['stage'][] = ['uploading', 'waiting', 'planned', 'failed'];

/** Reads the queue again and again: thousands of jobs once, and after that what has changed. */
export function createQueueReader(api: QueueRequests): () => Promise<QueueReading> {
  let jobs: readonly ListedUploadJob[] = [];
  let latest = -1;

  const readJobs = async () => {
    const changes = await api.getUploadQueueChanges(latest);
    // Another reading has been faster.
    if (changes.latest < latest && !changes.isWhole) return jobs;
    // No await follows until the list is updated, so overlapping readings cannot mix their number
    // and their list.
    latest = changes.latest;
    if (changes.isWhole) jobs = changes.jobs;
    else if (changes.jobs.length + changes.gone.length > 0) jobs = merged(jobs, changes.jobs, changes.gone);
    return jobs;
  };

  return async () => {
    const [withoutJob, read, finishedCount] = await Promise.all([
      api.getUploadQueueItems({ queuedWithoutJob: true }),
      readJobs(),
      api.countUploadJobs({ stages: ['completed'] }),
    ]);
    return { jobs: read, withoutJob, finishedCount };
  };
}

function merged(
  jobs: readonly ListedUploadJob[],
  changed: readonly ListedUploadJob[],
  gone: readonly number[],
): ListedUploadJob[] {
  // Changed jobs are taken out of the old list as well, or they would appear twice: with 1, 2, 3
  // listed, 2 changed and 3 gone, 1 and the new 2 remain.
  const outdated = new Set([...gone, ...changed.map(({ id }) => id)]);
  return [...changed, ...jobs.filter(({ id }) => !outdated.has(id))].sort(byTurn);
}

function byTurn(one: ListedUploadJob, other: ListedUploadJob): number {
  return (
    STAGES.indexOf(one.stage) - STAGES.indexOf(other.stage) ||
    compare(one.scheduledAt ?? '', other.scheduledAt ?? '') ||
    compare(one.createdAt, other.createdAt) ||
    one.id - other.id
  );
}

const compare = (one: string, other: string): number => (one < other ? -1 : Number(one > other));
