// @vitest-environment happy-dom
import { describe, expect, it, vi } from 'vitest';
import type { KeywordAnalyticsRow } from '../../../../shared/records/keyword.ts';
import { photo } from '../../metadata/editor.fixture.ts';
import { chipTexts, openKeywords } from '../keywords.fixture.ts';
import { dropAfterTarget, movedBeside } from './chip-drag.ts';
import { inOrder } from './chip-gestures.ts';
import { createUsageMarker } from './usage-marker.ts';

/**
 * Looked up at each use, because one photo and several have different entry fields.
 */
const entry = () => document.querySelector<HTMLInputElement>('#keyword-editor .add-keyword') as HTMLInputElement;
/**
 * Undefined as long as no choice is highlighted.
 */
const option = () => document.querySelector('[role=option][aria-selected=true]')?.textContent;

describe('Backspace in the empty field', () => {
  // Both photos share a and b. In the order of the first one b is the last, though it leads the
  // second photo's list.
  it('removes the last keyword that all have, once for each press, and gives it back', async () => {
    const page = openKeywords([
      photo('a.jpg', { keywords: ['a', 'x', 'b'] }),
      photo('b.jpg', { keywords: ['b', 'a', 'y'] }),
    ]);
    page.select(0, 1);
    entry().focus();
    page.press('Backspace');
    // A held key must not go on: a second removal would take a from both photos as well.
    page.press('Backspace', { repeat: true });
    await vi.waitFor(() => expect(page.notices).toHaveLength(1));
    expect(page.keywords()).toEqual([
      ['a', 'x'],
      ['a', 'y'],
    ]);
    expect(page.notices[0]?.message).toBe('Removed keyword “b” from 2 assets');
    // The undo returns b to its old place in each list, the end of one and the start of the other.
    await page.notices[0]?.undo();
    expect(page.keywords()).toEqual([
      ['a', 'x', 'b'],
      ['b', 'a', 'y'],
    ]);
  });

  it('belongs to the text while something is being typed', () => {
    const page = openKeywords([photo('a.jpg', { keywords: ['a'] })]);
    page.select(0);
    entry().focus();
    // Text in the field makes the panel's handler return before it touches any keyword.
    entry().value = 'fo';
    page.press('Backspace');
    expect(page.keywords()).toEqual([['a']]);
  });
});

it('"Delete all" empties every selected photo; what is typed before the undo stays', async () => {
  const page = openKeywords([photo('a.jpg', { keywords: ['a'] }), photo('b.jpg', { keywords: [] })]);
  page.select(0, 1);
  document.querySelector<HTMLElement>('.delete-all-keywords')?.click();
  // The count is 2 although the second photo had no keywords to lose.
  await vi.waitFor(() => expect(page.notices[0]?.message).toBe('Deleted keywords from 2 assets'));
  entry().value = 'new';
  page.press('Enter');
  await page.notices[0]?.undo();
  // The undo brings back a without dropping the keyword entered since; the second photo had
  // nothing to get back.
  expect(page.keywords()).toEqual([['new', 'a'], ['new']]);
});

describe('reordering', () => {
  // Indexes count in the list before the move. Moving 0 after 2 aims at place 3, which becomes 2
  // once the item is taken out, hence bca. Moving 2 before 0 needs no such correction.
  it.each([
    ['onto the right half of the last', 0, 2, true, 'bca'],
    ['onto its left half', 0, 2, false, 'bac'],
    ['back to the front', 2, 0, false, 'cab'],
    ['onto itself', 1, 1, true, undefined],
    ['beside nothing', 1, -1, true, undefined],
  ])('%s', (_, from, to, isAfter, expected) => {
    // A null result, meaning that nothing moves, ends as undefined through the optional call.
    expect(movedBeside(['a', 'b', 'c'], from, to, isAfter)?.join('')).toBe(expected);
  });

  it('leaves the keywords of one photo alone in their places', () => {
    // Here x keeps place 1, and in the next case y keeps place 2; only the shared keywords change
    // among themselves.
    expect(inOrder(['a', 'x', 'b', 'c'], ['c', 'a', 'b'])).toEqual(['c', 'x', 'a', 'b']);
    expect(inOrder(['c', 'b', 'y', 'a'], ['c', 'a', 'b'])).toEqual(['c', 'a', 'y', 'b']);
    // A keyword that occurs twice keeps both occurrences, so the list neither shrinks nor grows.
    expect(inOrder(['a', 'a', 'b'], ['b', 'a'])).toEqual(['b', 'a', 'a']);
  });

  it('takes the side on which the pointer is farther from the middle', () => {
    // The middle is at 50, 10, and distances are measured in half widths of 50 and half heights of
    // 10. The point 55, 18 is 0.1 across but 0.8 down, so the vertical side decides and the answer
    // is after. At 55, 2 it is before, although the pointer is right of the middle. The exact
    // middle counts as before.
    const box = { left: 0, top: 0, width: 100, height: 20 };
    const points = [
      [50, 10],
      [60, 10],
      [40, 10],
      [55, 18],
      [55, 2],
    ] as const;
    expect(points.map(([clientX, clientY]) => dropAfterTarget(box, { clientX, clientY }))).toEqual([
      false,
      true,
      false,
      true,
      false,
    ]);
  });
});

