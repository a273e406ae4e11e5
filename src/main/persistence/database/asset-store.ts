import { randomUUID } from 'node:crypto';
import { existsSync } from 'node:fs';
import { basename, dirname } from 'node:path';
import type { AssetMetadata, FileMove } from '../../../shared/records/asset.ts';
import { itemsOf, textOf } from '../../../shared/rules/text.ts';
import type { Connection } from './connection.ts';
import { metadataParams } from './row-mappers.ts';
import type { AssetColumns, AssetRow } from './rows.ts';
import { KEPT_ASSET_COLUMNS, type Statements } from './statements.ts';

/** What every group of operations works on. */
export interface LibraryContext {
  db: Connection;
  /** The agencies the library knows, in order; changed in place. */
  agencyNames: string[];
  statements: Statements;
}

/** Asset records and what belongs to them, as the groups of operations share them. */
export type AssetStore = ReturnType<typeof createAssetStore>;

export function createAssetStore({ db, statements }: LibraryContext) {
  const removeAlias = db.prepare<[aliasPath: string]>('DELETE FROM asset_path_aliases WHERE alias_path = ?');
  const insertFolder = db.prepare<[path: string, name: string, updatedAt: string]>(
    'INSERT INTO folders (path, name, updated_at) VALUES (?, ?, ?) ON CONFLICT DO NOTHING',
  );

  const moveHistory = db.prepare<FileMove>(
    'UPDATE ai_generation_history SET asset_path = @to WHERE asset_path = @from',
  );
  const moveGenerations = db.prepare<FileMove>(`
    UPDATE pending_generations SET source_path = @to
    WHERE source_path = @from AND NOT EXISTS (SELECT 1 FROM pending_generations WHERE source_path = @to)`);

  const followFile = (move: FileMove): void => {
    moveHistory.run(move);
    moveGenerations.run(move);
  };

  const at = (path: string): AssetRow | undefined => statements.getAsset.get(path);

  return {
    /** The record of exactly this path. */
    at,

    /** The record that a path stands for: its own, else the one that left it with its file. */
    behind(path: string): AssetRow | undefined {
      const own = at(path);
      const alias = own ? undefined : statements.getAlias.get(path);
      return alias && !existsSync(path) ? statements.getAssetById.get(alias.asset_id) : own;
    },

    /** A record that moved away keeps its first path as id, so that path can be taken. */
    newId(path: string): string {
      return statements.getAssetById.get(path) ? `${path}#${randomUUID()}` : path;
    },

    /** What is kept of a file by its path alone goes with it. `write` sees to it for records that it moves. */
    followFile,

    removeAlias(path: string): boolean {
      return removeAlias.run(path).changes > 0;
    },

    /** Makes or changes a record. A path that has a record of its own stands for no other any more. */
    write(columns: AssetColumns, existing?: AssetRow): void {
      if (existing && holds(existing, columns)) return;
      const now = new Date().toISOString();
      statements.insertAsset.run({ ...columns, scanned_at: now });
      if (existing?.source_path === columns.source_path) return;
      if (existing) followFile({ from: existing.source_path, to: columns.source_path });
      removeAlias.run(columns.source_path);
      const folder = dirname(columns.source_path);
      insertFolder.run(folder, basename(folder), now);
      statements.insertAssetFolder.run(columns.id, folder);
    },

    replaceMetadata(assetId: string, metadata: AssetMetadata | undefined): void {
      statements.upsertMetadata.run(metadataParams(assetId, metadata));
      replaceKeywords(assetId, metadata);
    },

    /** Only for an asset that has no metadata yet. */
    addFirstMetadata(assetId: string, metadata: AssetMetadata | undefined): void {
      const { changes } = statements.insertMetadata.run(metadataParams(assetId, metadata));
      if (changes > 0) replaceKeywords(assetId, metadata);
    },
  };

  function replaceKeywords(assetId: string, metadata: AssetMetadata | undefined): void {
    statements.deleteKeywords.run(assetId);
    itemsOf(metadata?.keywords).forEach((keyword, position) => {
      statements.insertKeyword.run(assetId, position, textOf(keyword));
    });
  }
}

/** Whether writing the columns would change nothing; what a write does not know stays as it is. */
function holds(row: AssetRow, columns: AssetColumns): boolean {
  return Object.entries(columns).every(
    ([name, value]) => row[name as keyof AssetColumns] === value || (value === null && name in KEPT_ASSET_COLUMNS),
  );
}
