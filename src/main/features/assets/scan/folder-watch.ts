import { type Stats, watch } from 'node:fs';
import { stat } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type { AssetRecord } from '../../../../shared/records/asset.ts';
import { MEDIA_EXTENSIONS } from '../../../../shared/rules/media-types.ts';
import { extensionOf } from '../../../platform/file-names.ts';
import { stateAt } from '../../../platform/file-state.ts';
import { pause } from '../../../platform/pause.ts';
import { type CompanionFields, companionsAmong, vectorCompanionFields } from '../files/vector-companions.ts';
import { checkReadable, listFolder, visibleMediaEntries } from '../folder-listing.ts';

interface FolderWatchDependencies {
  /** Tells the page of files that it does not show yet, and of those of the others that have changed. */
  readNews(names: readonly string[], shown: Pick<ReadonlySet<string>, 'has'>): Promise<void>;
  onGone(names: string[]): Promise<void>;
  /** The folder itself has gone, as with its disk, or is back: then it has to be read again, and the watch is over. */
  onAway(isAway: boolean): void;
  isOver(): boolean;
}

export interface FolderWatch {
  /** The folder has been read: the page shows these files. Null when it could not be read. */
  begin(files: Iterable<AssetRecord> | null): void;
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
  /** The files that the page shows, each with the pictures that lay beside it then. */
  const shown = new Map<string, readonly string[]>();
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
    if (!state || (isOther && (await listFiles(directory)).size === 0)) {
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
    const others = quiet.filter((name) => !shown.has(name));
    if (hasOtherNames || gone.length > 0 || others.length > 0) await compareNames(new Set(others));
  }

  async function findGrowing(): Promise<void> {
    for (const [name, before] of read) {
      const now = await stateOf(name);
      if (now === before) read.delete(name);
      else if (now) touched.set(name, touched.get(name) ?? performance.now());
    }
  }

  async function compareNames(touchedPictures: ReadonlySet<string>): Promise<void> {
    const start = performance.now();
    const found = await listFiles(directory);
    const listingMs = performance.now() - start;
    if (isStopped) return;
    const gone = [...shown.keys()].filter((name) => !found.has(name));
    for (const name of gone) shown.delete(name);
    if (gone.length > 0) await onGone(gone);
    // What agencies say of a vector depends on the picture beside it: with another one it is told like a new file.
    for (const [name, pictures] of found) {
      const isTouched = pictures.some((picture) => touchedPictures.has(picture));
      if (isTouched || String(pictures) !== String(shown.get(name))) shown.delete(name);
    }
    const come = [...found].filter(([name]) => !shown.has(name));
    await noteStates(come.flatMap(([, pictures]) => pictures));
    await readFiles(come.map(([name]) => name));
    for (const [name, pictures] of come) shown.set(name, pictures);
    // What was read may have waited for the user's answer: that is no reason to rest.
    await pause(listingMs * REST);
  }

  /** Answers those that are not there. */
  async function readFiles(names: readonly string[]): Promise<string[]> {
    if (names.length === 0 || isStopped) return [];
    await noteStates(names);
    await readNews(names, shown);
    return names.filter((name) => read.get(name) === '');
  }

  async function noteStates(names: readonly string[]): Promise<void> {
    await Promise.all(names.map(async (name) => read.set(name, await stateOf(name))));
  }

  const stateOf = (name: string): Promise<string> => stateAt(join(directory, name)).catch(() => '');

  return {
    begin(files) {
      hasFailed = files === null;
      for (const file of files ?? []) shown.set(file.name, picturesBeside(file));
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

/** The files that the folder shows, each with the pictures beside it. */
async function listFiles(directory: string): Promise<Map<string, readonly string[]>> {
  const listing = await listFolder(directory);
  const companionsOf = (path: string) => vectorCompanionFields(path, companionsAmong(path, listing));
  return new Map(
    visibleMediaEntries(listing).map(({ name }) => [name, picturesBeside(companionsOf(join(directory, name)))]),
  );
}

/** The names of those that count for a vector. */
const picturesBeside = ({ epsPreviewPath, epsJpegCompanionPath, svgPreviewPath }: CompanionFields): string[] =>
  [epsPreviewPath, epsJpegCompanionPath, svgPreviewPath].flatMap((path) => (path ? basename(path) : []));

const isMedia = (name: string): boolean => !name.startsWith('.') && MEDIA_EXTENSIONS.has(extensionOf(name));
