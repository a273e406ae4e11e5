/*
 * Measures the way of photos from the click to the server, and how the queue copes with a long
 * history. After the comparison of single transfers, real photos are sent to a test server nearby
 * and then to a delayed one, with `lftp` sending the same files as the reference. The last two
 * measurements need no server: one queues 10,000 uploads at once, the other asks a library with
 * 110,000 jobs what the queue and its page ask. Each of them gets its own library file in one
 * temporary folder, which is removed at the end.
 */
import { execFile } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { promisify } from 'node:util';
import Database from 'better-sqlite3';
import { groupsOf } from '../src/main/features/assets/scan/groups.ts';
import { createTestQueue } from '../src/main/features/uploads/queue/queue.fixture.ts';
import { startTestServers } from '../src/main/integrations/transports/servers.fixture.ts';
import { AssetDatabase } from '../src/main/persistence/asset-database.ts';
import { completeMetadata, sampleAsset } from '../src/main/persistence/library.fixture.ts';
import type { Library } from '../src/main/persistence/operations.ts';
import { createWorkerClient } from '../src/main/platform/worker-client.ts';
import { RELAY_ADDRESS, startDelayingRelay } from '../tools/agency-servers/delaying-relay.ts';
import type { FileServer } from '../tools/agency-servers/file-server.ts';
import { unpackServerPrograms } from '../tools/agency-servers/server-programs.ts';
import { CALLER, createService, openLibrary } from './assets.ts';
import { compared, inMs, median, milliseconds, type PrintRow } from './figures.ts';
import { smallPhotos } from './large-folder.ts';
import { compareTransfers } from './transfers.ts';

const WAITING = 10_000;
const FINISHED = 100_000;
const AGENCY = 'My agency';
const PAGE = 50;
const PHOTOS = 500;
const FAR_PHOTOS = 100;
const ROUND_TRIP_MS = 50;

export async function run(print: PrintRow): Promise<void> {
  await compareTransfers(print);
  const root = mkdtempSync(join(tmpdir(), 'ferlane-bench-'));
  try {
    await sendPhotos(root, print);
    await sendPhotos(root, print, true);
    await queueManyPhotos(join(root, 'click.sqlite'), print);
    await lookAtManyJobs(join(root, 'many.sqlite'), print);
  } finally {
    rmSync(root, { recursive: true, force: true });
  }
}

/** From the click to the last confirmed file, beside a program that does nothing else. */
async function sendPhotos(root: string, print: PrintRow, isFar = false): Promise<void> {
  // The count is also part of the names of the library and the photo folder. Both runs share
  // `root`, so the two counts have to differ: `mkdirSync` fails if the folder is already there.
  const count = isFar ? FAR_PHOTOS : PHOTOS;
  const servers = await startTestServers(isFar ? { publicAddress: RELAY_ADDRESS } : {});
  const { ftpPort, dataPorts } = servers.files;
  const ports = Array.from({ length: dataPorts[1] - ftpPort + 1 }, (_, index) => ftpPort + index);
  const relay = isFar ? await startDelayingRelay(ports, ROUND_TRIP_MS) : null;
  const library = openLibrary(join(root, `ferlane-${count}.sqlite`));
  try {
    const { login, folder } = servers.byName.FTP;
    const host = isFar ? RELAY_ADDRESS : login.host;
    const photos = join(root, `photos-${count}`);
    await makeSourceFiles(photos, count);
    const assets = createService(library);
    await assets.handlers.assets.loadDirectory(CALLER, photos, 'bench', 100);
    library.addCustomAgency(AGENCY);
    let arrived = 0;
    // The worker that hashes is loaded from `dist`, relative to the working directory, so the
    // program has to be built and the benchmark started from the project's root. `hashFile` stands
    // after the spread objects to win over one of the same name in them.
    const queue = createTestQueue(() => library, {
      uploadLog: (_level, event) => {
        if (event === 'job.completed') arrived++;
      },
      ...servers.transfers(),
      ...assets,
      hashFile: createWorkerClient(resolve('dist/src/main/platform/hash-file.worker.js')),
      // The login stays the same, but the host may be the relay, so that the upload takes the slow
      // way.
      uploadCredentialsForAgency: async () => ({ ...login, host }),
    });
    const files = library.getAssetsUnderDirectory(photos).map(({ path }) => ({ sourcePath: path, agencies: [AGENCY] }));
    // The pass over the queue is not taken as the end of the uploads: the clock runs until as many
    // `job.completed` events have come as there are photos. Looking every 5 ms adds about that
    // much at most, little beside the whole.
    const value = await milliseconds(async () => {
      await queue.handlers.scheduleUploadJobs(CALLER, { files });
      await queue.processUploadQueue();
      while (arrived < count) await delay(5);
    });
    const sent = readdirSync(folder);
    // The right number of files is not enough: a name that begins with a dot fails the run too.
    if (sent.length !== count || sent.some((name) => name.startsWith('.'))) throw new Error(`Sent: ${sent}`);
    // `mirror` skips files that the server already has, so without this `lftp` would have next to
    // nothing to send, and the count below would prove nothing.
    for (const name of sent) rmSync(join(folder, name));
    const reference = await milliseconds(() => sendWithLftp(photos, { ...servers.files, host }));
    if (readdirSync(folder).length !== count) throw new Error('lftp has not sent all photos.');
    const place = isFar ? ` to a server ${ROUND_TRIP_MS} ms away` : '';
    const goal = isFar ? 'at most 1' : 'at most 2.5';
    print(compared(`Sending ${count} photos of 2 MB${place}, two at a time`, value, reference, goal));
  } finally {
    library.close();
    await relay?.stop();
    await servers.stop();
  }
}

