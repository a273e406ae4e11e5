/*
 * Reads the companion app's SQLite file without changing it and turns its tables into matches for
 * local files. A connection is opened read-only, probed with a first query, handed to one piece of
 * work and closed again. The columns present are looked up first, so that optional ones can be
 * left out of the query. Published assets and agency submissions are then fetched by file name and
 * merged. Failures to open or read come back as results with `ok: false` and a message.
 */
import Database from 'better-sqlite3';
import type {
  InsightsDatabaseTest,
  InsightsLocalAsset,
  InsightsMatchResult,
  InsightsRow,
} from '../../../shared/records/insights.ts';
import { textOf, trimmedText } from '../../../shared/rules/text.ts';
import { ui } from '../../../shared/ui.ts';
import { errorText } from '../../../shared/values.ts';
import type { Connection } from '../../persistence/database/connection.ts';
import { mergeInsightsMatches, normalizeFilename } from './match-rows.ts';
import { FILE_COLUMNS, mapSubmissionStatus, ONLINE_COLUMNS, publishedRow, UPLOAD_COLUMNS } from './published-row.ts';

type Columns = Record<string, unknown>;

/**
 * Milliseconds to wait for a lock held by another connection before SQLite gives up with a busy
 * error.
 */
const TEST_BUSY_MS = 3_000;
const READ_BUSY_MS = 5_000;

/**
 * These are selected only where the `assets` table has them; otherwise the key is simply absent
 * from the row.
 */
const OPTIONAL = [
  'description',
  'category1',
  'category2',
  'location',
  ...ONLINE_COLUMNS,
  ...UPLOAD_COLUMNS,
  'raw_json',
];
const SUBMISSION_REQUIRED = ['agency_id', 'source_id', 'file_name', 'media_type', 'status'];
const SUBMISSION_OPTIONAL = ['title', 'caption', 'keywords_json', 'submitted_at', 'published_at'];

/** Whether a file is the companion app's database and can be read, and what it holds. */
export function testInsightsDatabase(databasePath: string): InsightsDatabaseTest {
  try {
    return withConnection(openReadOnly(databasePath, TEST_BUSY_MS), (db) => {
      // The escaped underscore stands for itself. Unescaped, it would match any character and also
      // hide a table called `sqlitex`, not just SQLite's own, such as `sqlite_sequence`.
      const tables = db.prepare<[], string>(
        `SELECT name FROM sqlite_master WHERE type = 'table' AND name NOT LIKE 'sqlite\\_%' ESCAPE '\\' ORDER BY name`,
      );
      if (missingColumns(db).length > 0) {
        return { ok: false, error: ui('This database belongs to another program, not to Ferlane Insights.') };
      }
      return {
        ok: true,
        databasePath,
        tables: tables.pluck().all(),
        sqliteVersion: db.prepare<[], string>('SELECT sqlite_version()').pluck().get() ?? '',
      };
    });
  } catch (error) {
    return { ok: false, error: ui`Could not open this database read-only: ${errorText(error)}` };
  }
}

/** The companion app's rows for these files, from the first of the databases that can be read. */
export function readInsightsMatches(candidates: readonly string[], assets: InsightsLocalAsset[]): InsightsMatchResult {
  // Without files there is nothing to look for, so no database is opened and none is named in the
  // result.
  if (assets.length === 0) return { ok: true, databasePath: null, matches: [] };
  // Reported as it stands when there are no candidates; otherwise the failure of the last one
  // tried replaces it.
  let failure: unknown = new Error(ui('No database was found.'));
  for (const databasePath of candidates) {
    let db: Connection;
    try {
      db = openReadOnly(databasePath, READ_BUSY_MS);
    } catch (error) {
      failure = error;
      continue;
    }
    // Only a failed opening leads to the next candidate. A database that opens but lacks columns
    // or cannot be queried ends the search with its own error.
    return withConnection(db, () => matchesFrom(db, databasePath, assets));
  }
  return { ok: false, error: ui`Could not open the Ferlane Insights database read-only. ${errorText(failure)}` };
}

