/*
 * Tests the plain functions behind the import without a window or a database: what `missingWords`
 * fills in, which statuses `reportedStatuses` takes over, and how `summaryText` words the result.
 * The first two get their input from `row`, which completes a row so that a case names only the
 * columns it is about.
 */
import { expect, test } from 'vitest';
import type { AssetMetadata, DeliveryState } from '../../../shared/records/asset.ts';
import type { InsightsRow, InsightsStatus } from '../../../shared/records/insights.ts';
import { summaryText } from './insights-import.ts';
import { missingWords } from './missing-words.ts';
import { reportedStatuses } from './reported-statuses.ts';

/**
 * The given columns are spread last and so replace the defaults. Without any, the row belongs to
 * the agency that the statuses below call "Adobe Stock" and reports no status.
 */
const row = (columns: Partial<InsightsRow>): InsightsRow => ({
  agency_id: 'adobe',
  original_filename: 'a.jpg',
  asset_type: 'photo',
  title: '',
  description: '',
  keywords: '',
  insightsStatus: null,
  insightsOnlineAt: '',
  insightsUploadAt: '',
  ...columns,
});

// The columns are the case's name, the asset's metadata, the rows and the expected change, where
// null means nothing to fill in. A blank description or an empty price counts as missing, while a
// price of 0 in a row is a real one. In the second case the fuller row supplies the title "Two"
// although an earlier row has one, and its keywords arrive as a JSON list inside a string. A price
// typed by hand does not take on a row's currency.
test.each<[string, AssetMetadata, Partial<InsightsRow>[], AssetMetadata | null]>([
  ['nothing new', { title: 'Own', editorial: false }, [{ title: 'Theirs', is_editorial: 1 }], null],
  [
    'words of the most complete row',
    { description: ' ' },
    [
      { title: 'One', keywords: 'a' },
      { title: ' Two ', keywords: '["b", " c "]', description: 'Short', category1: 'Nature', price_amount: null },
    ],
    { title: 'Two', description: 'Short', keywords: ['b', 'c'], category: 'Nature' },
  ],
  [
    'flags of any row',
    {},
    [{ is_editorial: 0 }, { is_editorial: '1', is_gen_tech: '0' }],
    { editorial: true, aiGenerated: false },
  ],
  ['one release', {}, [{ has_model_release: 1, has_property_release: 0 }], { releases: 'Model release attached' }],
  ['no release', {}, [{ has_property_release: 0 }], { releases: 'No releases required' }],
  [
    'a price with its currency',
    {},
    [{ price_amount: '12.5', price_currency: 'EUR' }],
    { price: 12.5, priceCurrency: 'EUR' },
  ],
  ['a currency for a price typed by hand', { price: 50 }, [{ price_amount: 9, price_currency: 'EUR' }], null],
  ['a free file', { price: '' }, [{ price_amount: 0 }], { price: 0 }],
])('the rows fill in %s', (_, metadata, rows, expected) =>
  expect(missingWords(metadata, rows.map(row))).toEqual(expected),
);

// The reported status, what the asset has now, and the expected change. A rejection replaces even
// "Online", whereas "Gone" turns "Uploaded" back into "To upload" and clears the online date with
// null. The upload date is passed on in all three.
test.each<[InsightsStatus, NonNullable<DeliveryState['agencies']>, object]>([
  ['Online', {}, { status: 'Online', onlineAt: '2026-05-02', insightsUploadAt: '2026-05-01' }],
  [
    'Rejected',
    { 'Adobe Stock': 'Online' },
    { status: 'Rejected', onlineAt: '2026-05-02', insightsUploadAt: '2026-05-01' },
  ],
  ['Gone', { 'Adobe Stock': 'Uploaded' }, { status: 'To upload', onlineAt: null, insightsUploadAt: '2026-05-01' }],
])('"%s" over %j', (insightsStatus, agencies, change) => {
  const reported = row({ insightsStatus, insightsOnlineAt: '2026-05-02', insightsUploadAt: '2026-05-01' });
  expect(reportedStatuses({ agencies }, [reported])).toEqual({ 'Adobe Stock': change });
});

test('what is online, waits in the queue, or is known already stays as it is', () => {
  const agencies = { 'Adobe Stock': 'Online', Pond5: 'In queue', Dreamstime: 'In review' } as const;
  const agencyMetadata = { Dreamstime: { insightsUploadAt: '2026-01-01' } };
  // Each row is left out for a reason of its own: "Gone" does not undo "Online", a queued file
  // stays queued, a status that is already known with an upload date keeps its older date, an
  // unknown agency is passed over, and the last row reports no status.
  const rows = [
    row({ insightsStatus: 'Gone' }),
    row({ agency_id: 'pond5', insightsStatus: 'Online' }),
    row({ agency_id: 'dreamstime', insightsStatus: 'In review', insightsUploadAt: '2026-05-01' }),
    row({ agency_id: 'elsewhere', insightsStatus: 'Online' }),
    row({ agency_id: 'getty' }),
  ];
  expect(reportedStatuses({ agencies, agencyMetadata }, rows)).toEqual({});
});

test('the summary names what there is to tell', () => {
  const counts = { matched: 1, updated: 1, unmatched: 0, ambiguous: 0, statusCount: 1, saveFailures: 0 };
  expect(summaryText(counts, 1, { metadata: true, status: true })).toBe(
    'Ferlane Insights matched 1 of 1 files · filled missing metadata and saved 1 asset record · updated 1 agency status.',
  );
  // With `metadata` false the piece about saved records is missing, although `updated` is still 1.
  // The zero statuses are named all the same, in the plural.
  const more = { ...counts, matched: 2, unmatched: 3, ambiguous: 1, statusCount: 0, saveFailures: 2 };
  expect(summaryText(more, 5, { metadata: false, status: true })).toBe(
    'Ferlane Insights matched 2 of 5 files · updated 0 agency statuses · 3 unmatched · 1 with ambiguous agency matches · 2 failed to save.',
  );
});