async function makeSourceFiles(folder: string, count: number): Promise<void> {
  mkdirSync(folder);
  const drawn = (await smallPhotos()).map((path) => readFileSync(path));
  for (let n = 0; n < count; n++) {
    // The drawn photos are used in turn: with 8 of them, number 10 gets the third. Random bytes
    // fill each file up to exactly 2,000,000, so a photo of 300,000 gets 1,700,000 more, and files
    // made from the same photo still differ in content. A drawn photo must not be larger than
    // that, as `randomBytes` rejects a negative size.
    const photo = drawn[n % drawn.length] ?? Buffer.alloc(0);
    writeFileSync(join(folder, `photo_${n}.jpg`), Buffer.concat([photo, randomBytes(2_000_000 - photo.length)]));
  }
}

async function sendWithLftp(photos: string, { host, ftpPort, username, password }: FileServer): Promise<void> {
  const { program, env } = await unpackServerPrograms();
  // `--reverse` turns the mirror into an upload, and two at a time is what the printed figure
  // promises. Encryption is off, since the program's own photos go by plain FTP as well.
  const commands = `set ftp:ssl-allow no; mirror --reverse --parallel=2 ${photos} .; bye`;
  const target = ['-u', `${username},${password}`, `ftp://${host}:${ftpPort}`];
  // Rejects when `lftp` ends with an error, so a failed run does not pass for a quick one.
  await promisify(execFile)(program('usr/bin/lftp'), ['-e', commands, ...target], { env });
}

/** One click on "Upload now" for a whole folder, until all of it is safe in the library. */
async function queueManyPhotos(file: string, print: PrintRow): Promise<void> {
  const library = new AssetDatabase(file);
  const agencies = Array.from({ length: 10 }, (_, index) => `Agency ${index}`);
  for (const agency of agencies) library.addCustomAgency(agency);
  // These paths stand in the library alone; no such photos are written to the disk, so the figure
  // is about queueing and not about reading files.
  const paths = Array.from({ length: 1000 }, (_, index) => `/photos/photo_${index}.jpg`);
  library.registerAssets(paths.map((path) => sampleAsset({ path, metadata: completeMetadata })));
  const queue = createTestQueue(() => library);
  const files = paths.map((sourcePath) => ({ sourcePath, agencies }));
  const value = await milliseconds(() => queue.handlers.scheduleUploadJobs(CALLER, { files }));
  // 1,000 photos for 10 agencies make 10,000 uploads. Fewer would mean that the time above is for
  // less work than the figure says.
  if (library.getQueuedUploads().length !== 10_000) throw new Error('Not all photos were queued.');
  print({ figure: 'Queueing 1,000 photos for ten agencies', value: inMs(value) });
  library.close();
}

