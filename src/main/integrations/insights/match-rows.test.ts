/*
 * Checks the way from raw database columns to the rows shown for a file. Rows are built with
 * `publishedRow`, as in real use, then scored, reduced to one per agency and merged with
 * submissions. The last table looks at `publishedRow` alone, with its categories, places and
 * dates.
 */
import { expect, test } from 'vitest';
import type { InsightsLocalAsset, InsightsRow } from '../../../shared/records/insights.ts';
import { matchInsightsAssets, mergeInsightsMatches, scoreNamesake } from './match-rows.ts';
import { mapSubmissionStatus, publishedRow } from './published-row.ts';

const photo: InsightsLocalAsset = {
  path: '/p/Küste.JPG',
  name: 'Küste.JPG',
  isVideo: false,
  width: 1920,
  height: 1080,
};
const video: InsightsLocalAsset = {
  path: '/p/a.mp4',
  name: 'a.mp4',
  isVideo: true,
  duration: 10,
  fps: 25,
  fileSize: 7,
};
/**
 * Everything a case does not name is filled in here, so by default a row fits the photo by name
 * and type and scores 0.
 */
const row = (columns: Record<string, unknown> = {}): InsightsRow =>
  publishedRow({ agency_id: 'adobe', original_filename: 'küste.jpg', asset_type: 'Photo', ...columns });
const film = (columns: Record<string, unknown>) =>
  row({ original_filename: 'A.MP4', asset_type: 'Motion clip', ...columns });

// The expected value is the score, or null for no match. The allowed difference in duration is
// 0.25 s or 0.5 %, whichever is more: at 10 s a row of 10.25 s passes and 10.26 s does not, while
// at 100 s even 100.5 s does. The 6 is made up of 4 for the duration and 1 each for frame rate and
// file size.
test.each<[string, InsightsLocalAsset, InsightsRow, number | null]>([
  ['the same name, written in another way', photo, row({ original_filename: ' x/KU\u0308STE.jpg' }), 0],
  ['another extension', photo, row({ original_filename: 'küste.jpeg' }), null],
  ['a vector', photo, row({ asset_type: 'Vector' }), null],
  ['the same size in pixels', photo, row({ width_px: 1920, height_px: '1080' }), 4],
  ['the same size, turned', photo, row({ width_px: 1080, height_px: 1920 }), null],
  ['one side unknown', photo, row({ width_px: 1080, height_px: 0 }), 0],
  ['a video as long as allowed', video, film({ duration_seconds: 10.25, fps: 25.05, file_size_bytes: 7 }), 6],
  ['a video too long', video, film({ duration_seconds: 10.26 }), null],
  ['a long video', { ...video, duration: 100 }, film({ duration_seconds: 100.5 }), 4],
])('%s', (_, asset, candidate, score) => {
  // `scoreNamesake` does not compare names, so the matching has to run first; it is what rejects
  // the other extension.
  const [match] = matchInsightsAssets([asset], [candidate]);
  expect(match?.rows.length ? scoreNamesake(asset, candidate) : null).toBe(score);
});

// One and Two tie at 0, which makes adobe ambiguous. The two rows called Three differ only in
// their date and count as one record. Five beats Four by the point for its file size. The row
// without an agency is dropped.
test('the best row of each agency counts; several equally good ones are none', () => {
  const [match] = matchInsightsAssets(
    [{ ...photo, fileSize: 9 }],
    [
      row({ title: 'One' }),
      row({ title: 'Two' }),
      row({ title: 'Three', agency_id: ' Getty ' }),
      row({ title: 'Three', agency_id: ' Getty ', online_at: '2024-01-01' }),
      row({ title: 'Four', agency_id: 'pond5' }),
      row({ title: 'Five', agency_id: 'pond5', file_size_bytes: 9 }),
      row({ agency_id: '' }),
    ],
  );
  expect(match?.rows.map(({ title }) => title)).toEqual(['Three', 'Five']);
  expect(match?.ambiguousAgencyIds).toEqual(['adobe']);
  expect(match?.matched).toBe(true);
});

// Pending keeps the published title because its own is empty. Gone leaves the published row as it
// was, still online. The unknown state gives a null status, which replaces Online. Two different
// submissions to dreamstime make it ambiguous, and its published row disappears as well.
test('a submission is newer than what was published, and keeps what it does not say', () => {
  const submission = (agency_id: string, state: string, title = ''): InsightsRow => ({
    agency_id,
    source_id: 1,
    original_filename: 'küste.jpg',
    asset_type: 'photo',
    title,
    description: '',
    keywords: '',
    insightsOnlineAt: '',
    insightsUploadAt: '',
    insightsStatus: mapSubmissionStatus(state),
  });
  const published = (agency_id: string) =>
    row({ agency_id, title: 'Coast', category1: '5', width_px: 1920, height_px: 1080, location: 'Sylt' });
  const [match] = mergeInsightsMatches(
    [photo],
    ['adobe', 'pond5', 'getty', 'dreamstime', 'shutterstock'].map(published),
    [
      submission('adobe', ' Pending '),
      submission('pond5', 'gone'),
      submission('getty', 'lost', 'New'),
      submission('dreamstime', 'online', 'One'),
      submission('dreamstime', 'online', 'Two'),
    ],
  );
  // Agencies without a submission come first, so shutterstock leads although it was published last
  // in the list.
  const [kept, ...merged] = match?.rows ?? [];
  expect(kept?.agency_id).toBe('shutterstock');
  expect(
    merged.map((found) => [found.agency_id, found.insightsStatus, found.title, found.category1, found.location]),
  ).toEqual([
    ['adobe', 'In review', 'Coast', 'Nature', 'Sylt'],
    ['pond5', 'Online', 'Coast', 'Nature', 'Sylt'],
    ['getty', null, 'New', 'Nature', 'Sylt'],
  ]);
  expect(match?.ambiguousAgencyIds).toEqual(['dreamstime']);
});

// The category number 8 has no name here, so in the agency's own list it is skipped and the next
// two move up. Paris is both name and city and appears once. The text "soon" is passed over as a
// date, whereas the number 0 is a valid moment, the start of 1970.
test.each([
  ['a text', { category1: ' Travel ' }, { category1: 'Travel' }],
  ['a number', { category1: 7, category2: ' 13 ' }, { category1: 'Food and drink', category2: 'People' }],
  ['a number without a name here', { category1: '8' }, { category1: '' }],
  [
    'the agency’s own categories',
    { raw_json: '{"categories": [{"id": 8}, {"id": 1}, {"name": "Nature"}]}' },
    { category1: 'Animals/Wildlife', category2: 'Nature' },
  ],
  [
    'a place in parts',
    { raw_json: '{"location": {"name": "Paris", "city": "Paris", "country": "France"}, "caption": " Seine "}' },
    { location: 'Paris, France', description: 'Seine' },
  ],
  ['no JSON', { raw_json: '{', description: 'Own', location: 'Sylt' }, { description: 'Own', location: 'Sylt' }],
  [
    'dates',
    { online_at: 'soon', published_at: 0, raw_json: '{"upload": {"uploadedAt": "2024-03-05"}}' },
    { insightsOnlineAt: '1970-01-01T00:00:00.000Z', insightsUploadAt: '2024-03-05T00:00:00.000Z' },
  ],
])('a published row with %s', (_, columns, fields) => expect(row(columns)).toMatchObject(fields));
