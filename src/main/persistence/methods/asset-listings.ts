import { basename, extname, resolve, sep } from 'node:path';
import type { AssetRecord } from '../../../shared/records/asset.ts';
import type { AssetReader } from '../database/asset-reader.ts';
import type { LibraryContext } from '../database/asset-store.ts';
import { inOneCommit } from '../database/connection.ts';
import type { AssetRow } from '../database/rows.ts';
import type { AssetRecordOperations, ListedAsset } from '../operations.ts';

/** Some milliseconds' work, for whole records and for names alone. */
const PORTION_SIZE = 200;
const NAMES_AT_ONCE = 4000;

const MODIFIED = "coalesce(modified_at, '')";
const LISTED = `source_path AS path, original_filename AS name, extension AS type, ${MODIFIED} AS modified`;

interface TimeQuestion {
  from: string;
  below: string;
  sep: string;
  others: number;
}

/** The index alone answers: their records are many times as large, and whoever opens a folder waits for them. */
function firstByTime(isInFront: '>=' | '<=', order: 'DESC' | 'ASC'): string {
  const isOwn =
    'source_path > @from AND source_path < @below AND instr(substr(source_path, length(@from) + 1), @sep) = 0';
  const last = `SELECT ${MODIFIED} FROM assets WHERE ${isOwn} ORDER BY ${MODIFIED} ${order} LIMIT 1 OFFSET @others`;
  return `SELECT source_path AS path, ${MODIFIED} AS modified FROM assets WHERE ${isOwn} AND ifnull(${MODIFIED} ${isInFront} (${last}), true)`;
}

export function createAssetListings(
  { db, statements }: LibraryContext,
  reader: AssetReader,
): Pick<
  AssetRecordOperations,
  | 'getAssetsUnderDirectory'
  | 'portionsUnderDirectory'
  | 'listAssetsUnderDirectory'
  | 'firstByTime'
  | 'getAllAssetFilenames'
> {
  const readPaths = db
    .prepare<[from: string, below: string], string>(
      'SELECT source_path FROM assets WHERE source_path >= ? AND source_path < ? ORDER BY source_path COLLATE NOCASE',
    )
    .pluck();
  const listRange = db.prepare<[from: string, below: string], ListedAsset>(`
    SELECT ${LISTED} FROM assets
    WHERE source_path > ? AND source_path < ? ORDER BY source_path LIMIT ${NAMES_AT_ONCE}`);
  const inFront = {
    newest: db.prepare<[TimeQuestion], Pick<ListedAsset, 'path' | 'modified'>>(firstByTime('>=', 'DESC')),
    oldest: db.prepare<[TimeQuestion], Pick<ListedAsset, 'path' | 'modified'>>(firstByTime('<=', 'ASC')),
  };
  const readNames = db.prepare<[], { path: string; name: string }>(`
    SELECT source_path AS path, original_filename AS name FROM assets ORDER BY original_filename COLLATE NOCASE`);

  function* portionsUnderDirectory(directory: string): Generator<AssetRecord[]> {
    const paths = readPaths.all(...pathsBelow(directory));
    for (let start = 0; start < paths.length; start += PORTION_SIZE) {
      const portion = paths.slice(start, start + PORTION_SIZE);
      // One transaction: some reads store a status, and each of them would be a commit of its own.
      yield inOneCommit(db, () =>
        portion
          .map((path) => statements.getAsset.get(path))
          .filter((row) => row !== undefined)
          .map((row) => listed(row, reader)),
      );
    }
  }

  function* listAssetsUnderDirectory(directory: string): Generator<ListedAsset[]> {
    let [from, below] = pathsBelow(directory);
    for (let portion = listRange.all(from, below); portion.length > 0; portion = listRange.all(from, below)) {
      yield portion;
      from = portion.at(-1)?.path ?? below;
    }
  }

  return {
    portionsUnderDirectory,
    getAssetsUnderDirectory: (directory) => [...portionsUnderDirectory(directory)].flat(),
    listAssetsUnderDirectory,
    firstByTime(directory, front, count) {
      const [from, below] = pathsBelow(directory);
      return inFront[front].all({ from, below, sep, others: count - 1 }).map(({ path, modified }) => {
        return { path, name: basename(path), type: extname(path).slice(1).toUpperCase(), modified };
      });
    },
    getAllAssetFilenames: () => readNames.all().map(({ path, name }) => ({ path, name: name || basename(path) })),
  };
}

/** Every path in the folder or deeper sorts between these two, and no other. */
function pathsBelow(directory: string): [from: string, below: string] {
  const folder = resolve(directory);
  const stem = folder.endsWith(sep) ? folder.slice(0, -1) : folder;
  return [stem + sep, stem + String.fromCharCode(sep.charCodeAt(0) + 1)];
}

function listed(row: AssetRow, reader: AssetReader): AssetRecord {
  return {
    id: row.source_path,
    path: row.source_path,
    name: row.original_filename,
    url: '',
    type: row.extension,
    size: row.file_size_bytes ?? 0,
    modified: row.modified_at ?? '',
    created: row.created_at ?? '',
    isVideo: row.media_kind === 'video',
    unavailable: true,
    detailsLoaded: true,
    ...reader.details(row),
  };
}
