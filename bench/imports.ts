import { copyFile, mkdir, mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, dirname, join, resolve } from 'node:path';
import { monitorEventLoopDelay } from 'node:perf_hooks';
import Database from 'better-sqlite3';
import { openComputer, showFolder } from '../e2e/support/signed-in.ts';
import { createInsightsHandlers } from '../src/main/features/insights/insights-handlers.ts';
import { writtenTags } from '../src/main/features/metadata/written-tags.ts';
import { createInsightsReader } from '../src/main/integrations/insights/insights-reader.ts';
import { createExifTool } from '../src/main/integrations/media-tools/exiftool.ts';
import type { Caller } from '../src/main/ipc/caller.ts';
import { AssetDatabase } from '../src/main/persistence/asset-database.ts';
import { compared, inMs, milliseconds, type PrintRow } from './figures.ts';
import { cachedPhotos, growLibrary } from './large-folder.ts';

const FILES = 10_000;
const COMPANION_ROWS = 300_000;
const AGENCIES = ['shutterstock', 'adobe', 'getty', 'dreamstime'];
const CSV_ROWS = 20_000;
const PHOTOS = 200;

/** What comes in from elsewhere: the statistics app's statuses, and words from spreadsheets. */
export async function run(print: PrintRow): Promise<void> {
  const root = await mkdtemp(join(tmpdir(), 'ferlane-bench-'));
  try {
    await checkFolder(root, print);
    await importWords(join(root, 'photos'), print);
  } finally {
    await rm(root, { recursive: true, force: true });
  }
}

async function checkFolder(root: string, print: PrintRow): Promise<void> {
  const folder = join(root, 'many');
  await growLibrary(join(root, 'ferlane.sqlite'), folder, FILES);
  const library = new AssetDatabase(join(root, 'ferlane.sqlite'));
  await fillCompanionDatabase(join(root, 'Ferlane Insights', 'data', 'microstock.sqlite'));
  const handlers = createInsightsHandlers({
    appData: () => root,
    getDatabase: () => library,
    reader: createInsightsReader(resolve('dist')),
    tellStatuses: (path) => void JSON.stringify(library.readAsset(path)),
  });
  const paths = library.getAssetsUnderDirectory(folder).map(({ path }) => path);
  // The reader's thread alone keeps no program running.
  const running = setInterval(() => {}, 1000);
  const delays = monitorEventLoopDelay({ resolution: 2 });
  delays.enable();
  const time = await milliseconds(async () => {
    const { changed, error } = await handlers.reconcileInsightsFolder({} as Caller, folder, paths);
    if (changed !== FILES) throw new Error(error ?? `Only ${changed} files have new statuses.`);
  });
  delays.disable();
  clearInterval(running);
  library.close();
  print({ figure: `Taking over the statuses of ${FILES} files at four agencies`, value: inMs(time) });
  print({ figure: 'Longest pause of the main thread meanwhile', value: inMs(delays.max / 1e6), goal: '50 ms' });
}

export async function fillCompanionDatabase(file: string): Promise<void> {
  await mkdir(dirname(file), { recursive: true });
  const db = new Database(file);
  db.exec(`CREATE TABLE assets (agency_id, original_filename, asset_type, title, keywords, width_px, height_px,
    duration_seconds, fps, file_size_bytes, is_editorial, has_model_release, has_property_release, is_gen_tech,
    price_amount, price_currency, raw_json)`);
  const insert = db.prepare(
    `INSERT INTO assets (agency_id, original_filename, asset_type, title, raw_json) VALUES (?, ?, 'photo', ?, ?)`,
  );
  const raw = JSON.stringify({
    description: 'Quiet street in the morning',
    uploadedAt: '2025-05-01',
    tags: 'x'.repeat(300),
  });
  db.transaction(() => {
    for (let row = 0; row < COMPANION_ROWS; row += 1) {
      const number = Math.floor(row / AGENCIES.length);
      insert.run(AGENCIES[row % AGENCIES.length], `street_${number}.jpg`, `Street ${number}`, raw);
    }
  })();
  db.close();
}

async function importWords(folder: string, print: PrintRow): Promise<void> {
  const drawn = await cachedPhotos('camera', 36, [[6000, 4000]]);
  await mkdir(folder);
  const photos = Array.from({ length: PHOTOS }, (_, number) => join(folder, `photo_${number}.jpg`));
  for (const [number, path] of photos.entries()) await copyFile(drawn[number % drawn.length] ?? '', path);
  const wordsOf = (path: string) => ({ title: `Küste ${basename(path)}`, keywords: ['Meer', 'Düne', 'Abend'] });
  const rows = Array.from({ length: CSV_ROWS }, (_, number) => {
    const { title, keywords } = wordsOf(`photo_${number}.jpg`);
    return `photo_${number}.jpg,${title},"${keywords}",${'A long description. '.repeat(4)}\r\n`;
  });
  const buffer = Buffer.from(`filename,title,keywords,text\r\n${rows.join('')}`);

  const computer = await openComputer();
  try {
    const { page } = await computer.openWorkspace();
    await showFolder(page, folder);
    await page.locator('#folder-subtitle', { hasText: `${PHOTOS} images` }).waitFor({ timeout: 120_000 });
    await page.locator('#file-actions-view-tab').click();
    // The test tool takes long to hand over the file: the page itself measures.
    const preview = page.evaluate(timeToPreview);
    await page.locator('#import-csv-input').setInputFiles({ name: 'a.csv', mimeType: 'text/csv', buffer });
    print({ figure: `Preview of a CSV with ${CSV_ROWS} rows`, value: inMs(await preview), goal: '500 ms' });
    const saving = await milliseconds(async () => {
      await page.keyboard.press('Enter');
      await page.getByText('CSV import complete').waitFor({ timeout: 120_000 });
    });
    const exiftool = createExifTool();
    const writing = await milliseconds(async () => {
      for (const path of photos) await exiftool.writeTags(path, writtenTags({ ...wordsOf(path), description: 'New' }));
    });
    await exiftool.close();
    print(compared(`Importing the words of ${PHOTOS} photos`, saving, writing, '1.3'));
  } finally {
    await computer.close();
  }
}

/** Runs in the page: from the choice of a file to the preview on the screen. */
async function timeToPreview(): Promise<number> {
  const chosen = await new Promise<number>((resolve) => {
    document.addEventListener('change', () => resolve(performance.now()), { capture: true, once: true });
  });
  while (!document.querySelector('.csv-preview[open]')) await new Promise(requestAnimationFrame);
  return performance.now() - chosen;
}
