import { existsSync } from 'node:fs';
import { basename } from 'node:path';
import type { AssetRecord } from '../../../shared/records/asset.ts';
import type { AssetStore, LibraryContext } from './asset-store.ts';
import { inOneCommit } from './connection.ts';
import { fileTypeOf } from './row-mappers.ts';
import type { AliasRow, AssetRow } from './rows.ts';

/** What a scan knows of a file before it reads its content. */
type ScannedFile = Pick<AssetRecord, 'path' | 'size' | 'modified'>;

export type PathAliases = ReturnType<typeof createPathAliases>;

/** Former paths of records, each with the size, time and fingerprint that the file had there. */
export function createPathAliases({ db, statements }: LibraryContext, store: AssetStore) {
  const save = db.prepare<AliasRow>(`
    INSERT INTO asset_path_aliases (alias_path, asset_id, file_size_bytes, modified_at, fingerprint)
    VALUES (@alias_path, @asset_id, @file_size_bytes, @modified_at, @fingerprint)
    ON CONFLICT DO UPDATE SET asset_id = excluded.asset_id, file_size_bytes = excluded.file_size_bytes,
      modified_at = excluded.modified_at, fingerprint = excluded.fingerprint`);

  const remember = (former: AssetRow, fingerprint: string): void => {
    save.run({
      alias_path: former.source_path,
      asset_id: former.id,
      file_size_bytes: former.file_size_bytes ?? 0,
      modified_at: former.modified_at ?? '',
      fingerprint,
    });
  };

  const takeBack = (record: AssetRow, path: string, fingerprint: string): AssetRow => {
    const returned = { ...record, source_path: path, original_filename: basename(path), extension: fileTypeOf(path) };
    inOneCommit(db, () => {
      remember(record, fingerprint);
      store.write(returned, record);
    });
    return returned;
  };

  /** The record that left the path while the file there stayed as it was, or has come back to it. */
  const formerRecord = (file: ScannedFile): { record: AssetRow; fingerprint: string } | undefined => {
    const alias = statements.getAlias.get(file.path);
    const record = alias && isSameFile(alias, file) ? statements.getAssetById.get(alias.asset_id) : undefined;
    return alias && record && { record, fingerprint: alias.fingerprint };
  };

  return {
    /** Keeps the path that a record is about to leave. */
    remember,

    /** The record of a scanned file's path. One that left it returns when its own file is gone. */
    recordOf(file: ScannedFile): AssetRow | undefined {
      const own = store.at(file.path);
      const former = own ? undefined : formerRecord(file);
      if (!former || existsSync(former.record.source_path)) return own;
      return takeBack(former.record, file.path, former.fingerprint);
    },

    /** The record whose words a file begins with that has none of its own: the two are copies. */
    originalOf: (file: ScannedFile): AssetRow | undefined => formerRecord(file)?.record,
  };
}

/** Whether size and time are those of the scanned file. */
export function isSameFile(stored: Pick<AssetRow, 'file_size_bytes' | 'modified_at'>, file: ScannedFile): boolean {
  return Number(stored.file_size_bytes) === Number(file.size) && (stored.modified_at ?? '') === (file.modified ?? '');
}
