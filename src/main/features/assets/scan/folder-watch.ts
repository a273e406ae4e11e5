import { type Stats, watch } from 'node:fs';
import { stat } from 'node:fs/promises';
import { join } from 'node:path';
import { MEDIA_EXTENSIONS } from '../../../../shared/rules/media-types.ts';
import { extensionOf } from '../../../platform/file-names.ts';
import { stateAt } from '../../../platform/file-state.ts';
import { pause } from '../../../platform/pause.ts';
import { checkReadable, listFolder, visibleMediaEntries } from '../folder-listing.ts';

interface FolderWatchDependencies {
  /** Tells the page of files that it does not show yet, and of those of the others that have changed. */
  readNews(names: readonly string[], shown: ReadonlySet<string>): Promise<void>;
  onGone(names: string[]): Promise<void>;
  /** The folder itself has gone, as with its disk, or is back: then it has to be read again, and the watch is over. */
  onAway(isAway: boolean): void;
  isOver(): boolean;
}

export interface FolderWatch {
  /** The folder has been read: the page shows these files. Null when it could not be read. */
  begin(names: Iterable<string> | null): void;
  stop(): void;
}

/** Also where the system tells of no change, as on network disks: one look at the folder itself. */
const LOOK_MS = 3000;
/** Whoever copies or saves a file writes to it more often than that. */
const QUIET_MS = 1000;
/** After a folder was listed, so many times as long passes before the next look. */
const REST = 10;

/** Follows a folder that a page shows, from the call on. Files that only change are looked at alone. */
export function watchFolder(directory: string, dependencies: FolderWatchDependencies): FolderWatch {
  const { readNews, onGone, onAway, isOver } = dependencies;
  const shown = new Set<string>();
  /** What the system has told of, and when. */
  const touched = new Map<string, number>();
  /** The states in which files were read: somebody may still be writing them. */
  const read = new Map<string, string>();
  const atFirst = readableState(directory);
  let known: Stats | null = null;
  let isTold = false;
  let isAway = false;
  let hasFailed = false;
  let isStopped = false;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const closeWatcher = startWatcher(directory, (name) => {
    isTold = true;
    if (isMedia(name)) touched.set(name, performance.now());
  });

  function stop(): void {
    isStopped = true;
    clearTimeout(timer);
    closeWatcher();
  }

  function lookLater(waitMs: number): void {
    if (isOver()) stop();
    if (!isStopped) timer = setTimeout(() => void look().then(lookLater, () => lookLater(LOOK_MS)), waitMs).unref();
  }

  /** Answers after which time to look again. */
  async function look(): Promise<number> {
    known ??= await atFirst;
    const state = await readableState(directory);
    // Where a disk was, an empty folder may stay.
    const isOther = state !== null && known !== null && (state.dev !== known.dev || state.ino !== known.ino);
    if (!state || (isOther && (await listNames(directory)).size === 0)) {
      // Of a folder that could not be read the page knows.
      if (!isAway && !hasFailed && !isStopped) onAway(true);
      isAway = true;
      return LOOK_MS;
    }
    if (isAway || isOther || hasFailed) {
      if (!isStopped && (isAway || isOther)) onAway(false);
      stop();
      return LOOK_MS;
    }
    await followFiles(state);
    return touched.size > 0 ? QUIET_MS : LOOK_MS;
  }

  async function followFiles(state: Stats): Promise<void> {
    const hasOtherNames = state.mtimeMs !== known?.mtimeMs && !isTold;
    known = state;
    isTold = false;
    await findGrowing();
    const quiet = [...touched].filter(([, time]) => performance.now() > time + QUIET_MS).map(([name]) => name);
    for (const name of quiet) touched.delete(name);
    const gone = await readFiles(quiet.filter((name) => shown.has(name)));
    if (hasOtherNames || gone.length > 0 || quiet.some((name) => !shown.has(name))) await compareNames();
  }

  async function findGrowing(): Promise<void> {
    for (const [name, before] of read) {
      const now = await stateOf(name);
      if (now === before) read.delete(name);
      else if (now) touched.set(name, touched.get(name) ?? performance.now());
    }
  }

  async function compareNames(): Promise<void> {
    const start = performance.now();
    const found = await listNames(directory);
    if (isStopped) return;
    const gone = [...shown].filter((name) => !found.has(name));
    for (const name of gone) shown.delete(name);
    if (gone.length > 0) await onGone(gone);
    const come = [...found].filter((name) => !shown.has(name));
    await readFiles(come);
    for (const name of come) shown.add(name);
    await pause((performance.now() - start) * REST);
  }

  /** Answers those that are not there. */
  async function readFiles(names: readonly string[]): Promise<string[]> {
    if (names.length === 0 || isStopped) return [];
    await Promise.all(names.map(async (name) => read.set(name, await stateOf(name))));
    await readNews(names, shown);
    return names.filter((name) => read.get(name) === '');
  }

  const stateOf = (name: string): Promise<string> => stateAt(join(directory, name)).catch(() => '');

  return {
    begin(names) {
      hasFailed = names === null;
      for (const name of names ?? []) shown.add(name);
      lookLater(QUIET_MS);
    },
    stop,
  };
}

/** Not every disk can be watched. An open handle would keep Windows from ejecting a memory card. */
function startWatcher(directory: string, onChange: (name: string) => void): () => void {
  if (process.platform === 'win32') return () => {};
  try {
    const watcher = watch(directory, { persistent: false }, (_, name) => onChange(name ?? ''));
    watcher.on('error', () => watcher.close());
    return () => watcher.close();
  } catch {
    return () => {};
  }
}

async function readableState(directory: string): Promise<Stats | null> {
  try {
    await checkReadable(directory);
    return await stat(directory);
  } catch {
    return null;
  }
}

const listNames = async (directory: string): Promise<Set<string>> =>
  new Set(visibleMediaEntries(await listFolder(directory)).map(({ name }) => name));

const isMedia = (name: string): boolean => !name.startsWith('.') && MEDIA_EXTENSIONS.has(extensionOf(name));
