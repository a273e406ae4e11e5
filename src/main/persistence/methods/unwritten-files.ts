import type { LibraryContext } from '../database/asset-store.ts';
import type { UnwrittenFile, UnwrittenFileOperations } from '../operations.ts';

export function createUnwrittenFiles({ db }: LibraryContext): UnwrittenFileOperations {
  const add = db.prepare<[path: string, now: string]>(
    'INSERT INTO unwritten_files (source_path, noted_at) VALUES (?, ?) ON CONFLICT DO NOTHING',
  );
  const remove = db.prepare<[path: string]>('DELETE FROM unwritten_files WHERE source_path = ?');
  const find = db.prepare<[path: string]>('SELECT 1 FROM unwritten_files WHERE source_path = ?');
  const list = db.prepare<[], UnwrittenFile>(`
    SELECT source_path AS path, noted_at AS since, modified_at AS modified
    FROM unwritten_files LEFT JOIN assets USING (source_path)`);
  return {
    noteUnwritten: (path) => void add.run(path, new Date().toISOString()),
    noteWritten: (path) => void remove.run(path),
    isUnwritten: (path) => find.get(path) !== undefined,
    getUnwrittenFiles: () => list.all(),
  };
}
