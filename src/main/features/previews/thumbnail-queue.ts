const MAX_JOBS = 5;
const MAX_LARGE_JOBS = 2;

interface ThumbnailJob {
  path: string;
  /** Heavy to decode: only two of these run at once. */
  large: boolean;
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
  let activeLarge = 0;

  const pump = () => {
    if (isShuttingDown()) {
      for (const job of queued) job.resolve(null);
      queued = [];
    }
    while (active < MAX_JOBS) {
      const job = pick(queued, order, activeLarge < MAX_LARGE_JOBS);
      if (!job || (active >= MAX_JOBS - 1 && !job.isInteractive())) return;
      queued.splice(queued.indexOf(job), 1);
      start(job);
    }
  };

  const start = (job: QueuedJob) => {
    active++;
    if (job.large) activeLarge++;
    Promise.resolve()
      .then(job.run)
      .then(job.resolve, job.reject)
      .finally(() => {
        active--;
        if (job.large) activeLarge--;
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
function pick(queued: QueuedJob[], order: ReadonlyMap<string, number>, mayBeLarge: boolean): QueuedJob | null {
  let best: { job: QueuedJob; interactive: boolean; position: number } | null = null;
  for (const job of queued) {
    if (job.large && !mayBeLarge) continue;
    const interactive = job.isInteractive();
    const position = order.get(job.path) ?? Number.POSITIVE_INFINITY;
    const isBetter = !best || (interactive === best.interactive ? position < best.position : interactive);
    if (isBetter) best = { job, interactive, position };
  }
  return best?.job ?? null;
}
