import { lstat, rm } from 'node:fs/promises';
import { basename, dirname, join, parse } from 'node:path';
import { errorText } from '../../../../shared/values.ts';
import type { GetDatabase } from '../../../persistence/operations.ts';
import { exists } from '../../../platform/exists.ts';
import { stemOf } from '../../../platform/file-names.ts';
import { backFromHiding, type HiddenMove, moveFileWithoutOverwrite, undoRenames } from './move-files.ts';

/** How far an operation on files has come; a killed program leaves it in the library. */
interface UnfinishedMoves {
  id: string;
  /** Renaming: all files go to hidden names first ("leaving"), then to their new ones ("arriving"). */
  step: 'leaving' | 'arriving' | 'moving';
  files: HiddenMove[];
}

export interface MoveJournal {
  /** Stores the step before it begins. */
  note(id: string, step: UnfinishedMoves['step'], files: HiddenMove[]): void;
  /** Files and records agree again. */
  end(id: string): void;
  /** The same after a failure. Never fails: an entry whose files are in their places does no harm. */
  giveUp(id: string): void;
  /** Puts right what a killed program left; to be called at each start, once the library is open. */
  settle(): Promise<void>;
}

const PREFERENCE = 'files.unfinishedMoves';

export function createMoveJournal(getDatabase: GetDatabase): MoveJournal {
  const read = () => unfinishedMoves(getDatabase()?.getPreference(PREFERENCE));
  const replace = (id: string, ...entries: UnfinishedMoves[]) =>
    getDatabase()?.savePreference(PREFERENCE, [...read().filter((entry) => entry.id !== id), ...entries]);
  return {
    note: (id, step, files) => void replace(id, { id, step, files }),
    end: (id) => void replace(id),
    giveUp(id) {
      try {
        replace(id);
      } catch (error) {
        console.warn(`Unable to forget a failed move: ${errorText(error)}`);
      }
    },
    async settle() {
      for (const entry of read()) {
        // On a disk that is missing now, nothing can be told: the next start tries again.
        if (!(await foldersExist(entry.files))) continue;
        await settleEntry(entry).catch((error) => {
          console.warn(`Unable to put interrupted moves right: ${errorText(error)}`);
        });
        replace(entry.id);
      }
    },
  };

  async function settleEntry(entry: UnfinishedMoves): Promise<void> {
    const moved = await (entry.step === 'moving' ? settleMoves(entry.files) : settleRename(entry));
    getDatabase()?.moveAssets(moved);
  }
}

/** Gives all files their former names, unless all have arrived; answers the moves that hold. */
async function settleRename({ step, files }: UnfinishedMoves): Promise<HiddenMove[]> {
  const hidden = await only(files, ({ temporary }) => exists(temporary));
  if (hidden.length === 0) return step === 'arriving' ? only(files, ({ to }) => exists(to)) : [];
  for (const { from, to, temporary } of hidden) {
    for (const path of [from, to]) if (await isSecondName(path, temporary)) await rm(path);
  }
  const arrived = step === 'arriving' ? files.filter((file) => !hidden.includes(file)) : [];
  const problems = [...(await undoRenames(arrived)), ...(await undoRenames(hidden.map(backFromHiding)))];
  if (problems.length > 0) await showHiddenFiles(files);
  return [];
}

/** A file that is still at its source stays there, unless it belongs to one that is not; answers the moves that hold. */
async function settleMoves(files: HiddenMove[]): Promise<HiddenMove[]> {
  for (const file of files) {
    await rm(file.temporary, { force: true });
    if ((await exists(file.from)) && (await isOurCopy(file))) await rm(file.to);
  }
  const arrived = new Set((await only(files, hasArrived)).map(sharedName));
  const left = await only(files, ({ from }) => exists(from));
  for (const file of left.filter((one) => arrived.has(sharedName(one)))) {
    await moveFileWithoutOverwrite(file.from, file.to, file.temporary).catch((error) => {
      console.warn(`Unable to move what belongs to a moved file: ${errorText(error)}`);
    });
  }
  return only(files, hasArrived);
}

const hasArrived = async ({ from, to }: HiddenMove): Promise<boolean> => !(await exists(from)) && exists(to);

/** A vector file, its pictures and what other programs have written beside them ("a.jpg.xmp") have one. */
const sharedName = ({ from }: HiddenMove): string => join(dirname(from), stemOf(from.replace(/\.xmp$/, '')));

/** Nothing had this name before the move; a complete copy has its source's size and time. */
async function isOurCopy({ from, to }: HiddenMove): Promise<boolean> {
  if (await isSecondName(to, from)) return true;
  const [source, target] = await Promise.all([lstat(from), lstat(to).catch(() => null)]);
  return target?.size === source.size && target.mtime.getTime() === source.mtime.getTime();
}

/** Another file has taken the former name meanwhile: the hidden one gets a name beside it. */
async function showHiddenFiles(files: HiddenMove[]): Promise<void> {
  for (const { from, temporary } of await only(files, (file) => exists(file.temporary))) {
    const { name, ext } = parse(from);
    const beside = join(dirname(from), `${name}-restored${ext}`);
    const problems = await undoRenames([{ from: beside, to: temporary }]);
    console.warn(problems.length > 0 ? problems.join('; ') : `Restored ${basename(from)} as ${basename(beside)}`);
  }
}

/** Whether a path names the same file, or is the empty one that reserved a name for it. */
async function isSecondName(path: string, file: string): Promise<boolean> {
  const [second, first] = await Promise.all([path, file].map((name) => lstat(name).catch(() => null)));
  if (!second || !first) return false;
  return second.size === 0 || (second.ino === first.ino && second.dev === first.dev);
}

async function foldersExist(files: HiddenMove[]): Promise<boolean> {
  const folders = [...new Set(files.flatMap(({ from, to }) => [dirname(from), dirname(to)]))];
  return (await only(folders, exists)).length === folders.length;
}

async function only<Item>(items: Item[], test: (item: Item) => Promise<boolean>): Promise<Item[]> {
  const answers = await Promise.all(items.map(test));
  return items.filter((_, index) => answers[index]);
}

function unfinishedMoves(stored: unknown): UnfinishedMoves[] {
  return Array.isArray(stored) ? stored.filter(isUnfinished) : [];
}

function isUnfinished(entry: unknown): entry is UnfinishedMoves {
  const { id, step, files } = (entry ?? {}) as Record<string, unknown>;
  return typeof id === 'string' && typeof step === 'string' && Array.isArray(files) && files.every(isHiddenMove);
}

function isHiddenMove(file: unknown): file is HiddenMove {
  const { from, to, temporary } = (file ?? {}) as Record<string, unknown>;
  return [from, to, temporary].every((path) => typeof path === 'string');
}
