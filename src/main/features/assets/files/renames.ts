import { randomUUID } from 'node:crypto';
import { stat } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import type { FileMove } from '../../../../shared/records/asset.ts';
import type { RenameResult } from '../../../../shared/records/folder.ts';
import { MEDIA_EXTENSIONS } from '../../../../shared/rules/media-types.ts';
import { ui } from '../../../../shared/ui.ts';
import { errorText } from '../../../../shared/values.ts';
import type { GetDatabase } from '../../../persistence/operations.ts';
import { exists } from '../../../platform/exists.ts';
import { extensionOf } from '../../../platform/file-names.ts';
import { rememberListings } from '../folder-listing.ts';
import { checkTargets, isPlainName, nameWithExtension, patternName, type TargetRules } from './file-names.ts';
import type { FileTurns } from './file-turns.ts';
import { renameFailure, renameFilesAtomically, undoRenames } from './move-files.ts';
import type { MoveJournal } from './move-journal.ts';
import { answerRefusals, Refusal } from './refusal.ts';
import { sidecarMoves, withoutSidecars } from './sidecars.ts';
import { vectorRenameMoves } from './vector-companions.ts';

export interface RenameDependencies {
  getDatabase: GetDatabase;
  turns: FileTurns;
  journal: MoveJournal;
  /** The files are at their new places, and their records too. */
  noteMoves(moves: readonly FileMove[]): void;
  /** Their pictures stay the same; it never fails. */
  preserveMovedPreviews(moves: readonly FileMove[]): Promise<void>;
}

const ONE_FILE: TargetRules = { duplicate: (name) => ui`The rename creates duplicate names: ${name}` };
const MANY_FILES: TargetRules = {
  duplicate: () => ui('The filename pattern creates duplicate names.'),
  otherSource: (name) => ui`A target name is already used by another selected file: ${name}`,
};

export function createRenames({ getDatabase, turns, journal, noteMoves, preserveMovedPreviews }: RenameDependencies) {
  return {
    /** Gives one file a new name; its companions follow it. */
    renameAsset: (path: unknown, filename: unknown): Promise<RenameResult> =>
      answerRefusals(async () => {
        const name = String(filename ?? '').trim();
        if (typeof path !== 'string' || path === '' || name === '' || !isPlainName(name, 255)) {
          throw new Refusal(ui('Enter a valid filename without folder paths or filename control characters.'));
        }
        const file = turns.fileAt(path);
        return inTurn(
          () => [newName(file.path, nameWithExtension(name, file.path))],
          ONE_FILE,
          async ([move]) => {
            if (move && !(await exists(move.from))) throw new Refusal(ui`File not found: ${basename(move.from)}`);
          },
        );
      }),
    /** Numbers the files of one folder, in the order given. */
    renameAssets: (paths: unknown, prefix: unknown, start: unknown, suffix: unknown): Promise<RenameResult> =>
      answerRefusals(async () => {
        const files = [...new Set(textPaths(paths).map(turns.fileAt))];
        if (files.length === 0) throw new Refusal(ui('Select at least one file to rename.'));
        const nameOf = numberedNames(prefix, start, suffix);
        const moves = () => files.map(({ path }, index) => newName(path, nameOf(path, index)));
        return inTurn(moves, MANY_FILES, checkSources);
      }),
  };

  function inTurn(
    movesNow: () => FileMove[],
    rules: TargetRules,
    check: (moves: readonly FileMove[]) => Promise<void>,
  ): Promise<RenameResult> {
    const places = () => movesNow().flatMap(({ from, to }) => [from, to]);
    return turns.run(places, async () => {
      const moves = movesNow();
      if (moves.every(({ from, to }) => from === to)) return { ok: true, renamed: [] };
      await check(moves);
      const list = rememberListings();
      const companions = await Promise.all(moves.map(({ from, to }) => vectorRenameMoves(from, to, list)));
      const all = [...moves, ...companions.flat()];
      return rename([...all, ...(await sidecarMoves(all))], rules);
    });
  }

  async function rename(moves: FileMove[], rules: TargetRules): Promise<RenameResult> {
    await checkTargets(moves, rules);
    const renamed = moves.filter(({ from, to }) => from !== to);
    const [first] = renamed;
    if (!first) return { ok: true, renamed };
    return turns.bring(renamed, () => renameWithRecords(renamed, dirname(first.from)));
  }

  async function renameWithRecords(renamed: FileMove[], folder: string): Promise<RenameResult> {
    const id = randomUUID();
    const log = {
      leaving: journal.note.bind(null, id, 'leaving'),
      arriving: journal.note.bind(null, id, 'arriving'),
    };
    const result = await renameFilesAtomically(renamed, folder, log);
    const failure = result.ok ? await recordRenames(renamed, id) : result;
    if (!failure) {
      await preserveMovedPreviews(renamed);
      return { ok: true, renamed: withoutSidecars(renamed) };
    }
    if (failure.problems.length === 0) journal.giveUp(id);
    return { ok: false, error: failure.error };
  }

  /** Moves the library's records after their files; when that fails, the files go back. */
  async function recordRenames(moves: FileMove[], id: string) {
    const library = getDatabase();
    try {
      library?.inOneCommit(() => {
        library.moveAssets(moves);
        journal.end(id);
      });
      noteMoves(moves);
      return null;
    } catch (error) {
      return renameFailure(await undoRenames(moves), ui`Rename failed, no files were changed: ${errorText(error)}`);
    }
  }
}

const newName = (from: string, name: string): FileMove => ({ from, to: join(dirname(from), name) });

function numberedNames(prefix: unknown, start: unknown, suffix: unknown): (path: string, index: number) => string {
  const before = namePart(
    prefix,
    ui('Enter a filename prefix without path separators or filename control characters.'),
  );
  const after = namePart(suffix, ui('Enter a filename suffix without path separators or filename control characters.'));
  const first = Number(start);
  if (!Number.isInteger(first) || first < 1 || first > 999_999_999) {
    throw new Refusal(ui('The starting number must be between 1 and 999,999,999.'));
  }
  return (path, index) => patternName(path, before, first + index, after);
}

export const textPaths = (paths: unknown): string[] =>
  Array.isArray(paths) ? [...new Set(paths.filter((path) => typeof path === 'string'))] : [];

function namePart(value: unknown, refusal: string): string {
  const text = typeof value === 'string' ? value.trim() : '';
  if (isPlainName(text, 80)) return text;
  throw new Refusal(refusal);
}

async function checkSources(moves: readonly FileMove[]): Promise<void> {
  const states = await Promise.all(moves.map(({ from }) => stat(from).catch(() => null)));
  for (const [index, { from }] of moves.entries()) {
    const state = states[index];
    if (!state) throw new Refusal(ui`File not found: ${basename(from)}`);
    if (!state.isFile() || !MEDIA_EXTENSIONS.has(extensionOf(from))) {
      throw new Refusal(ui`Not a supported media file: ${basename(from)}`);
    }
  }
  if (new Set(moves.map(({ from }) => dirname(from))).size > 1) {
    throw new Refusal(ui('Rename files from one folder at a time.'));
  }
}
