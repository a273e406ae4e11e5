import { afterEach, beforeEach, expect, it } from 'vitest';
import { openTestLibrary, sampleAsset, type TestLibrary } from '../library.fixture.ts';
import type { AgencyFile } from '../operations.ts';

const AGENCY = 'Dreamstime';
let test: TestLibrary;

beforeEach(() => {
  test = openTestLibrary();
  test.library.registerAssets(['/mon/sea.jpg', '/tue/sea.jpg'].map((path) => sampleAsset({ path })));
  for (const path of ['/mon/sea.jpg', '/tue/sea.jpg', '/mon/sea.jpg']) test.addJob(path, AGENCY, 'waiting');
});
afterEach(() => test.close());

const place = { agency: AGENCY, folder: '', name: 'sea.jpg' };
const note = (jobId: number, fields: Partial<AgencyFile> = {}) =>
  test.library.noteAgencyFiles([
    { ...place, jobId, part: 'file', isDirect: 1, size: 5, fingerprint: 'f', state: 'sending', ...fields },
  ]);
const endJob = (id: number, code: string, attempts = 3) =>
  test.db
    .prepare(`UPDATE upload_jobs SET stage = 'failed', failure_code = ?, retry_count = ? WHERE id = ?`)
    .run(code, attempts, id);
const unsettled = () => test.library.getUnsettledFiles(true).map(({ jobId, isLeft }) => [jobId, isLeft]);

it('a name belongs to the last file that was sent under it', () => {
  expect(test.library.getNameHolder({ ...place, jobId: 1 })).toBeNull();
  note(1, { state: 'there', name: 'SEA.jpg' });
  expect(test.library.getNameHolder({ ...place, jobId: 2 })).toMatchObject({ isHalf: 0, isOfSameAsset: 0 });
  expect(test.library.getNameHolder({ ...place, jobId: 3 })).toMatchObject({ isHalf: 0, isOfSameAsset: 1 });
  note(2);
  expect(test.library.getNameHolder({ ...place, jobId: 3 })).toMatchObject({ isHalf: 1, isOfSameAsset: 0 });
  // It writes over the half of the other, whose next attempt must not take this one for its own.
  note(3);
  expect(test.library.getAgencyFile(2, 'file')).toBeNull();
  expect(test.library.getAgencyFile(1, 'file')?.state).toBe('there');
});

it('what nobody goes on with is left, but for what the user may still want', () => {
  note(2);
  expect(unsettled()).toEqual([]);
  endJob(2, 'transfer', 1);
  expect(unsettled()).toEqual([]);
  endJob(2, 'transfer');
  expect(unsettled()).toEqual([[2, 1]]);
  // Under a temporary name it disturbs nobody, and can be completed.
  note(2, { isDirect: 0 });
  expect(unsettled()).toEqual([]);
  endJob(2, 'source-changed');
  expect(unsettled()).toEqual([[2, 1]]);
  test.library.changeAgencyFiles([2], 'file', null);
  // It may have arrived when nobody heard the answer.
  note(3, { state: 'naming' });
  expect(unsettled()).toEqual([[3, 0]]);
  test.library.removeUploadQueueItem({ id: 3 });
  expect(unsettled()).toEqual([[3, 1]]);
});
