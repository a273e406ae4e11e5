import type { FileMove } from '../../../../shared/records/asset.ts';
import type { Caller } from '../../../ipc/caller.ts';
import type { PageMessages } from '../../../ipc/page-messages.ts';
import type { FileTurns } from './file-turns.ts';

/**
 * Tells the windows where files are now, and remembers how much of it each has heard: what a window asks before that is
 * about the files as it knew them.
 */
export function createHeardMoves(turns: FileTurns, messages: Pick<PageMessages, 'toAll'>) {
  const heard = new Map<number, number>();

  const nowAt = ({ window }: Caller, path: string): string =>
    turns.fileMeant(path, heard.get(window.id) ?? turns.movesNoted()).path;

  return {
    noteMoves(moves: readonly FileMove[]): void {
      const number = turns.noteMoves(moves);
      messages.toAll('onFilesMoved', { moves: [...moves], number });
    },
    /** A page that has just been opened knows the files as they lie now. */
    noteMovesHeard({ window }: Caller, number: unknown): void {
      heard.set(window.id, typeof number === 'number' && number > 0 ? number : turns.movesNoted());
    },
    /** Where the file is by now that the window's page names by this path. */
    now<Path>(caller: Caller, path: Path): Path {
      return (typeof path === 'string' && path !== '' ? nowAt(caller, path) : path) as Path;
    },
  };
}
