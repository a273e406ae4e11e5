import { once } from 'node:events';
import { existsSync, mkdirSync, readdirSync, readFileSync, rmdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { AssetDatabase } from '../asset-database.ts';
import { type Connection, openConnection } from '../database/connection.ts';
import { makeFolder, removeFolder, testProgram } from '../library.fixture.ts';
import { initializeSchema } from './initialize-schema.ts';
import { LATEST_SCHEMA_VERSION, migrations } from './migrations/index.ts';
import { pruneUpgradeBackups } from './upgrade-backups.ts';

let folder: string;
let file: string;

beforeEach(() => {
  folder = makeFolder();
  file = join(folder, 'ferlane.sqlite');
});

afterEach(() => {
  vi.restoreAllMocks();
  removeFolder(folder);
});

describe('a library of an older schema', () => {
  it.each([1, 2, 3, 4, 5, 6])('version %i opens with its data intact and a snapshot beside it', (version) => {
    writeOldLibrary(version);

    const library = new AssetDatabase(file);
    const asset = library.readAsset('/photos/harbour.jpg');
    library.close();

    expect(asset?.metadata).toMatchObject({ title: 'Harbour', price: 12, mood: 'calm', keywords: ['boat', 'sea'] });
    expect(asset?.delivery?.agencies).toMatchObject({ Shutterstock: 'Online', AmazingAerials: 'Uploaded' });
    const backup = new Database(`${file}.pre-migration-v${version}.bak`, { readonly: true });
    expect(backup.pragma('user_version', { simple: true })).toBe(version);
    expect(backup.prepare('SELECT count(*) FROM asset_keywords').pluck().get()).toBe(2);
    backup.close();
  });

  it('from before versions gets its missing columns, and what they stand for', () => {
    const db = writeOldLibrary(1);
    db.exec(`
      ALTER TABLE asset_agency_metadata DROP COLUMN morvessa_uploaded_at;
      ALTER TABLE upload_jobs DROP COLUMN video_hive_csv_exported;
      ALTER TABLE upload_jobs DROP COLUMN dreamstime_csv_exported;
      ALTER TABLE assets DROP COLUMN created_at;
      ALTER TABLE agency_inclusion DROP COLUMN enabled`);
    db.pragma('user_version = 0');
    db.close();

    const upgraded = openConnection(file);
    expect(initializeSchema(upgraded)).toMatchObject({
      from: 0,
      to: LATEST_SCHEMA_VERSION,
      backup: `${file}.pre-migration-v0.bak`,
    });
    const select = (sql: string) => upgraded.prepare(sql).pluck().all();
    expect(select('SELECT online_at FROM asset_agency_metadata')).toEqual([null, null]);
    expect(select('SELECT video_hive_csv_exported FROM upload_jobs ORDER BY id')).toEqual([1, 0]);
    expect(select('SELECT dreamstime_csv_exported FROM upload_jobs')).toEqual([0, 0]);
    upgraded.close();
  });

  it('from before the files at the agencies were noted gets them from its uploads', () => {
    const db = writeOldLibrary(6);
    const isSent = `fingerprint = 'f', bytes_sent = 5`;
    db.exec(`
      UPDATE assets SET file_size_bytes = 5;
      UPDATE upload_jobs SET ${isSent}, remote_filename = 'harbour.jpg' WHERE id = 1;
      UPDATE upload_jobs SET ${isSent}, remote_filename = 'quay.jpg' WHERE id = 2;
      INSERT INTO upload_jobs (asset_id, agency_id, stage, created_at) VALUES ('a', 'shutterstock', 'waiting', '')`);
    db.close();
    const library = new AssetDatabase(file);
    const files = [1, 2, 3].map((id) => library.getAgencyFile(id, 'file'));
    const common = { agency: 'Shutterstock', folder: null, size: 5, fingerprint: 'f', isDirect: 0 };
    expect(files).toMatchObject([
      { ...common, name: 'harbour.jpg', state: 'there' },
      // All of it had left, and nobody knows whether it got its name.
      { ...common, name: 'quay.jpg', state: 'naming' },
      null,
    ]);
    library.close();
  });

  it('from before a job kept whether its video has sound takes the setting as it stands', () => {
    const db = writeOldLibrary(7);
    db.exec(`
      UPDATE assets SET media_kind = 'video';
      INSERT INTO app_preferences VALUES ('metadata.removeVideoAudioBeforeUpload', 'true', '')`);
    db.close();
    const library = new AssetDatabase(file);
    expect([1, 2].map((id) => library.getUploadJob(id)?.withoutSound)).toEqual([0, 1]);
    library.close();
  });

  it('killed at any point of its upgrade is completed by the next start', async () => {
    const upgrade = testProgram('persistence/test-programs/upgrade-until-killed.ts');
    writeOldLibrary(1).close();
    for (const { version } of migrations.slice(1)) {
      for (const moment of ['before', 'after']) {
        const [, signal] = await once(upgrade(file, String(version), moment), 'close');
        expect(signal).toBe('SIGKILL');
        const db = new Database(file);
        expect(db.pragma('user_version', { simple: true })).toBe(version - 1);
        db.close();
      }
    }
    writeFileSync(`${file}.pre-migration-v7.bak.part`, 'half a snapshot');

    const library = new AssetDatabase(file);
    expect(library.readAsset('/photos/harbour.jpg')?.metadata.title).toBe('Harbour');
    library.close();
    expect(backups()).toEqual(['v6.bak', 'v7.bak']);
  });
});

it('leaves a library of a newer program as it is', () => {
  const db = writeOldLibrary(LATEST_SCHEMA_VERSION);
  db.pragma('journal_mode = DELETE');
  db.pragma('user_version = 9');
  db.close();
  const before = readFileSync(file);

  expect(() => new AssetDatabase(file)).toThrow(
    'This database was created by a newer version of Ferlane (schema version 9; this version supports up to 8). Update Ferlane to open it. The database has not been changed.',
  );

  expect(readFileSync(file).equals(before)).toBe(true);
  expect(readdirSync(folder)).toEqual(['ferlane.sqlite']);
});

describe('the snapshot of an upgrade', () => {
  it('is not taken of a new library, nor without an upgrade', () => {
    new AssetDatabase(file).close();
    new AssetDatabase(file).close();
    expect(backups()).toEqual([]);
  });

  it('replaces an older one only when it is whole', () => {
    writeOldLibrary(5).close();
    writeFileSync(`${file}.pre-migration-v5.bak`, 'older snapshot');
    const obstacle = `${file}.pre-migration-v5.bak.part`;
    mkdirSync(obstacle);
    const db = openConnection(file);

    expect(() => initializeSchema(db)).toThrow(
      `Could not back up the database before upgrading it (${file}.pre-migration-v5.bak): `,
    );

    expect(db.pragma('user_version', { simple: true })).toBe(5);
    expect(readFileSync(`${file}.pre-migration-v5.bak`, 'utf8')).toBe('older snapshot');
    rmdirSync(obstacle);
    initializeSchema(db);
    db.close();
    expect(readFileSync(`${file}.pre-migration-v5.bak`, 'latin1')).toMatch(/^SQLite format 3/);
  });

  it('works for a path with a quote in it', () => {
    file = join(folder, "ann's photos.sqlite");
    writeOldLibrary(5).close();
    new AssetDatabase(file).close();
    expect(existsSync(`${file}.pre-migration-v5.bak`)).toBe(true);
  });

  it('leaves the two newest, whatever else bears a similar name', () => {
    const strangers = ['vx.bak', 'v1.bak.old', 'v2b.bak'];
    for (const end of ['v0.bak', 'v2.bak', 'v3.bak', 'v10.bak', ...strangers]) {
      writeFileSync(`${file}.pre-migration-${end}`, '');
    }
    const remove = vi.fn((path: string) => {
      if (path.includes('v0')) throw new Error('in use');
    });

    const report = pruneUpgradeBackups(file, { protectedPath: `${file}.pre-migration-v2.bak`, remove });

    expect(report.removed).toEqual([`${file}.pre-migration-v3.bak`]);
    expect(report.failed).toEqual([{ file: `${file}.pre-migration-v0.bak`, error: 'in use' }]);
  });
});

function backups(): string[] {
  return readdirSync(folder)
    .filter((name) => name.includes('.pre-migration-'))
    .map((name) => name.replace(/.*-/, ''))
    .sort();
}

/** A library as a program of that schema version left it, still open. */
function writeOldLibrary(version: number): Connection {
  const db = openConnection(file);
  initializeSchema(db, migrations.slice(0, version));
  const aerials = version < 4 ? 'amazingAerials' : 'AmazingAerials';
  db.exec(`
    INSERT INTO assets (id, source_path, original_filename, extension, media_kind, scanned_at)
    VALUES ('a', '/photos/harbour.jpg', 'harbour.jpg', 'JPG', 'photo', '2024-01-01T00:00:00.000Z');
    INSERT INTO asset_metadata (asset_id, title, price_usd, extra_json, updated_at)
    VALUES ('a', 'Harbour', 12, '{"mood":"calm"}', '2024-01-01T00:00:00.000Z');
    INSERT INTO asset_keywords VALUES ('a', 0, 'boat'), ('a', 1, 'sea');
    INSERT INTO agencies VALUES ('shutterstock', 'Shutterstock'), ('amazing-aerials', '${aerials}');
    INSERT INTO asset_agency_metadata (asset_id, agency_id, delivery_status, online_at)
    VALUES ('a', 'shutterstock', 'Online', '2024-02-01'), ('a', 'amazing-aerials', 'Uploaded', '2024-02-01');
    INSERT INTO upload_jobs (asset_id, agency_id, stage, created_at)
    VALUES ('a', 'shutterstock', 'completed', '2024-01-02'), ('a', 'shutterstock', 'waiting', '2024-01-03')`);
  return db;
}
