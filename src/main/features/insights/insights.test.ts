/*
 * These tests run the insights handlers against SQLite files that they write themselves, so that
 * finding, matching and reconciling go through the real readers. Before each test a new folder
 * takes the place of the application data, a test library is opened and the list of announced
 * paths is emptied. A test then writes a companion database, calls a handler and looks at its
 * answer, at the library's statuses and at the announced paths. What a handler answers depends on
 * which files lie on the disk at that moment, so the order of writes and calls matters.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import Database from 'better-sqlite3';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { readInsightsMatches, testInsightsDatabase } from '../../integrations/insights/companion-database.ts';
import { readStatusReports } from '../../integrations/insights/status-reports.ts';
import type { Caller } from '../../ipc/caller.ts';
import { completeMetadata, openTestLibrary, sampleAsset, type TestLibrary } from '../../persistence/library.fixture.ts';
import { createInsightsHandlers } from './insights-handlers.ts';

/**
 * One test cuts "price_currency," out of this text to get a table that lacks the column, so that
 * spelling, comma included, has to stay.
 */
const ASSETS = `CREATE TABLE assets (agency_id, original_filename, asset_type, title, keywords, width_px, height_px,
  duration_seconds, fps, file_size_bytes, is_editorial, has_model_release, has_property_release, is_gen_tech,
  price_amount, price_currency, online_at)`;
const SUBMISSIONS =
  'CREATE TABLE agency_submissions (agency_id, source_id, file_name, media_type, status, submitted_at)';

let appData: string;
let opened: TestLibrary;
let told: string[];
let handlers: ReturnType<typeof createInsightsHandlers>;
const caller = {} as Caller;
/**
 * A function and not a constant, because the folder is another one for each test.
 */
const standard = () => join(appData, 'Ferlane Insights', 'data', 'microstock.sqlite');

beforeEach(() => {
  appData = mkdtempSync(join(tmpdir(), 'ferlane-insights-'));
  opened = openTestLibrary();
  told = [];
  handlers = createInsightsHandlers({
    appData: () => appData,
    getDatabase: () => opened.library,
    tellStatuses: (path) => told.push(path),
    reader: {
      test: async (...args) => testInsightsDatabase(...args),
      match: async (...args) => readInsightsMatches(...args),
      reports: async (...args) => readStatusReports(...args),
    },
  });
});

afterEach(() => {
  // Real time comes back here and not at the end of the test, so that a failed expectation cannot
  // leave the clock frozen for the next one.
  vi.useRealTimers();
  opened.close();
  rmSync(appData, { recursive: true });
});

/**
 * Opens the file or makes it, so a second call with the same path adds to the tables of the first.
 * It is closed again before a handler reads it.
 */
function companionDatabase(path: string, ...statements: string[]): void {
  mkdirSync(dirname(path), { recursive: true });
  const db = new Database(path);
  for (const statement of statements) db.exec(statement);
  db.close();
}

const online = (name: string, agency = 'adobe') =>
  `INSERT INTO assets (agency_id, original_filename, asset_type, title, online_at)
   VALUES ('${agency}', '${name}', 'photo', 'At sea', '2026-05-02')`;
/**
 * The values go by position and must keep the column order of SUBMISSIONS.
 */
const submitted = (name: string, status: string, agency = 'shutterstock') =>
  `INSERT INTO agency_submissions VALUES ('${agency}', 1, '${name}', 'photo', '${status}', '2026-05-01')`;

test('the database is looked for at its places; one that cannot be read does not hide the next', async () => {
  const own = join(appData, 'elsewhere.sqlite');
  const files = [{ path: '/p/boat.jpg', name: 'boat.jpg', isVideo: false }];
  // With no file anywhere, finding answers null, while matching answers with an error instead of
  // throwing.
  expect(await handlers.findInsightsDatabase(caller)).toBeNull();
  expect(await handlers.matchInsightsFolderAssets(caller, files)).toEqual({
    ok: false,
    error: expect.stringMatching(/^Could not open the Ferlane Insights database read-only\. ./),
  });
  mkdirSync(dirname(standard()), { recursive: true });
  writeFileSync(standard(), 'This is no database. '.repeat(100));
  // The capitals differ from boat.jpg on purpose: names are matched without regard to case.
  companionDatabase(own, ASSETS, online('BOAT.jpg'));
  opened.library.savePreference('morvessa.databasePath', ` ${own} `);

  // The unreadable file is still the one found, since it lies at the standard place; matching
  // below passes over it and answers from the path in the preference, freed of its spaces.
  expect(await handlers.findInsightsDatabase(caller)).toBe(standard());
  expect(await handlers.testInsightsDatabase(caller, standard())).toMatchObject({ ok: false });
  expect(await handlers.testInsightsDatabase(caller, ` ${own}`)).toMatchObject({ ok: true, tables: ['assets'] });
  const answer = await handlers.matchInsightsFolderAssets(caller, files);
  expect(answer).toMatchObject({ ok: true, databasePath: own, matches: [{ rows: [{ title: 'At sea' }] }] });
});

