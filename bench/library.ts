import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, sep } from 'node:path';
import Database from 'better-sqlite3';
import { groupsOf, SCAN_BATCH_SIZE } from '../src/main/features/assets/scan/groups.ts';
import { AssetDatabase } from '../src/main/persistence/asset-database.ts';
import type { Library } from '../src/main/persistence/operations.ts';
import type { AssetRecord } from '../src/shared/records/asset.ts';
import { type BenchRow, compared, inMs, median, milliseconds, type PrintRow } from './figures.ts';

type Row = Record<string, string | number | null>;

const FOLDERS = 5;
const FILES_PER_FOLDER = 20_000;
/** One in so many is a vector file with its JPEG beside it. */
const VECTOR_EVERY = 20;

/** A library of 100,000 assets, each figure beside plain SQL for the same rows. */
export async function run(print: PrintRow): Promise<void> {
  const root = mkdtempSync(join(tmpdir(), 'ferlane-bench-'));
  const file = join(root, 'ferlane.sqlite');
  try {
    fillLibrary(file, root);
    const reference = await milliseconds(() => new Database(file).close());
    let library = new AssetDatabase(':memory:');
    const opening = await milliseconds(() => {
      library = new AssetDatabase(file);
    });
    print({ figure: 'Opening a library of 100,000 assets', value: inMs(opening), reference: inMs(reference) });
    const plain = new Database(file);
    print(await readFolder(library, plain, join(root, 'folder-1')));
    print(await registerFolder(library, plain, join(root, 'new')));
    print(await searchDuplicates(library, join(root, 'elsewhere')));
    print({ figure: 'Memory of the whole process', value: `${Math.round(process.memoryUsage().rss / 1e6)} MB` });
    plain.close();
    library.close();
  } finally {
    rmSync(root, { recursive: true, force: true });
  }
}

function fillLibrary(file: string, root: string): void {
  const library = new AssetDatabase(file);
  for (let folder = 1; folder <= FOLDERS; folder += 1) {
    library.registerAssets(sampleAssets(join(root, `folder-${folder}`)));
  }
  library.close();
  writeVectors(join(root, 'folder-1'));

  const db = new Database(file);
  db.exec(`
    UPDATE asset_metadata SET metadata_ready = 1;
    INSERT INTO asset_agency_metadata (asset_id, agency_id, delivery_status)
    SELECT assets.id, agencies.id, CASE WHEN assets.rowid % 3 = 0 THEN 'Uploaded' ELSE 'To upload' END
    FROM assets, agencies WHERE true ON CONFLICT DO NOTHING`);
  db.close();
  // The first opening after a scan completes every agency's records; the measured one finds them in place.
  new AssetDatabase(file).close();
}

async function readFolder(library: Library, plain: Database.Database, folder: string): Promise<BenchRow> {
  const range = [folder + sep, folder + String.fromCharCode(sep.charCodeAt(0) + 1)];
  const ofFolder = 'WHERE source_path >= ? AND source_path < ?';
  const queries = [
    `SELECT * FROM assets ${ofFolder}`,
    ...['asset_metadata', 'asset_keywords', 'asset_agency_metadata'].map(
      (table) => `SELECT ${table}.* FROM assets JOIN ${table} ON asset_id = assets.id ${ofFolder}`,
    ),
  ].map((sql) => plain.prepare(sql));
  const reference = await medianOfThree(() => queries.map((query) => query.all(...range)));
  const value = await medianOfThree(() => library.getAssetsUnderDirectory(folder));
  return compared('Reading the 20,000 assets of a folder with their statuses', value, reference, 'at most 6');
}

