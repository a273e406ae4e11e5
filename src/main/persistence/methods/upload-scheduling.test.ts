import { afterEach, beforeEach, expect, it } from 'vitest';
import { completeMetadata, openTestLibrary, sampleAsset, type TestLibrary } from '../library.fixture.ts';

let test: TestLibrary;
const path = '/photos/harbour.jpg';
const inAnHour = () => new Date(Date.now() + 3_600_000).toISOString();

beforeEach(() => {
  test = openTestLibrary();
  test.library.registerAssets([sampleAsset({ metadata: completeMetadata })]);
  for (const agency of ['Shutterstock', 'Adobe Stock', 'Pond5', 'VideoHive', 'Getty Images / iStock']) {
    test.setStatus(path, agency, 'To upload');
  }
});

afterEach(() => test.close());

it('makes one job for each agency and marks the file as queued there', () => {
  const time = inAnHour();
  expect(test.library.scheduleUploadJobs(path, ['Pond5', 'Shutterstock', 'Pond5'], time, 'b1')).toEqual([
    { id: 1, agency: 'Pond5', stage: 'planned' },
    { id: 2, agency: 'Shutterstock', stage: 'planned' },
  ]);
  expect([test.statusOf(path, 'Pond5'), test.statusOf(path, 'Shutterstock')]).toEqual(['In queue', 'In queue']);
  expect(test.library.getUploadJobs()).toMatchObject([
    { id: 1, agency: 'Pond5', batchId: 'b1', scheduledAt: time, sourcePath: path, filename: 'harbour.jpg' },
    { id: 2, agency: 'Shutterstock', mediaKind: 'photo', fileSizeBytes: 8_000_000, bytesSent: 0, error: null },
  ]);
  expect(() => test.library.scheduleUploadJobs(path, ['Pond5'])).toThrow('Already in the upload queue: Pond5.');
});

it('gives no agency a job when one of them cannot have the file', () => {
  test.setStatus(path, 'Adobe Stock', 'Uploaded');
  expect(() => test.library.scheduleUploadJobs(path, ['Shutterstock', 'Adobe Stock'])).toThrow(
    'Adobe Stock is not ready to upload.',
  );
  expect(test.statusOf(path, 'Shutterstock')).toBe('To upload');
  expect(test.library.getUploadJobs()).toEqual([]);
});

it.each<[string, unknown[], string]>([
  ['no path', ['', ['Pond5']], 'Select an asset to upload.'],
  ['no agency', [path, []], 'Select at least one agency.'],
  ['an unknown file', ['/other.jpg', ['Pond5']], 'The selected asset is not in the library database.'],
  ['an unknown agency', [path, ['Nowhere']], 'Unknown agency: Nowhere'],
  ['a past time', [path, ['Pond5'], '2020-01-01T00:00:00.000Z'], 'Choose a future date and time.'],
  ['no time at all', [path, ['Pond5'], 'soon'], 'Choose a future date and time.'],
  ['a long batch name', [path, ['Pond5'], null, 'b'.repeat(101)], 'Invalid upload batch.'],
  ['a file the agency does not take', [path, ['VideoHive']], 'VideoHive accepts video assets only.'],
])('refuses %s', (_, request, message) => {
  const schedule = test.library.scheduleUploadJobs as (...request: unknown[]) => unknown;
  expect(() => schedule(...request)).toThrow(message);
});

it('refuses what Getty would refuse, and names that break the rules', () => {
  const queue = () => test.library.scheduleUploadJobs(path, ['Getty Images / iStock']);
  const save = (fields: object) =>
    test.library.saveAssetState(sampleAsset({ metadata: { ...completeMetadata, ...fields } }));
  save({ location: 'Atlantis' });
  expect(queue).toThrow('requires a country in the Location field');
  save({ gettyKeywords: [] });
  expect(queue).toThrow('Approve at least one Getty keyword.');

  const named = '/photos/old harbour.jpg';
  test.library.registerAssets([sampleAsset({ path: named, metadata: completeMetadata })]);
  test.setStatus(named, 'Pond5', 'To upload');
  expect(() => test.library.scheduleUploadJobs(named, ['Pond5'])).toThrow('Filename does not meet Pond5 requirements:');
  expect(test.statusOf(named, 'Pond5')).toBe('Metadata');
});

it('keeps exclusive agencies apart from the others', () => {
  const all = { enabled: true, photos: true, videos: true, exclusive: false };
  const inclusion = Object.fromEntries(test.library.agencyNames.map((name) => [name, all]));
  test.library.saveAgencyInclusion({ ...inclusion, Pond5: { ...all, exclusive: true } });
  const queue = (...agencies: string[]) => test.library.scheduleUploadJobs(path, agencies);

  expect(() => queue('Shutterstock', 'Pond5')).toThrow('Pond5 is exclusive and cannot be combined with Shutterstock');
  test.setStatus(path, 'Shutterstock', 'Online');
  expect(() => queue('Pond5')).toThrow('Pond5 is exclusive, and this asset is already on Shutterstock.');
  test.setStatus(path, 'Shutterstock', 'To upload');
  queue('Pond5');
  expect(() => queue('Shutterstock')).toThrow('Pond5 is exclusive, and this asset is on it');
  // What only waits elsewhere stops no upload that is already queued; what is delivered there does.
  test.setStatus(path, 'Shutterstock', 'In queue');
  expect(test.library.getUploadPreflightInfo(path, 'Pond5')).toMatchObject({
    exclusiveConflict: '',
    deliveryStatus: 'In queue',
  });
  test.setStatus(path, 'Shutterstock', 'Uploaded');
  expect(test.library.getUploadPreflightInfo(path, 'Pond5')?.exclusiveConflict).toContain('already on Shutterstock');

  test.library.saveAgencyInclusion({ ...inclusion, 'Adobe Stock': { ...all, photos: false } });
  expect(() => queue('Adobe Stock')).toThrow('Adobe Stock is excluded for this asset type.');
});

it('uses a granted repeat for one job only', () => {
  expect(test.library.authorizeDuplicateUpload(path, 'Pond5')).toBe(true);
  test.library.scheduleUploadJobs(path, ['Pond5']);
  expect(test.library.getUploadJobs()[0]?.allowDuplicateUpload).toBe(1);
  test.library.removeUploadQueueItem({ id: 1 });
  test.library.scheduleUploadJobs(path, ['Pond5']);
  expect(test.library.getUploadJobs()[0]?.allowDuplicateUpload).toBe(0);
});

it('sends a video as it was promised when it was queued, whatever the setting says later', () => {
  const film = '/films/harbour.mp4';
  test.library.registerAssets([sampleAsset({ path: film, isVideo: true, metadata: completeMetadata })]);
  const queue = (source: string, agency: string, removesSound: boolean) => {
    test.library.savePreference('metadata.removeVideoAudioBeforeUpload', removesSound);
    test.setStatus(source, agency, 'To upload');
    test.library.scheduleUploadJobs(source, [agency]);
  };
  queue(film, 'Pond5', true);
  queue(path, 'Pond5', true);
  queue(film, 'Shutterstock', false);
  expect(test.library.getQueuedUploads().map(({ withoutSound }) => withoutSound)).toEqual([1, 0, 0]);
  expect(test.library.getUploadJob(1)?.withoutSound).toBe(1);
});
