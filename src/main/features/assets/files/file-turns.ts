import { dirname, join, resolve } from 'node:path';
import type { FileMove } from '../../../../shared/records/asset.ts';
import { stemOf } from '../../../platform/file-names.ts';

/**
 * Gives files their turns: work on a file starts when all earlier work on it has ended, and a rename or
 * move waits for every file it concerns. A vector file and its companions have one turn together.
 */
export interface FileTurns {
  run<Result>(paths: readonly string[], work: () => Promise<Result>): Promise<Result>;
  /** Work on one file, at the place where it is by then: moves that follow wait for it there. */
  runAt<Result>(path: string, work: (path: string) => Promise<Result>): Promise<Result>;
  /** Everything under way and waiting, also what then goes on to a file's next place. Never rejects. */
  pending(): Promise<unknown>[];
  /** Moves files to these paths, whose records follow at the end. */
  bring<Result>(paths: readonly string[], work: () => Promise<Result>): Promise<Result>;
  /** Who finds a file that is being brought waits until the library knows it there; it would take it for a new one. */
  arrival(path: string): Promise<unknown> | undefined;
  /** Notes moves of this program, so that work that still names the old path finds the file. */
  noteMoves(moves: readonly FileMove[]): void;
  /** Notes that the user's words for the file were saved, in the library or in the file itself. */
  noteSave(path: string): void;
  /** A scan looks at this path. What it answers notes that there was a file, perhaps a new one. */
  lookAt(path: string): () => void;
  /** Whether words for the file were saved since a scan last looked at it. */
  isSaved(path: string): boolean;
  /** Where a file that this program moved is now; any other path unchanged. */
  currentPath(path: string): string;
}

export function createFileTurns(): FileTurns {
  const lastTurns = new Map<string, Promise<unknown>>();
  const arrivals = new Map<string, Promise<unknown>>();
  const newPlaces = new Map<string, FileMove>();
  const saved = new Set<string>();
  const turns: FileTurns = {
    run(paths, work) {
      const keys = [...new Set(paths.map(turnKey))];
      const result = Promise.all(keys.map((key) => lastTurns.get(key))).then(work);
      const settled = result.then(ignore, ignore).then(() => {
        for (const key of keys) if (lastTurns.get(key) === settled) lastTurns.delete(key);
      });
      for (const key of keys) lastTurns.set(key, settled);
      return result;
    },
    async runAt(path, work) {
      const place = turns.currentPath(path);
      const done = await turns.run([place], async () =>
        turns.currentPath(place) === place ? { result: await work(place) } : null,
      );
      return done ? done.result : turns.runAt(place, work);
    },
    pending: () => [allEnded()],
    bring(paths, work) {
      const result = work();
      const settled = result.then(ignore, ignore).then(() => {
        for (const path of paths) arrivals.delete(path);
      });
      for (const path of paths) arrivals.set(path, settled);
      return result;
    },
    arrival: (path) => arrivals.get(path),
    noteMoves(moves) {
      for (const move of moves) newPlaces.set(move.from, move);
      // Afterwards: files may have taken each other's places.
      for (const { to } of moves) newPlaces.delete(to);
    },
    noteSave: (path) => void saved.add(path),
    lookAt(path) {
      const known = newPlaces.get(path);
      return () => {
        // The file may have been moved just then.
        if (newPlaces.get(path) === known) newPlaces.delete(path);
        saved.delete(path);
      };
    },
    isSaved: (path) => saved.has(path),
    currentPath(path) {
      let current = path;
      for (let next = newPlaces.get(path); next; next = newPlaces.get(current)) current = next.to;
      return current;
    },
  };
  return turns;

  async function allEnded(): Promise<void> {
    while (lastTurns.size > 0) await Promise.all(lastTurns.values());
  }
}

const turnKey = (path: string): string => join(dirname(resolve(path)), stemOf(path)).toLocaleLowerCase();

function ignore(): void {}
