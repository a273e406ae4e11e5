/** What the library's tests share. */
import { type ChildProcess, spawn } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { buildSync } from 'esbuild';
import { assetAt } from '../../shared/records/asset.fixture.ts';
import type { AssetMetadata, AssetRecord } from '../../shared/records/asset.ts';
import { AssetDatabase } from './asset-database.ts';
import { openConnection } from './database/connection.ts';

export function makeFolder(): string {
  return mkdtempSync(join(tmpdir(), 'ferlane-library-'));
}

/** A new library with a second connection to its tables. */
export function openTestLibrary() {
  const folder = makeFolder();
  const file = join(folder, 'ferlane.sqlite');
  const db = openConnection(file);
  return {
    folder,
    file,
    library: new AssetDatabase(file),
    db,
    close() {
      this.library.close();
      db.close();
      removeFolder(folder);
    },
    /** As at the next start of the program. */
    reopen() {
      this.library.close();
      this.library = new AssetDatabase(file);
    },
    setStatus(path: string, agency: string, status: string) {
      db.prepare(`
        INSERT INTO asset_agency_metadata (asset_id, agency_id, delivery_status)
        SELECT assets.id, agencies.id, ? FROM assets, agencies WHERE source_path = ? AND name = ?
        ON CONFLICT DO UPDATE SET delivery_status = excluded.delivery_status`).run(status, path, agency);
    },
    statusOf(path: string, agency: string) {
      return db
        .prepare(`
          SELECT delivery_status FROM asset_agency_metadata
          JOIN assets ON assets.id = asset_id JOIN agencies ON agencies.id = agency_id
          WHERE source_path = ? AND name = ?`)
        .pluck()
        .get(path, agency);
    },
    addJob(path: string, agency: string, stage: string) {
      db.prepare(`
        INSERT INTO upload_jobs (asset_id, agency_id, stage, created_at)
        SELECT assets.id, agencies.id, ?, '2026-05-01' FROM assets, agencies WHERE source_path = ? AND name = ?`).run(
        stage,
        path,
        agency,
      );
    },
  };
}

export type TestLibrary = ReturnType<typeof openTestLibrary>;

export function removeFolder(folder: string): void {
  rmSync(folder, { recursive: true, force: true });
}

/** A scanned JPEG photo that every agency takes. */
export const sampleAsset = (fields: Partial<AssetRecord> = {}): AssetRecord =>
  assetAt(fields.path ?? '/photos/harbour.jpg', {
    size: 8_000_000,
    technical: { width: 6000, height: 4000, colorSpace: 'sRGB' },
    ...fields,
  });

/** Metadata that every agency finds complete. */
export const completeMetadata: AssetMetadata = {
  title: 'The old harbour of Amsterdam in the morning',
  description: 'Harbour in the morning',
  keywords: ['harbour', 'boat', 'sea', 'morning', 'water', 'quay', 'ship'],
  location: 'Amsterdam, Netherlands',
  category: 'Nature',
  price: 20,
  priceMultiUse: 40,
  gettyKeywords: ['harbour'],
};

/** A program of the tests, by its place in `src/main`, to be started in a process of its own that can be killed. */
export function testProgram(path: string): (...programArguments: string[]) => ChildProcess {
  const { outputFiles } = buildSync({
    entryPoints: [resolve('src/main', path)],
    write: false,
    bundle: true,
    platform: 'node',
    format: 'esm',
    packages: 'external',
  });
  return (...programArguments) => {
    const program = spawn(process.execPath, ['--input-type=module', '-', ...programArguments]);
    program.stdin.end(outputFiles[0]?.text);
    return program;
  };
}
