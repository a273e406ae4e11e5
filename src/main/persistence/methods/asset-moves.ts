import { basename } from 'node:path';
import type { AssetStore, LibraryContext } from '../database/asset-store.ts';
import { inOneCommit } from '../database/connection.ts';
import { extensionOf } from '../database/row-mappers.ts';
import type { AssetRecordOperations } from '../operations.ts';

/** Everything of an asset but its folder, which its new path decides. */
const MOVED_TABLES = [
  'asset_metadata',
  'asset_keywords',
  'asset_agency_metadata',
  'asset_fingerprints',
  'asset_path_aliases',
  'upload_jobs',
];

/** Records follow the files that the program moves or renames. */
export function createAssetMoves({ db }: LibraryContext, store: AssetStore): Pick<AssetRecordOperations, 'moveAssets'> {
  const hand = MOVED_TABLES.map((table) =>
    db.prepare<[newId: string, oldId: string]>(`UPDATE ${table} SET asset_id = ? WHERE asset_id = ?`),
  );
  const withdrawPermissions = db.prepare<[assetId: string]>(
    'UPDATE asset_agency_metadata SET allow_duplicate_upload = 0 WHERE asset_id = ? AND allow_duplicate_upload <> 0',
  );
  const remove = db.prepare<[assetId: string]>('DELETE FROM assets WHERE id = ?');

  const move = (from: string, to: string): void => {
    const record = store.at(from);
    if (!record) return;
    if (store.at(to)) throw new Error(`A database record already exists for ${basename(to)}.`);
    const id = store.newId(to);
    store.write({ ...record, id, source_path: to, original_filename: basename(to), extension: extensionOf(to) });
    for (const table of hand) table.run(id, record.id);
    withdrawPermissions.run(id);
    remove.run(record.id);
  };

  return {
    moveAssets(moves) {
      inOneCommit(db, () => {
        for (const { from, to } of moves) move(from, to);
      });
      return true;
    },
  };
}
