/*
 * Drives upload jobs through a real library on a new test database, from claim, pause and failure
 * to retry, planning, removal, export and listing. Each test begins with one registered photo
 * whose metadata is complete. Small helpers queue a job for it and read back the job, the status
 * and the note, because a job and the asset's status at the agency have to change together.
 * Several tests use fixed job ids, which works only because ids start at 1 in each new database.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import type { UploadFailureCode } from '../../../shared/records/upload.ts';
import { completeMetadata, openTestLibrary, sampleAsset, type TestLibrary } from '../library.fixture.ts';

/**
 * Replaced before each test. The helpers below read it when they are called, so they see the
 * current library.
 */
let test: TestLibrary;
const path = '/photos/harbour.jpg';
/**
 * Gives 0 when nothing was scheduled. No job has that id, so a claim that follows would return
 * false.
 */
const queue = (agency = 'Pond5') => {
  test.setStatus(path, agency, 'To upload');
  return test.library.scheduleUploadJobs(path, [agency])[0]?.id ?? 0;
};
const job = (id: number) => test.library.getUploadJob(id);
const claim = (id: number, fingerprint = 'f1', name = 'harbour.jpg') =>
  test.library.claimUploadJob(id, fingerprint, name);
const noteOf = (agency = 'Pond5') => test.library.readAsset(path)?.delivery?.agencyMetadata?.[agency]?.note;

beforeEach(() => {
  test = openTestLibrary();
  test.library.registerAssets([sampleAsset({ metadata: completeMetadata })]);
});

afterEach(() => test.close());

it('lets one claim succeed, and keeps what the first attempt has fixed', () => {
  const id = queue();
  // The first claim moves the job to uploading, so the second finds no waiting job under this id.
  expect([claim(id), claim(id)]).toEqual([true, false]);
  expect(test.statusOf(path, 'Pond5')).toBe('Uploading');
  // Fractions are cut off, not rounded: 1234.9 is stored as 1234.
  test.library.updateUploadProgress(id, 1234.9);
  const first = job(id);
  expect(test.library.deferUploadingJobsForPause()).toBe(1);
  expect(job(id)).toMatchObject({ stage: 'waiting', failureCode: 'paused', bytesSent: 1234 });
  expect([test.statusOf(path, 'Pond5'), noteOf()]).toEqual([
    'In queue',
    'Paused by user; safe resume will be attempted.',
  ]);
  // Progress counts only while the job is uploading. A report that arrives after the pause must
  // not overwrite the 1234 bytes.
  expect(test.library.updateUploadProgress(id, 5)).toBe(false);

  // The second claim brings another fingerprint and name, yet those of the first stay. Each claim
  // adds one to the count, and a pause takes none off, hence 2.
  claim(id, 'f2', 'other.jpg');
  expect(job(id)).toMatchObject({ retryCount: 2, fingerprint: 'f1', remoteFilename: 'harbour.jpg', error: null });
  expect(job(id)?.startedAt).toBe(first?.startedAt);
  test.library.completeUploadJob(id, 8_000_000);
  expect(job(id)).toMatchObject({ stage: 'completed', bytesSent: 8_000_000, failureCode: null });
  expect(test.library.readAsset(path)?.delivery?.agencyMetadata?.Pond5).toMatchObject({
    remoteFilename: 'harbour.jpg',
    lastUploadedAt: job(id)?.finishedAt,
  });
  // The job itself is left out by its id, so it is no duplicate of its own. With 0 nothing is left
  // out and the same job is found.
  expect(test.library.hasCompletedUploadFingerprint('Pond5', 'f1', id)).toBe(false);
  expect(test.library.hasCompletedUploadFingerprint('Pond5', 'f1', 0)).toBe(true);
});

it('counts failures before the claim, so that a missing file is not retried for ever', () => {
  const id = queue();
  // The job is still waiting and the code defaults to transfer, so this failure itself raises the
  // count to 1. The message of 1500 characters is cut to 1000.
  test.library.failUploadJob(id, 'x'.repeat(1500));
  expect(job(id)).toMatchObject({ stage: 'failed', failureCode: 'transfer', retryCount: 1, error: 'x'.repeat(1000) });
  expect([test.statusOf(path, 'Pond5'), noteOf()]).toEqual(['To upload', 'x'.repeat(1000)]);
  test.library.retryUploadJob(id);
  // Eligibility is not among the codes that are counted, so the count stays at 1. An empty message
  // is replaced by the standard one.
  test.library.failUploadJob(id, '', 'eligibility');
  expect(job(id)).toMatchObject({ retryCount: 1, error: 'Upload failed' });
  test.library.retryUploadJob(id);
  // The claim raises the count to 2, and the failure during the transfer adds nothing more.
  claim(id);
  test.library.failUploadJob(id, 'refused', 'transfer');
  expect(job(id)?.retryCount).toBe(2);
});

it('leaves a status alone that has gone on in the meantime', () => {
  const id = queue();
  claim(id);
  // The asset is set to Online while its job is still uploading. The late failure may then no
  // longer set it back to "To upload".
  test.setStatus(path, 'Pond5', 'Online');
  test.library.failUploadJob(id, 'too late');
  expect(test.statusOf(path, 'Pond5')).toBe('Online');
});

