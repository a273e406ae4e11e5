/*
 * Drives the upload queue page against a list of jobs held in memory. Before each test the list is
 * filled anew and a page opened, whose answers read the variable `jobs` at the time of each call.
 * Removing a job puts a new list into that variable, while starting a planned one changes its
 * entry in place, so later questions see both. The test goes through the sections in turn, and its
 * later counts depend on the buttons pressed before.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { ListedUploadJob, TimeSpan, UploadJobFilter } from '../src/shared/records/upload.ts';
import { openStage, pagePause, type Stage } from './support/stage.ts';

let stage: Stage;
const MB = 1_000_000;
const UNFINISHED: ListedUploadJob['stage'][] = ['uploading', 'waiting', 'planned', 'failed'];

/**
 * A waiting photo of 28.1 MB unless `change` says otherwise: it is spread last, so its fields win,
 * as the 412.6 MB of `gone.tif` do.
 */
function job(id: number, agency: string, filename: string, change: Partial<ListedUploadJob> = {}): ListedUploadJob {
  return {
    id,
    stage: 'waiting',
    scheduledAt: null,
    batchId: null,
    createdAt: '2026-10-14T08:00:00.000Z',
    startedAt: null,
    finishedAt: null,
    bytesSent: 0,
    error: null,
    failureCode: null,
    retryCount: 0,
    fingerprint: null,
    remoteFilename: null,
    metadataWarning: null,
    networkOutageSince: null,
    allowDuplicateUpload: 0,
    withoutSound: 0,
    sourcePath: `/photos/Iceland/${filename}`,
    filename,
    mediaKind: 'photo',
    fileSizeBytes: 28.1 * MB,
    agency,
    uploadMethod: null,
    ...change,
  };
}

const metadata = { title: 'Ice', description: 'Ice', keywords: ['ice'], location: 'Iceland' };
const now = new Date().toISOString();
const tomorrow = new Date(Date.now() + 86_400_000).toISOString();
/**
 * Three jobs share this time and batch. Each gets a copy of the fields, so starting one leaves the
 * others planned.
 */
const planned = { stage: 'planned', scheduledAt: tomorrow, batchId: 'b1' } as const;
let jobs: ListedUploadJob[] = [];
/**
 * The span includes `from` and excludes `before`, so a job finished on the border of two adjoining
 * spans belongs to the later one only. Plain string comparison works because ISO times of one
 * format sort in order of time.
 */
const isWithin = ({ finishedAt }: ListedUploadJob, { from, before }: TimeSpan) =>
  finishedAt !== null && finishedAt >= from && finishedAt < before;
/**
 * A condition that is left out lets each job pass. A filter with `finishedOutside` matches
 * nothing, as if there were no history beyond the span.
 */
const matching = ({ stages, sourcePath, finishedWithin, finishedOutside }: UploadJobFilter = {}) =>
  jobs.filter(
    (entry) =>
      (!stages || stages.includes(entry.stage)) &&
      (!sourcePath || entry.sourcePath === sourcePath) &&
      (!finishedWithin || isWithin(entry, finishedWithin)) &&
      !finishedOutside,
  );