/** The queue of somebody who has sent files for years, and has just queued thousands. */
async function lookAtManyJobs(file: string, print: PrintRow): Promise<void> {
  fillQueue(file);
  const library = new AssetDatabase(file);
  // As many run as may: a pass looks at everything and starts nothing.
  const queue = createTestQueue(() => library, { settleWords: () => new Promise(() => {}) });
  // An extra pass ahead of the measured ones. The jobs it starts wait for a promise that never
  // settles, and so keep their places.
  await queue.processUploadQueue();
  // `prepare` runs before the clock starts, so its write to the library is not counted. Of 21
  // passes the median is the eleventh in order.
  const passes = async (prepare: () => void) => {
    const times: number[] = [];
    for (let pass = 0; pass < 21; pass++) {
      prepare();
      times.push(await milliseconds(queue.processUploadQueue));
    }
    return median(times);
  };
  // Any write will do: it makes the library differ from what the last pass saw, while the
  // preference itself has nothing to do with uploads.
  const touch = () => library.savePreference('touched', Date.now());
  const figure = 'A look at the queue with 10,000 waiting and 100,000 sent';
  print({ figure, value: inMs(await passes(touch)), goal: 'under 50 ms' });
  print({ figure: 'The same in a second in which nothing has changed', value: inMs(await passes(() => {})) });
  // The first question, with -1, is not timed. Its `latest` goes into the timed ones, which
  // therefore ask as a page does that already knows the queue.
  const { latest } = await queue.handlers.getUploadQueueChanges(CALLER, -1);
  const askForChanges = () => queue.handlers.getUploadQueueChanges(CALLER, latest);
  print({ figure: 'What the queue page asks for', value: inMs(await timeOf(() => askAsPage(library, askForChanges))) });
  library.close();
}

function askAsPage(library: Library, askForChanges: () => unknown): void {
  // A fixed day instead of the real one, to fit the fixed dates that `fillQueue` writes; otherwise
  // the work would change with the day of the run.
  const today = { from: '2026-05-01T00:00:00.000Z', before: '2026-05-02T00:00:00.000Z' };
  askForChanges();
  library.getUploadQueueItems({ queuedWithoutJob: true });
  // For each span one query fetches the newest 50 jobs and another counts them all, as the length
  // of a limited list does not tell the total.
  for (const span of [{ finishedWithin: today }, { finishedOutside: today }]) {
    library.getUploadJobs({ stages: ['completed'], ...span, newestFirst: true, limit: PAGE });
    library.countUploadJobs({ stages: ['completed'], ...span });
  }
}

const timeOf = async (work: () => unknown): Promise<number> =>
  median([await milliseconds(work), await milliseconds(work), await milliseconds(work)]);

function fillQueue(file: string): void {
  const library = new AssetDatabase(file);
  library.addCustomAgency(AGENCY);
  const assets = Array.from({ length: WAITING + FINISHED }, (_, index) =>
    sampleAsset({ path: `/photos/folder_${index % 100}/photo_${index}.jpg`, metadata: completeMetadata }),
  );
  // Goes in 110 batches of 1,000, so that no single call has to take all 110,000 assets.
  for (const batch of groupsOf(1000, assets)) library.registerAssets(batch);
  library.close();
  // Jobs with a past are written straight into the tables, after the library above has been
  // closed.
  const db = new Database(file);
  // The order matters: jobs are drawn from the agency rows, and the delivery status then follows
  // from the jobs. Rows up to 10,000 wait, the rest are completed. Each finish lies as many
  // minutes before 2 May as its row number, so row 10,001 ends on 25 April at 01:19 and later rows
  // end earlier, which gives every job its own time to sort by. SQLite needs `WHERE true` there,
  // or it would read `ON CONFLICT` as the condition of a join.
  db.exec(`
    INSERT INTO asset_agency_metadata (asset_id, agency_id, delivery_status)
    SELECT assets.id, agencies.id, 'To upload' FROM assets, agencies WHERE true ON CONFLICT DO NOTHING;
    INSERT INTO upload_jobs (asset_id, agency_id, stage, created_at, finished_at, fingerprint)
    SELECT asset_id, agency_id, 'completed', '2026-04-01', strftime('%Y-%m-%dT%H:%M:%fZ', '2026-05-02', -assets.rowid || ' minutes'), assets.id
    FROM assets JOIN asset_agency_metadata ON asset_id = assets.id WHERE agency_id = 'my-agency' AND assets.rowid > ${WAITING};
    INSERT INTO upload_jobs (asset_id, agency_id, stage, created_at)
    SELECT asset_id, agency_id, 'waiting', '2026-05-01'
    FROM assets JOIN asset_agency_metadata ON asset_id = assets.id WHERE agency_id = 'my-agency' AND assets.rowid <= ${WAITING};
    UPDATE asset_agency_metadata SET delivery_status = 'Uploaded'
    WHERE (asset_id, agency_id) IN (SELECT asset_id, agency_id FROM upload_jobs WHERE stage = 'completed');
    UPDATE asset_agency_metadata SET delivery_status = 'In queue'
    WHERE (asset_id, agency_id) IN (SELECT asset_id, agency_id FROM upload_jobs WHERE stage = 'waiting')`);
  db.close();
  new AssetDatabase(file).close();
}