it('holds waiting jobs during an outage, then releases or fails them', () => {
  const [running, waiting] = [queue('Pond5'), queue('Shutterstock')];
  claim(running);
  const since = '2026-05-01T10:00:00.000Z';
  // One of the two jobs is uploading already, and the hold takes in waiting jobs only.
  expect(test.library.markAllWaitingForNetwork(since)).toBe(1);
  // The running job goes back to waiting by its own call and keeps the message it was given.
  test.library.deferUploadForNetwork(running, since, 'no route');
  expect([job(running), job(waiting)]).toMatchObject([
    { stage: 'waiting', failureCode: 'network', error: 'no route', networkOutageSince: since },
    { stage: 'waiting', failureCode: 'network', networkOutageSince: since },
  ]);
  expect(test.library.clearNetworkWaits()).toBe(2);
  expect(job(running)).toMatchObject({ stage: 'waiting', failureCode: null, networkOutageSince: null });

  // The release has cleared both jobs, so they have to be held again before they can fail for the
  // outage.
  test.library.markAllWaitingForNetwork(since);
  expect(test.library.failNetworkWaitingJobs()).toBe(2);
  expect(job(waiting)).toMatchObject({ stage: 'failed', failureCode: 'network-timeout' });
  expect(test.statusOf(path, 'Shutterstock')).toBe('To upload');
});

it('retries no job whose file is on its way again, or has arrived since', () => {
  const first = queue();
  test.library.failUploadJob(first, 'gone');
  // Queues the same photo for the same agency again, so the failed job has a successor.
  const second = queue();
  const isRefused = () => expect(() => test.library.retryUploadJob(first)).toThrow('no longer available to retry');
  isRefused();
  expect(test.library.getUploadJob(first)).toBeNull();
  claim(second);
  test.library.completeUploadJob(second, 1);
  // The refusal also holds once the second job is completed, and the attempt leaves the status at
  // Uploaded.
  isRefused();
  expect(test.statusOf(path, 'Pond5')).toBe('Uploaded');
});

it('retries a duplicate under its own name once the user has allowed it', () => {
  const id = queue();
  claim(id, 'f1', 'old.jpg');
  const failAgain = () => test.library.failUploadJob(id, 'there already', 'duplicate');
  failAgain();
  // Without permission a retry keeps the remote name from the first claim, so it would meet the
  // same duplicate again.
  test.library.retryUploadJob(id);
  expect(job(id)).toMatchObject({ allowDuplicateUpload: 0, remoteFilename: 'old.jpg' });
  failAgain();
  test.library.authorizeDuplicateUpload(path, 'Pond5');
  test.library.retryUploadJob(id);
  expect(job(id)).toMatchObject({ allowDuplicateUpload: 1, remoteFilename: null, stage: 'waiting' });
  // The permission has moved from the asset's row to the job. It serves this one retry and does
  // not cover later uploads.
  expect(test.db.prepare('SELECT max(allow_duplicate_upload) FROM asset_agency_metadata').pluck().get()).toBe(0);
});

it('moves planned jobs when they are due, or all the chosen ones at once', () => {
  const time = new Date(Date.now() + 3_600_000).toISOString();
  for (const agency of ['Pond5', 'Shutterstock', 'Adobe Stock']) test.setStatus(path, agency, 'To upload');
  // The three jobs get the ids 1 to 3 in the order of the agencies, and the rest of the test
  // addresses them so.
  test.library.scheduleUploadJobs(path, ['Pond5', 'Shutterstock', 'Adobe Stock'], time);
  const { library } = test;

  // There is no job 99, so the whole call is refused and job 1 stays planned, too.
  expect(() => library.movePlannedUploadJobsToWaiting([1, 99])).toThrow('no longer available');
  expect(() => library.movePlannedUploadJobsToWaiting([Number.NaN])).toThrow('Select one or more planned uploads.');
  expect(job(1)?.stage).toBe('planned');
  expect(library.movePlannedUploadJobsToWaiting([1])).toEqual([{ id: 1, sourcePath: path, agency: 'Pond5' }]);
  expect(job(1)).toMatchObject({ stage: 'waiting', scheduledAt: null });

  const later = new Date(Date.now() + 7_200_000).toISOString();
  // Job 1 is waiting by now. The call fails as a whole, and job 2 keeps its old time although it
  // stands first in the list.
  expect(() => library.reschedulePlannedUploadJobs([2, 1], later)).toThrow('no longer planned');
  expect(job(2)?.scheduledAt).toBe(time);
  expect(library.reschedulePlannedUploadJobs([2], later)).toBe(1);
  // Without an argument nothing is due yet, as both times lie in the future. At the given time job
  // 3 is due to the instant, while job 2 was moved an hour further.
  expect([library.promoteDueUploadJobs(), library.promoteDueUploadJobs(time)]).toEqual([0, 1]);
  expect([job(2), job(3)]).toMatchObject([{ stage: 'planned' }, { stage: 'waiting', scheduledAt: time }]);
  // Null stands for all planned jobs, of which only job 2 is left. With none left the result is
  // empty and nothing is thrown.
  expect(library.movePlannedUploadJobsToWaiting(null).map(({ id }) => id)).toEqual([2]);
  expect(library.movePlannedUploadJobsToWaiting(null)).toEqual([]);
});

