import type { Workload } from './image-dimensions.ts';

const MAX_JOBS = 5;
/** How much work of each kind runs at a time. */
const ROOM = { photos: 2, drawings: 2, slowDrawings: 1 };
type Kind = keyof typeof ROOM;
/** How much of it a job is. */
const LOADS: Record<Workload, { kind: Kind; load: number }> = {
  light: { kind: 'photos', load: 0 },
  heavy: { kind: 'photos', load: 1 },
  huge: { kind: 'photos', load: ROOM.photos },
  drawing: { kind: 'drawings', load: 1 },
  'slow drawing': { kind: 'slowDrawings', load: 1 },
};

interface ThumbnailJob {
  path: string;
  workload: Workload;
  /** Asked when a job is picked: whether somebody is looking at an empty place. */
  isInteractive(): boolean;
  run(): Promise<string | null>;
}

export interface ThumbnailQueue {
  /** Answers the job's result, or null when the program quits before it started. */
  add(job: ThumbnailJob): Promise<string | null>;
  /** The order in which the page wants pictures; unlisted files come last. */
  setPriorityOrder(paths: string[]): void;
  /** To be called when somebody has begun to wait for a job that was queued before: it may start at once now. */
  pump(): void;
  hasInteractive(): boolean;
  counts(): { active: number; queued: number };
}

type QueuedJob = ThumbnailJob & { resolve(result: string | null): void; reject(error: unknown): void };

/** Runs render jobs, what the user looks at first; background work never takes the last place. */
export function createThumbnailQueue(isShuttingDown: () => boolean): ThumbnailQueue {
  let queued: QueuedJob[] = [];
  let order = new Map<string, number>();
  let active = 0;
  const room = { ...ROOM };

  const pump = () => {
    if (isShuttingDown()) {
      for (const job of queued) job.resolve(null);
      queued = [];
    }
    while (active < MAX_JOBS) {
      const job = pick(queued, order, room);
      if (!job || (active >= MAX_JOBS - 1 && !job.isInteractive())) return;
      queued.splice(queued.indexOf(job), 1);
      start(job);
    }
  };

  const start = (job: QueuedJob) => {
    active++;
    const { kind, load } = LOADS[job.workload];
    room[kind] -= load;
    Promise.resolve()
      .then(job.run)
      .then(job.resolve, job.reject)
      .finally(() => {
        active--;
        room[kind] += load;
        pump();
      });
  };

  return {
    add: (job) =>
      new Promise((resolve, reject) => {
        queued.push({ ...job, resolve, reject });
        pump();
      }),
    setPriorityOrder: (paths) => {
      order = new Map(paths.map((path, position) => [path, position]));
      pump();
    },
    pump,
    hasInteractive: () => queued.some((job) => job.isInteractive()),
    counts: () => ({ active, queued: queued.length }),
  };
}

/** Interactive before background, then the page's order, then first come, first served. */
function pick(queued: QueuedJob[], order: ReadonlyMap<string, number>, room: typeof ROOM): QueuedJob | null {
  let best: { job: QueuedJob; interactive: boolean; position: number } | null = null;
  for (const job of queued) {
    const { kind, load } = LOADS[job.workload];
    if (load > room[kind]) continue;
    const interactive = job.isInteractive();
    const position = order.get(job.path) ?? Number.POSITIVE_INFINITY;
    const isBetter = !best || (interactive === best.interactive ? position < best.position : interactive);
    if (isBetter) best = { job, interactive, position };
  }
  return best?.job ?? null;
}
