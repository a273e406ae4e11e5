import { afterEach, beforeEach, expect, it } from 'vitest';
import { openTestLibrary, sampleAsset, type TestLibrary } from '../library.fixture.ts';

let test: TestLibrary;
const path = '/photos/harbour.jpg';

beforeEach(() => {
  test = openTestLibrary();
  test.library.registerAssets([sampleAsset()]);
});

afterEach(() => test.close());

it('puts uploads that were cut off back into the queue', () => {
  test.addJob(path, 'VideoHive', 'uploading');
  test.addJob(path, 'Pond5', 'completed');
  test.setStatus(path, 'VideoHive', 'Uploading');
  test.setStatus(path, 'Pond5', 'Uploaded');
  // Opening makes the status of an agency like VideoHive "To upload".
  test.reopen();

  expect(test.library.resetInterruptedUploadJobs()).toBe(1);

  expect([test.statusOf(path, 'VideoHive'), test.statusOf(path, 'Pond5')]).toEqual(['In queue', 'Uploaded']);
  expect(test.library.readAsset(path)?.delivery?.agencyMetadata?.VideoHive?.note).toBe(
    'Transfer interrupted; safe resume will be attempted.',
  );
  expect(test.db.prepare('SELECT stage, failure_code FROM upload_jobs ORDER BY id').raw().all()).toEqual([
    ['waiting', 'interrupted'],
    ['completed', null],
  ]);
  expect(test.library.getRetainedUploadSourcePaths()).toEqual([path]);
});

it.each([
  ['To upload', 'Pond5', true],
  ['Ready to upload', 'Pond5', true],
  ['Uploaded', 'Pond5', false],
  ['To upload', 'Nowhere', false],
])('allows a repeated upload from "%s" at %s: %s', (status, agency, allowed) => {
  test.setStatus(path, 'Pond5', status);
  expect(test.library.authorizeDuplicateUpload(path, agency)).toBe(allowed);
  expect(test.library.authorizeDuplicateUpload('/unknown.jpg', agency)).toBe(false);
});