test('tables that lack what is needed are refused with its name', async () => {
  const match = () => handlers.matchInsightsFolderAssets(caller, [{ path: '/p/a.jpg', name: 'a.jpg', isVideo: false }]);
  companionDatabase(standard(), ASSETS.replace('price_currency,', ''));
  expect(await match()).toMatchObject({ error: expect.stringMatching(/missing required columns: price_currency\.$/) });
  // The file of the first half is still there, so its table must go before the full one can be
  // made.
  companionDatabase(
    standard(),
    'DROP TABLE assets',
    ASSETS,
    'CREATE TABLE agency_submissions (agency_id, source_id, file_name, media_type)',
  );
  expect(await match()).toMatchObject({
    error: 'Could not read the Ferlane Insights assets table: The Insights agency_submissions table is missing status.',
  });
});

test('a folder’s files take the statuses reported, once in six hours', async () => {
  // Only Date is faked: timers stay real, and awaited work can go on.
  vi.useFakeTimers({ toFake: ['Date'], now: 1_800_000_000_000 });
  for (const name of ['harbour.jpg', 'gone.jpg', 'other.jpg']) {
    opened.library.saveAssetState(sampleAsset({ path: `/photos/${name}`, name, metadata: completeMetadata }));
  }
  opened.setStatus('/photos/gone.jpg', 'Shutterstock', 'Rejected');
  const paths = ['/photos/harbour.jpg', '/photos/gone.jpg', '/photos/unknown.jpg'];
  const check = () => handlers.reconcileInsightsFolder(caller, '/photos', paths);
  // Two of three paths are checked, as unknown.jpg is not in the library. This failure does not
  // start the six hours: the next check, at the same moment, does its work.
  expect(await check()).toMatchObject({ ok: false, checked: 2, changed: 0 });

  companionDatabase(
    standard(),
    ASSETS,
    SUBMISSIONS,
    online('Harbour.jpg'),
    online('other.jpg'),
    online('harbour.jpg', 'unheard-of'),
    submitted('harbour.jpg', 'pending'),
    submitted('gone.jpg', 'gone'),
  );
  // Of two checks started together the first does the work and the second is turned away as
  // skipped.
  const [first, second] = await Promise.all([check(), check()]);
  expect(first).toEqual({
    ok: true,
    checked: 2,
    changed: 2,
    statusChanges: [
      { path: '/photos/gone.jpg', agency: 'Shutterstock', status: 'To upload', gone: true },
      { path: '/photos/harbour.jpg', agency: 'Adobe Stock', status: 'Online' },
      { path: '/photos/harbour.jpg', agency: 'Shutterstock', status: 'In review' },
    ],
  });
  // Each file is announced once, though harbour.jpg changed at two agencies.
  expect(told).toEqual(['/photos/gone.jpg', '/photos/harbour.jpg']);
  expect(second).toEqual({ ok: true, checked: 0, changed: 0, skipped: true });
  expect(opened.statusOf('/photos/other.jpg', 'Adobe Stock')).not.toBe('Online');
  // After 5.9 hours the check is skipped, and 0.2 later, at 6.1, it runs: a skipped check does not
  // start the wait again.
  vi.setSystemTime(Date.now() + 5.9 * 3_600_000);
  expect((await check()).skipped).toBe(true);
  vi.setSystemTime(Date.now() + 0.2 * 3_600_000);
  expect(await check()).toEqual({ ok: true, checked: 2, changed: 0, statusChanges: [] });
});

test('what is said of a name belongs to the file that was sent under it, not to another camera’s', async () => {
  const photo = (folder: string, size: number) => {
    const path = `/${folder}/DSC_0001.jpg`;
    opened.library.saveAssetState(sampleAsset({ path, name: 'DSC_0001.jpg', size, metadata: completeMetadata }));
    return path;
  };
  // The copy shares its size with the file that was sent; the autumn photo has the same name but
  // another size.
  const [sent, copy, other] = [photo('spring', 8_000_000), photo('copies', 8_000_000), photo('autumn', 7_000_000)];
  opened.addJob(sent, 'Shutterstock', 'completed');
  companionDatabase(
    standard(),
    ASSETS,
    SUBMISSIONS,
    submitted('dsc_0001.jpg', 'online'),
    submitted('DSC_0001.jpg', 'pending', 'adobe'),
  );
  // Each file lies in a folder of its own, so the wait after one check does not hold back the
  // next.
  for (const path of [sent, copy, other]) await handlers.reconcileInsightsFolder(caller, dirname(path), [path]);
  expect([sent, copy, other].map((path) => opened.statusOf(path, 'Shutterstock'))).toEqual([
    'Online',
    'Online',
    undefined,
  ]);
  // Nothing of this name was sent to Adobe Stock, so its report holds for the autumn photo too.
  expect(opened.statusOf(other, 'Adobe Stock')).toBe('In review');
  const answer = await handlers.matchInsightsFolderAssets(caller, [
    { path: other, name: 'DSC_0001.jpg', isVideo: false },
  ]);
  expect(answer).toMatchObject({ matches: [{ matched: true, rows: [{ agency_id: 'adobe' }] }] });
});