describe('how a keyword sells', () => {
  const row = (more: Partial<KeywordAnalyticsRow> = {}): KeywordAnalyticsRow => ({
    keyword: 'Sky',
    frequencyBand: '100-500',
    averagePlacement: 1,
    positionPercentile: 0.2,
    trendingScore: 1.5,
    ...more,
  });

  it('shows as the edge of its chip', () => {
    const marker = createUsageMarker(row());
    expect(marker?.querySelectorAll('.filled')).toHaveLength(3);
    expect([marker?.className, marker?.title]).toEqual([
      'keyword-analytics-symbol keyword-rank-high',
      'Medium-highly used\nHigh ranked',
    ]);
    // The borders belong to the lower rank: 1/3 is already medium and 2/3 already low. A missing
    // percentile counts as medium.
    expect(
      [1 / 3, 2 / 3, undefined].map(
        (positionPercentile) => createUsageMarker({ frequencyBand: '0-10', positionPercentile })?.title,
      ),
    ).toEqual(['Little used\nMedium ranked', 'Little used\nLow ranked', 'Little used\nMedium ranked']);
    // Every plain object inherits a member of this name, which must not pass for a known band.
    expect(createUsageMarker(row({ frequencyBand: 'toString' }))).toBeNull();
  });

  it('is asked once for each keyword, all together', async () => {
    // The answer has no entry for "constructor", so that chip has to stay without marks. The entry
    // for "Sky " comes under its normalized form.
    const getKeywordAnalytics = vi.fn(async () => ({ sky: row() }));
    const page = openKeywords([photo('a.jpg', { keywords: ['Sky ', 'constructor'] })], { getKeywordAnalytics });
    page.select(0);
    // Draws the chips again while the first request is still open; they must wait for it instead
    // of asking anew.
    page.metadata.renderKeywords(page.context.state.assets.items[0] as never);
    await vi.waitFor(() =>
      expect(document.querySelector('.keyword-trend')?.getAttribute('title')).toBe('Trending · score 1.50'),
    );
    page.select(0);
    // One call for all three renderings, with the keywords as the photo has them, the trailing
    // space included.
    expect(getKeywordAnalytics.mock.calls).toEqual([[['Sky ', 'constructor']]]);
    expect(document.querySelectorAll('#keyword-editor .keyword-analytics-symbol')).toHaveLength(1);
  });
});

describe('completions', () => {
  const getKeywordCompletions = async (prefix: string) =>
    ['cat', 'castle', 'car'].filter((word) => word.startsWith(prefix));

  // Runs with one photo and with two, since the entry field is a different one in each case.
  it.each([[[0]], [[0, 1]]])('are walked through and entered by keyboard (%j selected)', async (selected) => {
    const page = openKeywords([photo('a.jpg', { keywords: ['cat'] }), photo('b.jpg', { keywords: ['cat'] })], {
      getKeywordCompletions,
    });
    page.select(...(selected as [number]));
    // One letter is below the shortest prefix, so only the second text is looked up. Of its three
    // matches "cat" is already a chip, which leaves two.
    page.type(entry().id, 'c');
    page.type(entry().id, 'ca');
    await vi.waitFor(() => expect(document.querySelectorAll('[role=option]')).toHaveLength(2));
    // During composition Enter belongs to the input method: the list stays open and nothing is
    // entered.
    page.press('Enter', { isComposing: true });
    // With nothing highlighted, going up starts at the last choice; going down from there wraps
    // round to the first.
    page.press('ArrowUp');
    expect(option()).toBe('car');
    page.press('ArrowDown');
    expect(option()).toBe('castle');
    page.press('Enter');
    await vi.waitFor(() => expect(chipTexts()).toEqual(['cat', 'castle']));
    expect([entry().value, document.querySelectorAll('[role=option]').length]).toEqual(['', 0]);
    page.type(entry().id, 'car');
    await vi.waitFor(() => expect(document.querySelectorAll('[role=option]')).toHaveLength(1));
    // Losing the focus closes the list without entering a choice.
    entry().blur();
    expect(document.querySelectorAll('[role=option]')).toHaveLength(0);
  });

  it('leave Enter to what was typed, and Escape to themselves', async () => {
    const page = openKeywords([photo('a.jpg')], { getKeywordCompletions });
    page.select(0);
    page.type(entry().id, 'ca');
    await vi.waitFor(() => expect(document.querySelectorAll('[role=option]')).toHaveLength(3));
    page.press('Escape');
    // Escape closes the list but keeps the typed text, which the next Enter then adds as it
    // stands.
    expect([entry().value, document.querySelectorAll('[role=option]').length]).toEqual(['ca', 0]);
    page.press('Enter');
    expect(chipTexts()).toEqual(['ca']);
  });
});
