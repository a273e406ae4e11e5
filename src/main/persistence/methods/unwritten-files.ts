import type { AssetStore, LibraryContext } from '../database/asset-store.ts';
import type { UnwrittenFileOperations } from '../operations.ts';

export function createUnwrittenFiles({ db, statements }: LibraryContext, store: AssetStore): UnwrittenFileOperations {
  const add = db.prepare<[path: string]>('INSERT INTO unwritten_files VALUES (?) ON CONFLICT DO NOTHING');
  const remove = db.prepare<[path: string]>('DELETE FROM unwritten_files WHERE source_path = ?');
  const find = db.prepare<[path: string]>('SELECT 1 FROM unwritten_files WHERE source_path = ?');
  const list = db.prepare<[], string>('SELECT source_path FROM unwritten_files').pluck();
  const storedAt = (path: string): string => {
    const record = store.behind(path);
    return (record && statements.getMetadata.get(record.id)?.updated_at) ?? '';
  };
  return {
    noteUnwritten: (path) => void add.run(path),
    noteWritten: (path) => void remove.run(path),
    isUnwritten: (path) => find.get(path) !== undefined,
    getUnwrittenFiles: () => list.all().map((path) => ({ path, since: storedAt(path) })),
  };
}
