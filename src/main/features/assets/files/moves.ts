import { randomUUID } from 'node:crypto';
import { lstat, stat } from 'node:fs/promises';
import { basename, dirname, join, resolve } from 'node:path';
import type { FileMove } from '../../../../shared/records/asset.ts';
import type { MoveResult } from '../../../../shared/records/folder.ts';
import { ui } from '../../../../shared/ui.ts';
import { errorText } from '../../../../shared/values.ts';
import { rememberListings } from '../folder-listing.ts';
import { nameKey } from './file-names.ts';
import { hiddenPath, moveFileWithoutOverwrite, problemOf } from './move-files.ts';
import { answerRefusals, Refusal } from './refusal.ts';
import { type RenameDependencies, textPaths } from './renames.ts';
import { sidecarMoves, withoutSidecars } from './sidecars.ts';
import { withCompanions } from './vector-companions.ts';

/** Moves files and their library records to another folder, all or none. */
export function createMoves({ getDatabase, turns, journal, noteMoves, preserveMovedPreviews }: RenameDependencies) {
  return {
    /** The gallery may not have heard yet of a name that a file was given in the other window: it is found all the same. */
    moveAssets: (paths: unknown, destination: unknown): Promise<MoveResult> =>
      answerRefusals(async () => {
        const files = [...new Set(textPaths(paths).map(turns.fileAt))];
        if (files.length === 0 || typeof destination !== 'string' || destination === '') {
          throw new Refusal(ui('Choose one or more assets and a destination folder.'));
        }
        const folder = resolve(destination);
        const current = () => files.map(({ path }) => path);
        const places = () => current().flatMap((path) => [path, join(folder, basename(path))]);
        return turns.run(places, () => moveInto(folder, current()));
      }),
  };

  async function moveInto(folder: string, paths: string[]): Promise<MoveResult> {
    await checkFolder(folder);
    const { moves, conflicts } = await planMoves(await withAllCompanions(paths, folder), folder);
    if (conflicts.length === 0) return turns.bring(moves, () => move(moves));
    return { ok: false, error: ui('The destination already contains files with these names.'), conflicts };
  }

  async function move(moves: FileMove[]): Promise<MoveResult> {
    const id = randomUUID();
    const files = moves.map((file) => ({
      ...file,
      temporary: hiddenPath(dirname(file.to), file.from, 'ferlane-move-tmp'),
    }));
    const done: FileMove[] = [];
    try {
      journal.note(id, 'moving', files);
      for (const { from, to, temporary } of files) {
        await moveFileWithoutOverwrite(from, to, temporary);
        done.push({ from, to });
      }
      const library = getDatabase();
      library?.inOneCommit(() => {
        library.moveAssets(moves);
        journal.end(id);
      });
      noteMoves(moves);
      await preserveMovedPreviews(moves);
      return { ok: true, moved: withoutSidecars(moves) };
    } catch (error) {
      const { moved, problems } = await moveBack(done);
      if (moved.length === 0) journal.giveUp(id);
      const failure = ui`Move failed: ${errorText(error)}`;
      return {
        ok: false,
        error: problems.length > 0 ? ui`Move failed and rollback was incomplete: ${problems.join('; ')}` : failure,
        moved,
      };
    }
  }
}

async function withAllCompanions(files: string[], folder: string): Promise<string[]> {
  const all = await withCompanions(files, rememberListings());
  const sidecars = await sidecarMoves(all.map((path) => ({ from: path, to: join(folder, basename(path)) })));
  return [...all, ...sidecars.map(({ from }) => from)];
}

async function checkFolder(folder: string): Promise<void> {
  const state = await stat(folder).catch(() => null);
  if (!state) throw new Refusal(ui('The destination folder could not be found.'));
  if (!state.isDirectory()) throw new Refusal(ui('The destination is not a folder.'));
}

async function planMoves(files: string[], folder: string): Promise<{ moves: FileMove[]; conflicts: string[] }> {
  const moves: FileMove[] = [];
  const conflicts = new Set<string>();
  const targets = new Set<string>();
  for (const from of files) {
    const state = await lstat(from).catch(() => null);
    if (!state) throw new Refusal(ui`An asset could not be found: ${basename(from)}`);
    if (!state.isFile()) throw new Refusal(ui`This item is not a file: ${basename(from)}`);
    if (dirname(from) === folder) continue;
    const to = join(folder, basename(from));
    if (targets.has(nameKey(to)) || (await lstat(to).catch(() => null))) conflicts.add(basename(from));
    targets.add(nameKey(to));
    moves.push({ from, to });
  }
  if (moves.length === 0) throw new Refusal(ui('The selected assets are already in this folder.'));
  return { moves, conflicts: [...conflicts] };
}

/** Answers the moves that could not be undone, and why. */
async function moveBack(done: readonly FileMove[]): Promise<{ moved: FileMove[]; problems: string[] }> {
  const moved: FileMove[] = [];
  const problems: string[] = [];
  for (const file of done.toReversed()) {
    try {
      await moveFileWithoutOverwrite(file.to, file.from);
    } catch (error) {
      moved.push(file);
      problems.push(problemOf(file.from, error));
    }
  }
  return { moved, problems };
}
