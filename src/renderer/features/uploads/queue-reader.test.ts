/*
 * Plays the queue reader against real queue handlers on an in-memory database. After each change,
 * one reading must yield the same list, in the same order, as a full listing by the handlers, and
 * the number of jobs handed over must match what the change touched. The steps share one database
 * and one reader, so each builds on those before it.
 */
import { expect, it } from 'vitest';
import { createTestQueue, makeReady } from '../../../main/features/uploads/queue/queue.fixture.ts';
import type { Caller } from '../../../main/ipc/caller.ts';
import { AssetDatabase } from '../../../main/persistence/asset-database.ts';
import { completeMetadata, sampleAsset } from '../../../main/persistence/library.fixture.ts';
import { createQueueReader } from './queue-reader.ts';

const caller = {} as Caller;

it('knows the whole queue after each change, and reads no more than the change', async () => {
  const library = new AssetDatabase(':memory:');
  const { handlers } = createTestQueue(() => library);
  const paths = Array.from({ length: 20 }, (_, n) => `/photos/photo_${n}.jpg`);
  library.registerAssets(paths.map((path) => sampleAsset({ path, metadata: completeMetadata })));
  for (const agency of ['One', 'Other']) {
    library.addCustomAgency(agency);
    for (const path of paths) {
      makeReady(library, path, agency);
      library.scheduleUploadJobs(path, [agency]);
    }
  }
  // Counts the jobs in the latest answer. Ids reported as gone are not part of it, so a change
  // that merely removes a job counts 0.
  let read = 0;
  const readQueue = createQueueReader({
    getUploadQueueChanges: async (since) => {
      const changes = await handlers.getUploadQueueChanges(caller, since);
      read = changes.jobs.length;
      return changes;
    },
    getUploadQueueItems: async () => [],
    countUploadJobs: async () => 0,
  });
  const readAfter = async (change: () => unknown) => {
    change();
    const { jobs } = await readQueue();
    expect(jobs).toEqual(
      await handlers.getUploadJobs(caller, { stages: ['uploading', 'waiting', 'planned', 'failed'] }),
    );
    return read;
  };
  const tomorrow = new Date(Date.now() + 86_400_000).toISOString();
  const [{ id = 0 } = {}, { id: second = 0 } = {}, third] = library.getUploadJobs();

  // The first reading fetches everything: 20 photos at 2 agencies make 40 jobs. The second finds
  // nothing new.
  expect(await readAfter(() => {})).toBe(40);
  expect(await readAfter(() => {})).toBe(0);
  expect(await readAfter(() => library.claimUploadJob(id, 'f', 'photo.jpg'))).toBe(1);
  expect(await readAfter(() => library.updateUploadProgress(id, 1000))).toBe(1);
  // A completed job falls outside the four listed stages, so it has to leave the list without any
  // job being sent.
  expect(await readAfter(() => library.completeUploadJob(id, 2000))).toBe(0);
  expect(await readAfter(() => library.failUploadJob(second, 'Refused', 'transfer'))).toBe(1);
  expect(await readAfter(() => library.retryUploadJob(second))).toBe(1);
  expect(await readAfter(() => third && library.removeUploadQueueItem(third))).toBe(0);
  makeReady(library, third?.sourcePath ?? '', 'One');
  expect(await readAfter(() => library.scheduleUploadJobs(third?.sourcePath ?? '', ['One'], tomorrow))).toBe(1);
  expect(await readAfter(() => library.disableAllAgencies())).toBe(0);
  library.close();
});