async function registerFolder(library: Library, plain: Database.Database, folder: string): Promise<BenchRow> {
  const assets = sampleAssets(folder);
  const value = await milliseconds(() => {
    for (const batch of groupsOf(SCAN_BATCH_SIZE, assets)) library.registerAssets(batch);
  });
  const copies = copiedRows(plain, folder);
  const insert = new Map(
    [...(copies[0] ?? [])].map(([table, rows]) => [table, insertStatement(plain, table, rows[0] ?? {})]),
  );
  const reference = await milliseconds(() => {
    for (const batch of groupsOf(SCAN_BATCH_SIZE, copies)) {
      plain.transaction(() => {
        for (const copy of batch) {
          for (const [table, rows] of copy) for (const row of rows) insert.get(table)?.run(row);
        }
      })();
    }
  });
  return compared('Registering 20,000 new files', value, reference, 'at most 6');
}

/** The rows that registering has made, per asset and table, as those of files in another folder. */
function copiedRows(db: Database.Database, folder: string): Map<string, Row[]>[] {
  const copies = new Map<string, Map<string, Row[]>>();
  for (const [table, key] of [
    ['assets', 'id'],
    ['asset_metadata', 'asset_id'],
    ['asset_keywords', 'asset_id'],
  ] as const) {
    const rows = db
      .prepare(`SELECT * FROM ${table} WHERE ${key} > ? AND ${key} < ?`)
      .all(folder, `${folder}~`) as Row[];
    for (const row of rows) {
      const id = `copy of ${row[key]}`;
      const tables = copies.get(id) ?? new Map<string, Row[]>();
      copies.set(
        id,
        tables.set(table, [
          ...(tables.get(table) ?? []),
          { ...row, [key]: id, ...(key === 'id' && { source_path: id }) },
        ]),
      );
    }
  }
  return [...copies.values()];
}

function insertStatement(db: Database.Database, table: string, row: Row): Database.Statement<[Row]> {
  const columns = Object.keys(row);
  return db.prepare(`INSERT INTO ${table} (${columns}) VALUES (${columns.map((column) => `@${column}`)})`);
}

async function searchDuplicates(library: Library, folder: string): Promise<BenchRow> {
  const files = sampleAssets(folder).slice(0, 1000);
  let found = 0;
  const total = await milliseconds(() => {
    for (const file of files) found += library.findFingerprintCandidates(file).length;
  });
  if (found < files.length) throw new Error('The duplicate search missed files that are in the library.');
  return {
    figure: 'Searching the duplicates of one file',
    value: inMs(total / files.length),
    goal: 'under 0.5 ms',
  };
}

async function medianOfThree(work: () => unknown): Promise<number> {
  return median([await milliseconds(work), await milliseconds(work), await milliseconds(work)]);
}

function sampleAssets(folder: string): AssetRecord[] {
  return Array.from({ length: FILES_PER_FOLDER }, (_, index) => sampleAsset(folder, index));
}

function sampleAsset(folder: string, index: number): AssetRecord {
  const type = index % VECTOR_EVERY === 0 ? 'EPS' : 'JPG';
  const name = `photo_${index}.${type.toLowerCase()}`;
  const path = join(folder, name);
  return {
    id: path,
    path,
    name,
    url: '',
    type,
    isVideo: false,
    size: 8_000_000 + index,
    modified: '2026-05-01T10:00:00.000Z',
    created: '2026-05-01T10:00:00.000Z',
    technical: { width: 6000, height: 4000, camera: 'Bench', colorSpace: 'sRGB', coordinates: '52.370000, 4.890000' },
    metadata: {
      title: `A quiet street with trees and bicycles in the morning light, number ${index}`,
      description: `Quiet street in the morning ${index}`,
      location: 'Amsterdam, Netherlands',
      category: 'Buildings/Landmarks',
      keywords: Array.from({ length: 25 }, (_, keyword) => `keyword ${(index + keyword) % 500}`),
      gettyKeywords: ['street', 'tree'],
    },
  };
}

function writeVectors(folder: string): void {
  mkdirSync(folder);
  for (let index = 0; index < FILES_PER_FOLDER; index += VECTOR_EVERY) {
    for (const extension of ['eps', 'jpg']) writeFileSync(join(folder, `photo_${index}.${extension}`), '');
  }
}