function matchesFrom(db: Connection, databasePath: string, assets: InsightsLocalAsset[]): InsightsMatchResult {
  try {
    const columns = columnsOf(db, 'assets');
    const missing = missingColumns(db);
    if (missing.length > 0) {
      const names = missing.join(', ');
      return { ok: false, error: ui`The Ferlane Insights assets table is missing required columns: ${names}.` };
    }
    // Files of the same name in different folders share one entry here; `mergeInsightsMatches`
    // gives each of them its own match later.
    const names = [...new Set(assets.map(({ name }) => normalizeFilename(name)).filter(Boolean))];
    const known = [...FILE_COLUMNS, ...OPTIONAL.filter((name) => columns.has(name))];
    const published = rowsNamed(db, 'assets', 'original_filename', known, names).map(publishedRow);
    // An exception from the submissions also lands in the catch below, so the published matches
    // are not returned without them.
    const matches = mergeInsightsMatches(assets, published, readSubmissionRows(db, names));
    return { ok: true, databasePath, matches };
  } catch (error) {
    return { ok: false, error: ui`Could not read the Ferlane Insights assets table: ${errorText(error)}` };
  }
}

function readSubmissionRows(db: Connection, names: string[]): InsightsRow[] {
  const columns = columnsOf(db, 'agency_submissions');
  if (columns.size === 0) return [];
  const missing = SUBMISSION_REQUIRED.find((name) => !columns.has(name));
  if (missing) throw new Error(ui`The Insights agency_submissions table is missing ${missing}.`);
  const known = [...SUBMISSION_REQUIRED, ...SUBMISSION_OPTIONAL.filter((name) => columns.has(name))];
  // Renames the columns to those of a published row, so that both kinds go through the same
  // matching. No size, duration or frame rate is set, so a submission can match by name and media
  // type alone.
  return rowsNamed(db, 'agency_submissions', 'file_name', known, names).map((row) => ({
    agency_id: row.agency_id,
    source_id: row.source_id,
    original_filename: row.file_name,
    asset_type: row.media_type,
    title: textOf(row.title),
    description: textOf(row.caption),
    keywords: textOf(row.keywords_json),
    insightsOnlineAt: textOf(row.published_at),
    insightsUploadAt: textOf(row.submitted_at),
    insightsStatus: mapSubmissionStatus(row.status),
  }));
}

/** Nothing in the companion app's tables is sorted by name: whatever the number of names, they are read once. */
function rowsNamed(db: Connection, table: string, nameColumn: string, columns: string[], names: string[]): Columns[] {
  // The table and column names stand in the query text because SQLite cannot bind them; they come
  // from fixed lists. The file names travel as one JSON array in a single parameter, so their
  // number does not change the query.
  const selected = columns.map((name) => `"${name}"`).join(', ');
  const query = `SELECT ${selected} FROM ${table} WHERE lower(${nameColumn}) IN (SELECT value FROM json_each(?))`;
  return db.prepare<[string], Columns>(query).all(JSON.stringify(names));
}

/**
 * If there is no `assets` table at all, every required column counts as missing.
 */
function missingColumns(db: Connection): string[] {
  const columns = columnsOf(db, 'assets');
  return FILE_COLUMNS.filter((name) => !columns.has(name));
}

function columnsOf(db: Connection, table: string): ReadonlySet<string> {
  return new Set(db.prepare<[string], string>('SELECT name FROM pragma_table_info(?)').pluck().all(table));
}

/** SQLite opens any file: what it is shows only when it is read. */
function openReadOnly(path: string, timeout: number): Connection {
  const db = new Database(trimmedText(path), { readonly: true, fileMustExist: true, timeout });
  try {
    db.pragma('query_only = ON');
    db.prepare('SELECT count(*) FROM sqlite_master').get();
    return db;
  } catch (error) {
    // The caller never receives this connection, so nobody else could close it.
    db.close();
    throw error;
  }
}

/**
 * The work must be synchronous and return finished values: the connection is closed as soon as it
 * returns or throws.
 */
function withConnection<Result>(db: Connection, work: (db: Connection) => Result): Result {
  try {
    return work(db);
  } finally {
    db.close();
  }
}
