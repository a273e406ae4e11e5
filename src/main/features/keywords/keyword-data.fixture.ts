import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import { build } from 'esbuild';
import { onTestFinished } from 'vitest';

export function temporaryFolder(parent = tmpdir()): string {
  mkdirSync(parent, { recursive: true });
  const folder = mkdtempSync(join(parent, 'ferlane-keywords-'));
  onTestFinished(() => rmSync(folder, { recursive: true, force: true, maxRetries: 5 }));
  return folder;
}

type AnalyticsRow = [keyword: string, band: string, placement: number, trend: number];

export function writeAnalytics(file: string, rows: AnalyticsRow[]): string {
  const columns = 'keyword TEXT, frequency_band TEXT, average_placement REAL, trending_score REAL';
  return writeKeywordTable(file, columns, rows);
}

export function writeTerms(file: string, terms: string[]): string {
  return writeKeywordTable(
    file,
    'keyword_id INTEGER PRIMARY KEY, keyword TEXT',
    terms.map((term, index) => [index + 1, term]),
  );
}

export function writeKeywordTable(file: string, columns: string, rows: (string | number)[][]): string {
  rmSync(file, { force: true });
  mkdirSync(join(file, '..'), { recursive: true });
  const database = new Database(file);
  database.exec(`CREATE TABLE keywords (${columns})`);
  for (const row of rows) database.prepare(`INSERT INTO keywords VALUES (${row.map(() => '?')})`).run(row);
  database.close();
  return file;
}

/** A program folder with the scripts that run beside the main process; they find their packages from here. */
export async function programWithWorkers(): Promise<string> {
  const appRoot = temporaryFolder(join('.cache', 'tests'));
  const scripts = ['analytics', 'embeddings', 'getty'].map((name) => `src/main/features/keywords/${name}.worker.ts`);
  await build({
    entryPoints: scripts,
    outdir: appRoot,
    outbase: '.',
    bundle: true,
    platform: 'node',
    format: 'esm',
    packages: 'external',
  });
  return join(process.cwd(), appRoot);
}
