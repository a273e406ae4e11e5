/*
 * Rewrites what the library stores under a path once the file there has a new one. A batch runs in
 * one commit, so a single occupied target undoes the moves before it. For each move the path-keyed
 * rows go first; then a file with a record gets a new row and id, to which the dependent tables
 * are handed over, while one without a record only has its alias renamed.
 */
import { basename } from 'node:path';
import type { FileMove } from '../../../shared/records/asset.ts';
import type { AssetStore, LibraryContext } from '../database/asset-store.ts';
import { inOneCommit } from '../database/connection.ts';
import { createHandover } from '../database/handover.ts';
import { fileTypeOf } from '../database/row-mappers.ts';
import type { AssetRow } from '../database/rows.ts';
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
  const handOver = createHandover(db, MOVED_TABLES);
  const withdrawPermissions = db.prepare<[assetId: string]>(
    'UPDATE asset_agency_metadata SET allow_duplicate_upload = 0 WHERE asset_id = ? AND allow_duplicate_upload <> 0',
  );
  const moveAlias = db.prepare<[to: string, from: string]>(
    'UPDATE asset_path_aliases SET alias_path = ? WHERE alias_path = ?',
  );

  // OR REPLACE drops a row that already holds the target path instead of failing on it.
  const moveUnwritten = db.prepare<[to: string, from: string]>(
    'UPDATE OR REPLACE unwritten_files SET source_path = ? WHERE source_path = ?',
  );
  const loseGeneration = db.prepare<[path: string]>(
    "UPDATE pending_generations SET source_path = '' WHERE source_path = ?",
  );
  const previewOf = db
    .prepare<[path: string], string>('SELECT preview_path FROM depositphotos_preview_cache WHERE source_path = ?')
    .pluck();
  const movePreview = db.prepare<FileMove & { preview: string }>(`
    UPDATE OR REPLACE depositphotos_preview_cache SET source_path = @to, preview_path = @preview
    WHERE source_path = @from`);

  /** A copy without a record of its own goes on standing for the record of the other. */
  const moveCopy = (from: string, to: string): void => {
    // Whatever alias stood at the target gives way first; for an unknown file the update then
    // matches no row.
    store.removeAlias(to);
    moveAlias.run(to, from);
  };

  const move = (record: AssetRow, to: string): void => {
    if (store.at(to)) throw new Error(`A database record already exists for ${basename(to)}.`);
    const id = store.newId(to);
    store.write({ ...record, id, source_path: to, original_filename: basename(to), extension: fileTypeOf(to) });
    handOver(record.id, id);
    // Has to follow the handover, because only then do the agency rows carry the new id.
    withdrawPermissions.run(id);
  };

  return {
    moveAssets(moves) {
      inOneCommit(db, () => {
        // Lets a preview follow its own move in the same batch: with a.eps to b.eps and a.jpg to
        // b.jpg, the row of b.eps names b.jpg whichever comes first. A preview outside the batch
        // keeps its path.
        const targets = new Map(moves.map(({ from, to }) => [from, to]));
        for (const { from, to } of moves) {
          moveUnwritten.run(to, from);
          const preview = previewOf.get(from);
          if (preview) movePreview.run({ from, to, preview: targets.get(preview) ?? preview });
          const record = store.at(from);
          // The file that was there before has gone.
          if (record) loseGeneration.run(to);
          store.followFile({ from, to });
          if (record) move(record, to);
          else if (!store.at(to)) moveCopy(from, to);
        }
      });
      return true;
    },
  };
}