beforeEach(async () => {
  // Filled before the page opens, because the page may ask for jobs while it loads.
  jobs = [
    job(1, 'Shutterstock', 'algarve_sunset_0412.jpg', { stage: 'uploading', startedAt: now, bytesSent: 15.9 * MB }),
    job(2, 'Getty Images / iStock', 'lavender_0207.jpg', {
      stage: 'uploading',
      startedAt: now,
      uploadMethod: 'browser',
    }),
    job(20, 'Shutterstock', 'gone.tif', { fileSizeBytes: 412.6 * MB }),
    ...Array.from({ length: 3000 }, (_, n) => job(100 + n, 'Shutterstock', `glacier_${n}.jpg`)),
    job(21, 'Pond5', 'offline.jpg', { failureCode: 'network' }),
    job(30, 'Shutterstock', 'douro_0310.jpg', planned),
    job(31, 'Dreamstime', 'douro_0310.jpg', planned),
    job(32, 'Shutterstock', 'porto_0044.jpg', planned),
    job(40, 'VideoHive', 'caravan.jpg', { stage: 'failed', error: '530 Login incorrect.', failureCode: 'credentials' }),
    job(41, 'VideoHive', 'tent.jpg', { stage: 'failed', error: '530 Login incorrect.', failureCode: 'credentials' }),
    job(50, 'Shutterstock', 'calm_lake.jpg', { stage: 'completed', finishedAt: now }),
    job(51, 'Shutterstock', 'geyser.mp4', {
      stage: 'completed',
      finishedAt: now,
      mediaKind: 'video',
      withoutSound: 1,
    }),
    job(52, 'Pond5', 'icons.svg', { stage: 'completed', finishedAt: now }),
  ];
  stage = await openStage({
    answers: {
      // Without an offset the slice starts at 0, and without a limit it runs to the end. Offset
      // 100 with limit 50 gives the entries 100 to 149 of those that match.
      getUploadJobs: (filter) =>
        matching(filter).slice(filter?.offset ?? 0, (filter?.offset ?? 0) + (filter?.limit ?? 1e9)),
      // Gives the whole unfinished list at each call instead of single changes. At the start that
      // is 3009 of the 3012 jobs, without the three completed ones.
      getUploadQueueChanges: () => ({ latest: 0, isWhole: true, jobs: matching({ stages: UNFINISHED }), gone: [] }),
      countUploadJobs: (filter) => matching(filter).length,
      getUploadQueueItems: () => [],
      // Only a path that ends in `gone.tif` is refused. The others get the same size, metadata and
      // JPG extension, whatever their own names end in.
      preflightUploadItem: ({ sourcePath }) =>
        sourcePath.endsWith('gone.tif')
          ? {
              ok: false,
              fileReadable: false,
              reason: 'Source file is missing.',
              epsPreviewPath: null,
              svgPreviewPath: null,
            }
          : {
              ok: true,
              fileReadable: true,
              sourcePath,
              metadata,
              technical: { width: 6000, height: 4000, colorSpace: 'sRGB', captured: '2026-10-01 10:00:00' },
              extension: 'JPG',
              filename: sourcePath.split('/').at(-1) ?? '',
              fileSizeBytes: 20 * MB,
              mediaKind: 'photo',
              epsPreviewPath: null,
              svgPreviewPath: null,
            },
      checkSavedAgencyConnection: (agency) => ({ state: agency === 'Pond5' ? 'check-failed' : 'connected' }),
      removeUploadQueueItem: ({ id, sourcePath = '', agency = '' }) => {
        jobs = jobs.filter((entry) => entry.id !== id);
        return { sourcePath, agency };
      },
      removeUploadQueueItems: (entries) => {
        const ids = new Set(entries.map(({ id }) => id));
        jobs = jobs.filter(({ id }) => !ids.has(id));
        return entries.length;
      },
      // Jobs can be named by one id, by a list of ids or by `all`. An id whose job is not planned
      // is passed over.
      runPlannedUploadsNow: ({ jobIds = [], jobId, all }) => {
        const moved = jobs.filter(
          ({ id, stage: at }) => at === 'planned' && (all || id === jobId || jobIds.includes(id)),
        );
        // `moved` is complete before any stage changes, and it holds the same objects as `jobs`,
        // so the queue shows them as waiting from now on.
        for (const entry of moved) Object.assign(entry, { stage: 'waiting', scheduledAt: null });
        return moved;
      },
    },
  });
});
afterEach(() => stage.close());

test('the queue page shows where every file stands, and its buttons do what they say', async () => {
  const { page } = stage;
  await page.click('.sidebar-page-link[data-page=upload-queue]');
  const section = (name: string) => page.locator(`.upload-section.${name}`);
  await section('transfers').getByText('2 active transfers').waitFor();
  await section('waiting').getByText('File unavailable').waitFor();
  // Waits by the page's own timers, so that what it had planned for sooner is done before the
  // picture is taken.
  await pagePause(page, 600);
  await stage.screenshot('upload-queue');
  // 3002 jobs are waiting here, so the page must put only a part of them into the document.
  expect(await section('waiting').locator('.upload-row').count()).toBeLessThan(200);
  // The visible height stays at 264 pixels, however many jobs the list holds.
  expect(
    await section('waiting')
      .locator('.upload-list')
      .evaluate((list) => list.clientHeight),
  ).toBe(6 * 44);
  // Only the video went without its words.
  await section('previous').getByText('The agency takes its words by CSV only').waitFor();
  expect(await section('previous').locator('.upload-row').getByRole('button', { name: 'Export CSV' }).count()).toBe(1);
  // `icons.svg` has the media kind `photo` in its job and must still be shown as a vector. The
  // sorting leaves the order of the rows open.
  const rows = (await section('previous').locator('.upload-row').allTextContents()).join();
  expect(rows.match(/Photo|Vector|Video without sound/g)?.sort()).toEqual(['Photo', 'Vector', 'Video without sound']);
  await section('previous').scrollIntoViewIfNeeded();
  await stage.screenshot('upload-history');
  // Only one job has this file name, whereas `douro_0310.jpg` is planned for two agencies.
  // Starting it leaves two of the three planned jobs.
  await section('planned').getByText('porto_0044.jpg').click();
  await section('planned').getByRole('button', { name: 'Upload porto_0044.jpg to Shutterstock now' }).click();
  await section('planned').getByText('2 scheduled').waitFor();
  await page.getByText('1 upload added to the waiting queue.').waitFor();
  await section('failed').getByText('530 Login incorrect.').first().waitFor();
  // Pressed by key and not clicked, because the next check is where the focus goes once this row
  // has vanished.
  await section('failed').getByRole('button', { name: 'Remove caravan.jpg' }).press('Enter');
  await section('failed').getByText('1 failed').waitFor();
  // Whoever uses the keys goes on with the next row.
  await expect.poll(() => page.evaluate(() => document.activeElement?.ariaLabel)).toContain('Remove tent.jpg');
  // Goes to whatever has the focus, which is the button that removes `tent.jpg`, the last failed
  // job.
  await page.keyboard.press('Enter');
  await section('failed').getByText('No uploads have failed.').waitFor();
  // Looks only at console messages that contain "upload"; others do not fail the test.
  expect(stage.complaints.filter((text) => text.includes('upload'))).toEqual([]);
});
