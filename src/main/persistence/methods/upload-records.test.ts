/*
 * Checks what the library reports about uploads: the recovery of cut-off jobs, the permission for
 * a repeated upload, and the list of queued jobs that is kept up to date between changes. The last
 * test makes one change after another and compares the list with that of a second library opened
 * on the same file. Each test starts from a new database with one registered photo.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import { AssetDatabase } from '../asset-database.ts';
import { completeMetadata, openTestLibrary, sampleAsset, type TestLibrary } from '../library.fixture.ts';
import type { QueuedUpload } from '../operations.ts';

let test: TestLibrary;
const path = '/photos/harbour.jpg';

beforeEach(() => {
  test = openTestLibrary();
  test.library.registerAssets([sampleAsset()]);
});

afterEach(() => test.close());

it('puts uploads that were cut off back into the queue', () => {
  // The job and the asset's status are written separately here, so both have to be set to describe
  // the same moment.
  test.addJob(path, 'VideoHive', 'uploading');
  test.addJob(path, 'Pond5', 'completed');
  test.setStatus(path, 'VideoHive', 'Uploading');
  test.setStatus(path, 'Pond5', 'Uploaded');
  // Opening makes the status of an agency like VideoHive "To upload".
  test.reopen();

  // Only the job in stage uploading is reset. The completed one keeps its stage, and its asset
  // stays Uploaded.
  expect(test.library.resetInterruptedUploadJobs()).toBe(1);

  expect([test.statusOf(path, 'VideoHive'), test.statusOf(path, 'Pond5')]).toEqual(['In queue', 'Uploaded']);
  expect(test.library.readAsset(path)?.delivery?.agencyMetadata?.VideoHive?.note).toBe(
    'Transfer interrupted; safe resume will be attempted.',
  );
  expect(test.db.prepare('SELECT stage, failure_code FROM upload_jobs ORDER BY id').raw().all()).toEqual([
    ['waiting', 'interrupted'],
    ['completed', null],
  ]);
  // The path is retained for the one open job. The completed job alone would not keep it.
  expect(test.library.getRetainedUploadSourcePaths()).toEqual([path]);
});

it.each([
  ['To upload', 'Pond5', true],
  ['Ready to upload', 'Pond5', true],
  ['Uploaded', 'Pond5', false],
  ['To upload', 'Nowhere', false],
])('allows a repeated upload from "%s" at %s: %s', (status, agency, allowed) => {
  // The status is set at Pond5 in all four cases, so the last one fails for its unknown agency and
  // not for the status.
  test.setStatus(path, 'Pond5', status);
  expect(test.library.authorizeDuplicateUpload(path, agency)).toBe(allowed);
  expect(test.library.authorizeDuplicateUpload('/unknown.jpg', agency)).toBe(false);
});

it('knows the queue after every change as if it had read all of it', () => {
  const paths = ['/photos/a.jpg', '/photos/b.jpg', '/photos/c.jpg', '/photos/d.jpg'];
  test.library.registerAssets(paths.map((file) => sampleAsset({ path: file, metadata: completeMetadata })));
  const queued = () => test.library.getQueuedUploads();
  // A library that has just been opened has no list in memory and must read everything from the
  // file, which makes it the measure for the running one.
  const expected = () => {
    const fresh = new AssetDatabase(test.file);
    const jobs = fresh.getQueuedUploads();
    fresh.close();
    return jobs;
  };
  // Compares the order within each stage, but not how the stages follow one another in the list.
  const byStage = (jobs: readonly QueuedUpload[]) =>
    ['uploading', 'waiting', 'failed'].map((stage) => jobs.filter((job) => job.stage === stage));
  const all = { enabled: true, photos: true, videos: true, exclusive: false };
  // Each step builds on those before it and cannot be moved. The ids 1 to 4 follow the order of
  // the paths, so job 2 is b.jpg.
  const steps: (() => unknown)[] = [
    () => paths.map((file) => test.library.changeStatuses(file, { Pond5: { status: 'To upload', before: null } })),
    () => paths.map((file) => test.library.scheduleUploadJobs(file, ['Pond5'])),
    () => test.library.claimUploadJob(2, 'f', 'b.jpg'),
    () => test.library.failUploadJob(2),
    () => test.library.markAllWaitingForNetwork('2026-05-01'),
    () => test.library.clearNetworkWaits(),
    () => test.library.retryUploadJob(2),
    () => test.library.completeUploadJob(1, 5),
    () => test.library.removeUploadQueueItem({ id: 3 }),
    () => test.library.saveFileStat('/photos/d.jpg', { size: 77, modified: '2026-07-01T00:00:00.000Z' }),
    () => test.library.moveAssets([{ from: '/photos/d.jpg', to: '/photos/e.jpg' }]),
    () => test.library.saveAgencyInclusion({ Pond5: { ...all, photos: false } }),
    () => test.library.saveAgencyInclusion({ Pond5: all }),
  ];
  const counts = steps.map((step) => {
    step();
    expect(byStage(queued())).toEqual(byStage(expected()));
    return queued().length;
  });
  // A failed job still counts, so the list stays at 4 until job 1 is completed. Removing job 3
  // leaves 2; switching photos off hides both, and switching them on brings them back.
  expect(counts).toEqual([0, 4, 4, 4, 4, 4, 4, 3, 2, 2, 2, 0, 2]);
  // With no change in between, the very same array is returned, not merely an equal one.
  expect(queued()).toBe(queued());
});