it('takes entries out of the queue, with a job or without', () => {
  const { library } = test;
  const id = queue();
  // Path and agency address an entry that has no job. As a job exists here, it must be named by
  // its id.
  expect(() => library.removeUploadQueueItem({ sourcePath: path, agency: 'Pond5' })).toThrow('already managed');
  expect(library.removeUploadQueueItem({ id })).toEqual({ sourcePath: path, agency: 'Pond5' });
  expect([job(id), test.statusOf(path, 'Pond5')]).toEqual([null, 'To upload']);

  // Sets the status alone, which gives an entry that is marked as queued but has no job behind it.
  test.setStatus(path, 'Pond5', 'Queued');
  expect(library.getUploadQueueItems({ queuedWithoutJob: true })).toMatchObject([
    { agency: 'Pond5', status: 'Queued' },
  ]);
  library.removeUploadQueueItem({ sourcePath: path, agency: 'Pond5' });
  expect(library.getUploadQueueItems({ queuedWithoutJob: true })).toEqual([]);
  expect(() => library.removeUploadQueueItem({ sourcePath: path, agency: 'Pond5' })).toThrow('no longer in the queue');

  const running = queue();
  claim(running);
  expect(() => library.removeUploadQueueItem({ id: running })).toThrow('no longer waiting, planned, or failed');
});

it('covers each sent file by one metadata table, once nothing is left to do', () => {
  const { library } = test;
  const film = '/films/sea.mp4';
  library.registerAssets([sampleAsset({ path: film, isVideo: true, type: 'MP4' })]);
  // Puts a job straight into any stage, without the transitions. The highest id belongs to the row
  // just inserted.
  const add = (stage: string, code: UploadFailureCode | null = null, retries = 0) => {
    test.addJob(film, 'VideoHive', stage);
    const id = test.db.prepare('SELECT max(id) FROM upload_jobs').pluck().get() as number;
    test.db.prepare('UPDATE upload_jobs SET failure_code = ?, retry_count = ? WHERE id = ?').run(code, retries, id);
    return id;
  };
  const done = add('completed');
  const open = add('waiting');
  expect(library.getVideoHiveCsvUploadBatch()).toMatchObject({ enabled: true, hasUnfinishedJobs: true, jobs: [] });
  // A file whose disk is away may stay away.
  library.holdForFolder([open], 'Its folder is away.');
  expect(library.getVideoHiveCsvUploadBatch().hasUnfinishedJobs).toBe(false);
  test.db.prepare('DELETE FROM upload_jobs WHERE id = ?').run(open);
  // Of the three failed jobs only this one may be retried: the next has reached the limit of 3,
  // and the last failed for its credentials.
  const failed = add('failed', 'transfer', 2);
  add('failed', 'transfer', 3);
  add('failed', 'credentials');
  expect(library.getVideoHiveCsvUploadBatch()).toMatchObject({
    hasUnfinishedJobs: false,
    retryableFailedJobs: [{ id: failed }],
    jobs: [{ id: done, sourcePath: film }],
  });
  expect(library.markDreamstimeCsvExported([done])).toBe(0);
  // Only one of the seven entries counts: the string names the same job again, four are no job
  // ids, and the last job is failed, not completed.
  expect(library.markVideoHiveCsvExported([done, String(done), 0, -1, 2.5, 'x', failed])).toBe(1);
  expect(library.getVideoHiveCsvUploadBatch().jobs).toEqual([]);
});

it('lists the jobs that are asked for, and none of an agency that is switched off', () => {
  const { library } = test;
  const [sent, waiting] = [queue('Pond5'), queue('Shutterstock')];
  claim(sent);
  library.completeUploadJob(sent, 1);
  const ids = (filter: Parameters<typeof library.getUploadJobs>[0]) =>
    library.getUploadJobs(filter).map(({ id }) => id);
  const day = { from: '2020-01-01', before: '2020-01-02' };
  // The waiting job comes first although its id is higher: the default order goes by stage before
  // id.
  expect(ids({})).toEqual([waiting, sent]);
  expect(ids({ stages: ['completed'], finishedOutside: day, newestFirst: true, limit: 5 })).toEqual([sent]);
  // An empty list of stages matches no job. It is not the same as leaving the filter out.
  expect([ids({ finishedWithin: day }), ids({ sourcePath: '/other.jpg' }), ids({ stages: [] })]).toEqual([[], [], []]);
  expect(library.countUploadJobs({ stages: ['waiting', 'completed'] })).toBe(2);

  expect(library.getQueuedUploads()).toMatchObject([{ id: waiting, agency: 'Shutterstock' }]);
  // With nothing included the lists are empty, but the job is kept and can still be read by its
  // id.
  library.saveAgencyInclusion({});
  expect([ids({}), library.getQueuedUploads()]).toEqual([[], []]);
  expect(job(waiting)?.stage).toBe('waiting');
});
