/*
 * Pins which names count as a batch of a date, in either date order, and how new names are
 * written.
 */
import { expect, test } from 'vitest';
import { batchName, batchNumberForDate, localDate } from './batch-names.ts';

test.each([
  ['07-03-2025', 1],
  [' 2025-03-07 ', 1],
  ['07-03-2025 batch 3', 3],
  ['07-03-2025 Batch 12', 12],
  ['07-03-2025 Batch 1', null],
  ['07-03-2025 Batch 03', null],
  ['07-03-2025 (1)', null],
  ['08-03-2025', null],
])('"%s" is number %s of 7 March 2025', (name, number) => {
  expect(batchNumberForDate(name, '07-03-2025')).toBe(number);
});

// Month index 2 is March, and one minute before midnight must still give the local day.
test('a new batch is found again by its name', () => {
  const date = localDate(new Date(2025, 2, 7, 23, 59));
  expect([date, batchName(date, 1), batchName(date, 2)]).toEqual(['07-03-2025', '07-03-2025', '07-03-2025 Batch 2']);
});
