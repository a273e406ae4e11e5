import { appendFile, copyFile, mkdir, mkdtemp, readdir, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import Database from 'better-sqlite3';
import { chromium, type Page } from 'playwright-core';
import { waitForPage } from '../e2e/support/attach.ts';
import { type Computer, openComputer, WORKSPACE } from '../e2e/support/signed-in.ts';
import { startTestServers, type TestServer } from '../src/main/integrations/transports/servers.fixture.ts';
import { AssetDatabase } from '../src/main/persistence/asset-database.ts';
import type { PrintRow } from './figures.ts';
import { growLibrary, prepareUser, smallPhotos } from './large-folder.ts';
import { measurable, pageMegabytes, programMegabytes } from './memory.ts';
import { type Diary, workUntil } from './scripted-user.ts';

const FILES = 20_000;
const SMALL_FOLDERS = 3;
const FILES_EACH = 300;
const MINUTE_MS = 60_000;
const AGENCY = 'My agency';
const SENT_EACH_MINUTE = 60;
const SENT_BYTES = 1_000_000;

/**
 * A long day in a few minutes: `npm run bench -- long-use 30` works for half an hour, as fast as the program
 * takes it, while photos are sent to an agency. Not part of a plain `npm run bench`.
 */
export async function run(print: PrintRow, minutes = 30): Promise<void> {
  const root = await mkdtemp(join(tmpdir(), 'ferlane-bench-'));
  const folders = ['many', ...Array.from({ length: SMALL_FOLDERS }, (_, n) => `shoot ${n + 1}`)];
  const paths = folders.map((name) => join(root, name));
  const computer = await openComputer();
  const servers = await startTestServers();
  const { folder: arrived } = servers.byName.FTP;
  const databasePath = join(computer.home, 'config', 'Ferlane', 'ferlane.sqlite');
  try {
    await prepare(computer, databasePath, paths);
    const { program, page } = await computer.openWorkspace({ env: measurable });
    await sendPhotos(page, join(root, 'sent'), servers.byName.FTP, minutes * SENT_EACH_MINUTE);
    await program.browser?.close();
    const diary: Diary = { round: 0, edits: 0, titles: new Map(), errors: [] };
    const work = async (time: number) => {
      const browser = await chromium.connectOverCDP(`http://127.0.0.1:${program.port}`);
      await workUntil(time, browser, await waitForPage(browser, WORKSPACE), paths, diary);
      return { page: await pageMegabytes(browser), main: await programMegabytes(program.pid) };
    };

    const end = Date.now() + minutes * MINUTE_MS;
    const early = await work(end - (minutes * MINUTE_MS * 5) / 6);
    const late = await work(end);
    await program.stop();

    const row = (figure: string, before: number, after: number) => {
      const [value, reference] = [`${after} MB`, `${before} MB`];
      print({ figure, value, reference, ratio: (after / before).toFixed(2), goal: '1.3' });
    };
    print({ figure: `Edits in ${minutes} minutes`, value: String(diary.edits) });
    print({ figure: 'Photos sent meanwhile', value: String((await readdir(arrived)).length) });
    row('Memory of the main process, at the end and after a sixth', early.main, late.main);
    row('Memory of the page, at the end and after a sixth', early.page, late.page);
    print({ figure: 'Errors in the console', value: String(diary.errors.length), goal: '0' });
    const lost = lostTitles(databasePath, root, diary.titles);
    print({ figure: 'Titles lost', value: String(lost.length), goal: '0' });
    print({ figure: 'Integrity of the library', value: integrity(databasePath), goal: 'ok' });
    for (const trouble of [...lost, ...diary.errors]) console.log(trouble);
  } finally {
    await computer.close();
    await servers.stop();
    await rm(root, { recursive: true, force: true });
  }
}

/** A large folder known for years, and small ones never seen before. */
async function prepare(computer: Computer, databasePath: string, [many = '', ...small]: string[]): Promise<void> {
  const { program, page } = await computer.openWorkspace();
  await prepareUser(page, [many, ...small]);
  await program.stop();
  await growLibrary(databasePath, many, FILES);
  const drawn = await smallPhotos();
  for (const folder of small) {
    await mkdir(folder);
    const copy = (n: number) => copyFile(drawn[n % drawn.length] ?? '', join(folder, `${basename(folder)}_${n}.jpg`));
    await Promise.all(Array.from({ length: FILES_EACH }, (_, n) => copy(n)));
  }
}

/** Queues photos of its own for an agency, at a speed at which they last for the whole time. */
async function sendPhotos(page: Page, folder: string, { login }: TestServer, count: number): Promise<void> {
  await mkdir(folder);
  const drawn = await smallPhotos();
  for (let n = 0; n < count; n++) {
    const path = join(folder, `sent_${n}.jpg`);
    await copyFile(drawn[n % drawn.length] ?? '', path);
    await appendFile(path, Buffer.alloc(SENT_BYTES, `${n} `));
  }
  await page.evaluate(
    async ([directory, agency, megabytesEachSecond]) => {
      const { ferlane } = window;
      await ferlane.testCustomAgency(agency);
      await ferlane.saveCustomAgency(agency);
      const inclusion = await ferlane.getAgencyInclusion();
      const choice = { enabled: true, photos: true, videos: true, exclusive: false };
      await ferlane.saveAgencyInclusion({ ...inclusion, [agency.name]: choice });
      await ferlane.saveAppPreference('uploads.settings', { speedLimitMbps: megabytesEachSecond });
      const found = await ferlane.loadDirectory(directory, 'sent');
      const files = found?.assets.map(({ path }) => ({ sourcePath: path, agencies: [agency.name] })) ?? [];
      await ferlane.scheduleUploadJobs({ files });
    },
    [folder, { ...login, name: AGENCY, folder: '' }, (SENT_EACH_MINUTE * SENT_BYTES) / 60e6] as const,
  );
}

/** What was typed for each of them, and what the library holds instead. */
function lostTitles(databasePath: string, folder: string, titles: ReadonlyMap<string, string>): string[] {
  const library = new AssetDatabase(databasePath);
  const stored = new Map(library.getAssetsUnderDirectory(folder).map(({ name, metadata }) => [name, metadata?.title]));
  library.close();
  return [...titles]
    .filter(([name, title]) => stored.get(name) !== title)
    .map(([name, title]) => `${name}: typed "${title}", stored "${stored.get(name)}"`);
}

function integrity(databasePath: string): string {
  const library = new Database(databasePath, { readonly: true });
  const answer = String(library.pragma('integrity_check', { simple: true }));
  library.close();
  return answer;
}
