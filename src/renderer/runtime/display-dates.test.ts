// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { formatListDate, formatShortDate } from './display-dates.ts';

// A date without a closing Z keeps its written day: 00:10 at UTC+09:00 is still April 30 in UTC,
// yet May 1 is shown.
test.each([
  ['2024-05-01', 'May 1, 2024', '01/05/2024'],
  ['2024-05-01 00:10:00 UTC+09:00', 'May 1, 2024', '01/05/2024'],
  ['never', '', ''],
  [undefined, '', ''],
])('The date %s reads "%s"', (value, inList, short) => {
  expect([formatListDate(value), formatShortDate(value)]).toEqual([inList, short]);
});
