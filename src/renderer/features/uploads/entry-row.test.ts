// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { formatDateAndTime } from '../../runtime/display-dates.ts';
import { element } from '../../runtime/elements.ts';
import { createBuiltRow } from './entry-row.ts';

// The row is told of the same time string throughout, so what differs between the updates is the
// language alone.
test('a row keeps its nodes until its item or the language of the page changes', () => {
  document.documentElement.lang = 'de';
  const { element: row, update } = createBuiltRow<string>(element('li'), (time) => [
    element('b', {}, formatDateAndTime(time)),
  ]);
  update('2026-10-14T12:00:00.000Z');
  const first = row.firstChild;
  expect(row.textContent).toMatch(/^14\.10\.2026/);
  // An equal item in the same language gives equal JSON, so the build function is skipped and the
  // first child stays the same node.
  update('2026-10-14T12:00:00.000Z');
  expect(row.firstChild).toBe(first);

  document.documentElement.lang = 'es';
  update('2026-10-14T12:00:00.000Z');
  expect(row.textContent).toMatch(/^14 oct 2026/);
});
