import { onAbort } from './ending.ts';
import { PortalError } from './types.ts';

/** A file on its way through a driver. Its first outcome counts. */
export interface Entry<Item, Result> {
  readonly item: Item;
  isSettled(): boolean;
  succeed(result: Result): void;
  fail(error: unknown): void;
}

interface Options<Item, Result> {
  /** How long files are gathered before a batch is formed. */
  collectMs: number;
  /** Between a batch and the gathering of the next one. */
  pauseMs: number;
  paused: string;
  /** Chooses the next batch out of the waiting files. */
  take(waiting: Entry<Item, Result>[]): Entry<Item, Result>[];
  /** When it fails, so does every file that has no outcome yet. */
  run(batch: Entry<Item, Result>[]): Promise<void>;
}

interface Batches<Item, Result> {
  add(item: Item): Promise<Result>;
  /** Files that found no place in their batch, for the next one. */
  putBack(entries: Entry<Item, Result>[]): void;
  /** Files that can only go on after a while. Others go first. */
  putAside(entries: Entry<Item, Result>[], ms: number): void;
  isIdle(): boolean;
}

/** Gathers the files that the queue hands over one by one, and runs one batch at a time. */
export function createBatches<Item extends { signal: AbortSignal }, Result>(
  options: Options<Item, Result>,
): Batches<Item, Result> {
  const { collectMs, pauseMs, take, run } = options;
  let waiting: Entry<Item, Result>[] = [];
  let aside: Entry<Item, Result>[] = [];
  let timer: NodeJS.Timeout | null = null;
  let isRunning = false;

  const isHere = (entry: Entry<Item, Result>) => waiting.includes(entry) || aside.includes(entry);
  /** Answers those that the user has not paused meanwhile. */
  const failPaused = (entries: Entry<Item, Result>[]) => {
    const isPaused = ({ item }: Entry<Item, Result>) => item.signal.aborted;
    for (const entry of entries.filter(isPaused)) entry.fail(new PortalError(options.paused, 'paused'));
    return entries.filter((entry) => !isPaused(entry));
  };

  const after = (ms: number, next: () => void) => {
    timer = setTimeout(() => {
      timer = null;
      next();
    }, ms);
  };
  const schedule = () => {
    if (!timer && !isRunning && waiting.length > 0) after(collectMs, () => void runNext());
  };
  const runNext = async () => {
    const batch = take(waiting);
    if (batch.length === 0) return;
    waiting = waiting.filter((entry) => !batch.includes(entry));
    isRunning = true;
    await run(batch).catch((error) => {
      for (const entry of batch) if (!isHere(entry)) entry.fail(error);
    });
    isRunning = false;
    if (waiting.length > 0 && pauseMs > 0) after(pauseMs, schedule);
    else schedule();
  };

  const add = (item: Item) =>
    new Promise<Result>((resolve, reject) => {
      let isSettled = false;
      let stopListening = () => {};
      const settle = () => {
        isSettled = true;
        stopListening();
      };
      const entry: Entry<Item, Result> = {
        item,
        isSettled: () => isSettled,
        succeed: (result) => {
          settle();
          resolve(result);
        },
        fail: (error) => {
          settle();
          reject(error);
        },
      };
      waiting.push(entry);
      // Left waiting, it would take the next batch down with it.
      stopListening = onAbort(item.signal, () => {
        if (!isHere(entry)) return;
        waiting = waiting.filter((other) => other !== entry);
        aside = aside.filter((other) => other !== entry);
        entry.fail(new PortalError(options.paused, 'paused'));
      });
      schedule();
    });
  return {
    add,
    putBack: (entries) => {
      waiting = [...failPaused(entries), ...waiting];
    },
    putAside: (entries, ms) => {
      aside = [...aside, ...failPaused(entries.filter((entry) => !isHere(entry)))];
      const bringBack = () => {
        const back = aside.filter((entry) => entries.includes(entry));
        aside = aside.filter((entry) => !back.includes(entry));
        waiting = [...waiting, ...back];
        schedule();
      };
      setTimeout(bringBack, ms).unref();
    },
    isIdle: () => !isRunning && !timer && waiting.length + aside.length === 0,
  };
}

/** The first waiting file decides the kind; the files of that kind follow in their order, up to the limit. */
export function takeSameKind<Item, Result, Kind>(
  waiting: Entry<Item, Result>[],
  kindOf: (item: Item) => Kind,
  limitOf: (kind: Kind) => number,
): Entry<Item, Result>[] {
  const [first] = waiting;
  if (!first) return [];
  const kind = kindOf(first.item);
  return waiting.filter(({ item }) => kindOf(item) === kind).slice(0, limitOf(kind));
}
