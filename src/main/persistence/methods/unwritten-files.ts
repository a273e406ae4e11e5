import type { LibraryContext } from '../database/asset-store.ts';
import type { UnwrittenFileOperations } from '../operations.ts';

export function createUnwrittenFiles({ db }: LibraryContext): UnwrittenFileOperations {
  const add = db.prepare<[path: string]>('INSERT INTO unwritten_files VALUES (?) ON CONFLICT DO NOTHING');
  const remove = db.prepare<[path: string]>('DELETE FROM unwritten_files WHERE source_path = ?');
  const find = db.prepare<[path: string]>('SELECT 1 FROM unwritten_files WHERE source_path = ?');
  const list = db.prepare<[], string>('SELECT source_path FROM unwritten_files').pluck();
  return {
    noteUnwritten: (path) => void add.run(path),
    noteWritten: (path) => void remove.run(path),
    isUnwritten: (path) => find.get(path) !== undefined,
    getUnwrittenFiles: () => list.all(),
  };
}
