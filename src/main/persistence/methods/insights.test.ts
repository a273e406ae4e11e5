/*
 * Checks how statuses reported by insights change the stored delivery status of one asset at one
 * agency. Each test starts with a fresh library that holds the asset with complete metadata. The
 * cases follow the returned answer and the stored status separately, then the stored times, and
 * last the list of assets to reconcile.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import { completeMetadata, openTestLibrary, sampleAsset, type TestLibrary } from '../library.fixture.ts';

let test: TestLibrary;
const path = '/photos/harbour.jpg';
const agency = 'Shutterstock';

beforeEach(() => {
  test = openTestLibrary();
  test.library.saveAssetState(sampleAsset({ metadata: completeMetadata }));
});

afterEach(() => test.close());

// Without stored, no status is set beforehand; without now, none may exist afterwards. An answer
// of null means that the status did not change. 'Gone' resets 'Uploaded' but leaves 'Online'
// alone, and 'Lost' changes nothing.
it.each<{ stored?: string; reported: string; answer: string | null; now?: string; disabled?: true }>([
  { reported: 'Uploaded', answer: 'Uploaded', now: 'Uploaded' },
  { reported: 'Gone', answer: null },
  { stored: 'Uploading', reported: 'In review', answer: 'In review', now: 'In review' },
  { stored: 'Online', reported: 'Rejected', answer: 'Rejected', now: 'Rejected' },
  { stored: 'Online', reported: 'Online', answer: null, now: 'Online' },
  { stored: 'Online', reported: 'Gone', answer: null, now: 'Online' },
  { stored: 'Uploaded', reported: 'Gone', answer: 'To upload', now: 'To upload' },
  { stored: 'Uploaded', reported: 'Gone', answer: 'Not eligible', now: 'Not eligible', disabled: true },
  { stored: 'Uploaded', reported: 'Lost', answer: null, now: 'Uploaded' },
])('"$reported" over $stored gives $now', ({ stored, reported, answer, now, disabled }) => {
  if (stored) test.setStatus(path, agency, stored);
  // An empty inclusion leaves the agency out, so the reset ends at 'Not eligible' and not at 'To
  // upload'.
  if (disabled) test.library.saveAgencyInclusion({});
  expect(test.library.syncAgencyStatusFromInsights(path, agency, reported)).toBe(answer);
  expect(test.statusOf(path, agency)).toBe(now);
});

it('leaves a file alone that is in the queue', () => {
  test.setStatus(path, agency, 'In queue');
  // The waiting job goes with the status; the report must then change nothing, even though it says
  // 'Online'.
  test.addJob(path, agency, 'waiting');
  expect(test.library.syncAgencyStatusFromInsights(path, agency, 'Online')).toBeNull();
  expect(test.statusOf(path, agency)).toBe('In queue');
});

it('stores the times that it is told, and keeps them otherwise', () => {
  const times = () => {
    const details = test.library.readAsset(path)?.delivery?.agencyMetadata?.[agency];
    return [details?.onlineAt, details?.insightsUploadAt];
  };
  test.library.syncAgencyStatusFromInsights(path, agency, 'Online', '2026-05-02', '2026-05-01');
  expect(times()).toEqual(['2026-05-02', '2026-05-01']);
  // The answer is null because the status stays 'Online', yet the new upload time is stored. The
  // null for the online time keeps the earlier one.
  expect(test.library.syncAgencyStatusFromInsights(path, agency, 'Online', null, '2026-05-03')).toBeNull();
  expect(times()).toEqual(['2026-05-02', '2026-05-03']);
  test.library.syncAgencyStatusFromInsights(path, agency, 'Rejected');
  expect(test.library.syncAgencyStatusFromInsights(path, agency, 'Gone')).toBe('To upload');
  // After the rejection and the reset the online time is cleared, while the upload time survives.
  expect(times()).toEqual([null, '2026-05-03']);
});

it('lists what is on its way, or every asset', () => {
  test.library.registerAssets([sampleAsset({ path: '/photos/Boat.jpg' })]);
  test.setStatus(path, agency, 'In queue');
  test.setStatus(path, 'Pond5', 'Online');
  // Statuses are sorted because the order of the agencies is not under test.
  const listed = (allStatuses: boolean) =>
    test.library
      .getAssetsForInsightsReconciliation({ allStatuses })
      .map(({ name, agencies }) => [name, agencies.map(({ status }) => status).sort()]);
  // The short list omits both the 'Online' entry and the asset without any agency.
  expect(listed(false)).toEqual([['harbour.jpg', ['In queue']]]);
  expect(listed(true)).toEqual([
    ['Boat.jpg', []],
    ['harbour.jpg', ['In queue', 'Online']],
  ]);
  expect(test.library.promotePendingAgencyStatus(path, agency, '2026-05-02')).toBe(true);
  // The first call has already moved the status on, so nothing pending is left to promote.
  expect(test.library.promotePendingAgencyStatus(path, agency)).toBe(false);
});
