// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { uploadSize } from './entry-texts.ts';
import { batchesOf } from './planned-batches.ts';
import type { QueueListEntry } from './queue-entry.ts';
import { createTransferRates, formatEta } from './transfer-rate.ts';
import { mergeAgencyOrder, normalizeSettings } from './upload-settings.ts';

/**
 * The agencies the page knows, in their full order; names that a stored order lacks are filled in
 * from here.
 */
const AGENCIES = ['Shutterstock', 'Adobe Stock', 'Pond5', 'Dreamstime'];

// Zero counts as missing and gives the default 3, while -4 is a number and is raised to the least
// allowed, 1. That 1 then also caps `maxPerAgency`, whose default is 2. 12.6 is rounded to 13 and
// lowered to 10.
test.each([
  [{ maxConcurrent: 0 }, { maxConcurrent: 3 }],
  [{ maxConcurrent: -4 }, { maxConcurrent: 1, maxPerAgency: 1 }],
  [
    { maxConcurrent: 12.6, maxPerAgency: 5 },
    { maxConcurrent: 10, maxPerAgency: 5 },
  ],
  [{ maxPerAgency: 5 }, { maxConcurrent: 3, maxPerAgency: 3 }],
  [{ speedLimitMbps: 'fast' }, { speedLimitMbps: 0 }],
  [{ priorityMode: 'custom' }, { priorityMode: 'inserted', priorityCriteria: [] }],
  [
    { priority: 'filesize' },
    { priorityMode: 'custom', priorityOrder: ['filesize', 'media', 'agency'], priorityCriteria: ['filesize'] },
  ],
  [
    { agencyOrder: ['Pond5', 'Gone', 'Pond5'] },
    { agencyOrder: ['Pond5', 'Shutterstock', 'Adobe Stock', 'Dreamstime'] },
  ],
  ['nonsense', { maxConcurrent: 3, maxPerAgency: 2, retryFailed: true }],
])('stored settings %j become usable ones', (stored, expected) => {
  // `toMatchObject` compares just the fields a row names, so a row stays valid when the settings
  // gain others.
  expect(normalizeSettings(stored, AGENCIES)).toMatchObject(expected);
});

test('an agency that is not shown keeps its place in the order', () => {
  // The shown names hold places 0 and 2 of the full order. These two places receive Pond5 and
  // Shutterstock, in that order; the other two names do not move.
  expect(mergeAgencyOrder(AGENCIES, ['Pond5', 'Shutterstock'])).toEqual([
    'Pond5',
    'Adobe Stock',
    'Shutterstock',
    'Dreamstime',
  ]);
  // A shown name that the full order lacks goes to the end.
  expect(mergeAgencyOrder(['Pond5'], ['Pond5', 'New'])).toEqual(['Pond5', 'New']);
});

// The unit does not roll over when rounding reaches 60: 59.5 stays in seconds and 3599 in minutes.
// 61 seconds already read as 2 minutes.
test.each([
  [0.2, '~1 sec left'],
  [59.5, '~60 sec left'],
  [61, '~2 min left'],
  [3599, '~60 min left'],
  [3660, '~1 hr 1 min left'],
  [-1, 'Estimating time'],
  [Number.POSITIVE_INFINITY, 'Estimating time'],
])('%s seconds are "%s"', (seconds, text) => expect(formatEta(seconds)).toBe(text));

test('the speed is that of the last three seconds, and starts over with the transfer', () => {
  const { rateOf } = createTransferRates();
  // 3,145,728 bytes in 1.5 s are about 2.1 million per second. At 4600 the last progress is 3.1 s
  // old. The 0.50 MB/s are the 500,000 bytes gained between 5000 and 6000. A count that falls, as
  // at 7000, means a new start.
  const speedAt = (sent: number, at: number) => rateOf(1, sent, 10_000_000, at).speed;
  expect(speedAt(0, 0)).toBe('Measuring speed');
  expect(speedAt(3_145_728, 1500)).toBe('2.1 MB/s');
  expect(speedAt(3_145_728, 4600)).toBe('Measuring speed');
  expect(speedAt(4_000_000, 5000)).toBe('Measuring speed');
  expect(speedAt(4_500_000, 6000)).toBe('0.50 MB/s');
  expect(speedAt(1_000_000, 7000)).toBe('Measuring speed');
});

// One byte short of a gigabyte still reads in MB, although it rounds to 1000.0. Kilobytes are
// rounded up: 42.3 becomes 43.
test.each([
  [999_999_999, '1000.0 MB'],
  [1_000_000_000, '1.00 GB'],
  [42_300, '43 kB'],
  [0, ''],
  [null, ''],
])('%s bytes are shown as "%s"', (bytes, text) => expect(uploadSize(bytes)).toBe(text));

test('jobs of one plan form a batch; without one, those planned in the same minute for the same time', () => {
  // Entries differ in path, creation time and batch id alone, so nothing else can part them.
  const entry = (sourcePath: string, createdAt: string, batchId: string | null = null): QueueListEntry => ({
    ...{ sourcePath, createdAt, batchId, agency: 'Pond5', filename: 'a.jpg', mediaKind: 'photo', fileSizeBytes: 1 },
    ...{ status: 'Planned', note: null, scheduledAt: '2026-10-15T09:00:00.000Z' },
  });
  // The first two share the minute 08:00, though 58 seconds apart; the third comes one second
  // later but in the next minute. The last has a plan of its own and stays apart despite its equal
  // time.
  const batches = batchesOf([
    entry('/a.jpg', '2026-10-14T08:00:01.000Z'),
    entry('/a.jpg', '2026-10-14T08:00:59.000Z'),
    entry('/b.jpg', '2026-10-14T08:01:00.000Z'),
    entry('/c.jpg', '2026-10-14T08:00:01.000Z', 'plan'),
  ]);
  // `files` holds distinct paths: `/a.jpg` planned twice makes two entries but one file.
  expect([...batches.values()].map(({ entries, files }) => [entries.length, files.size])).toEqual([
    [2, 1],
    [1, 1],
    [1, 1],
  ]);
});
