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

it('a JPEG that two vectors share belongs to the one that has found it last', () => {
  const [picture, name] = ['picture', 'sea-2.jpg'] as const;
  note(1, { part: picture, name, isDirect: 0, state: 'alone' });
  expect(test.library.getNameHolder({ ...place, name, jobId: 2 })).toMatchObject({ isAlone: 1 });
  note(2, { part: picture, name, isDirect: 0, state: 'there' });
  endJob(1, 'duplicate');
  expect(unsettled()).toEqual([]);
});

it('what was about to be cleared away is not looked for any more once another file has its name', () => {
  note(1, { state: 'removing' });
  endJob(1, 'source-changed');
  expect(unsettled()).toEqual([[1, 1]]);
  note(2);
  expect(unsettled()).toEqual([]);
});

it('an upload that may have arrived outlasts a new one of the same photo', () => {
  test.setStatus('/mon/sea.jpg', AGENCY, 'To upload');
  for (const id of [1, 3]) endJob(id, 'transfer');
  note(3, { state: 'naming' });
  test.library.scheduleUploadJobs('/mon/sea.jpg', [AGENCY]);
  expect([1, 3].map((id) => test.library.getUploadJob(id)?.stage)).toEqual([undefined, 'failed']);
});

it('another photo that has come to the path of a sent one may not replace that at the agency', () => {
  const [path, here] = ['/mon/sea.jpg', { ...place, jobId: 3 }];
  note(1, { state: 'there' });
  test.library.saveFingerprint(path, 'the first one', 1, true);
  expect(test.library.getNameHolder(here)).toMatchObject({ isOfSameAsset: 1 });
  test.library.registerAssets([{ ...sampleAsset({ path }), replaced: true }]);
  expect(test.library.getNameHolder(here)).toMatchObject({ isOfSameAsset: 0 });
});
