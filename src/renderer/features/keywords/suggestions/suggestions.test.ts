// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from 'vitest';
import type { EmbeddingCacheStatus, KeywordSuggestion } from '../../../../shared/records/keyword.ts';
import { photo } from '../../metadata/editor.fixture.ts';
import { chipTexts, openKeywords } from '../keywords.fixture.ts';
import { sourceWords } from './source-words.ts';

/**
 * The end is excluded: suggestions(1, 13) gives 'word 1' to 'word 12'. The rank starts at 1
 * whatever from is.
 */
const suggestions = (from: number, to: number): KeywordSuggestion[] =>
  Array.from({ length: to - from }, (_, index) => ({
    keyword: `word ${from + index}`,
    score: 1,
    rank: index + 1,
    analytics: null,
  }));
const offered = () => chipTexts('[aria-label="Keyword suggestions"]');
const status = () => document.querySelector('.keyword-suggestions-status')?.textContent;
const click = (selector: string) => document.querySelector<HTMLElement>(selector)?.click();

// Only these two timer functions are faked. Advancing them with the async variant also lets
// promises settle, which is why many steps below advance by 0.
beforeEach(() => vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }));

it('offers the telling words of title and description', () => {
  // Short function words such as 'The' and 'at' fall away, and a typographic apostrophe stays
  // inside its word.
  expect(sourceWords('The boats at sunset, Venice’s canals', [])).toEqual(['boats', 'sunset', 'venice’s', 'canals']);
  // The number, the contractions, the single letter and the keyword already present, whatever its
  // case or trailing space, all fall away, which leaves 'view'.
  expect(sourceWords("A 2024 view: it isn’t, isn't x Boats BOATS", ['Boats '])).toEqual(['view']);
});

it('suggests keywords for the selected photo only while the panel is open, and replaces those that are added', async () => {
  const getKeywordSuggestions = vi.fn(async () => suggestions(0, 50));
  const page = openKeywords([photo('a.jpg', { title: 'Dawn', keywords: ['word 0'] }), photo('b.jpg')], {
    getKeywordSuggestions,
  });
  page.select(0);
  await vi.advanceTimersByTimeAsync(0);
  // The photo is selected, but request returns while the panel is hidden.
  expect(getKeywordSuggestions).not.toHaveBeenCalled();

  click('.keyword-tools-switch button');
  await vi.advanceTimersByTimeAsync(0);
  // The query holds title and keywords but no description line, as the photo has none; 50 are
  // asked for though 12 are shown.
  expect(getKeywordSuggestions.mock.calls).toEqual([['Title: Dawn\nExisting keywords: word 0', ['word 0'], 50]]);
  // 'word 0' is already a keyword, so the twelve places go to 'word 1' up to 'word 12'.
  expect(offered()).toEqual(suggestions(1, 13).map(({ keyword }) => keyword));

  // A scripted click does not count as the pointer, so the lists are drawn anew at once instead of
  // being frozen.
  click('[aria-label="Add keyword word 3"]');
  await vi.advanceTimersByTimeAsync(10);
  // 'word 3' leaves the list and 'word 13' moves up into the last place, taken from the 50 already
  // fetched.
  expect([page.keywords()[0], offered().at(-1)]).toEqual([['word 0', 'word 3'], 'word 13']);
  expect([status(), page.notices.at(-1)?.message]).toEqual(Array(2).fill('Added “word 3” to this asset.'));
  // Adding a keyword changes the query, but as results are at hand no second one is sent.
  expect(getKeywordSuggestions).toHaveBeenCalledTimes(1);

  page.select(1);
  // Another photo is selected by now: undo has to reach the photo that was changed, not the
  // selection.
  await page.notices.at(-1)?.undo();
  expect(page.keywords()).toEqual([['word 0'], undefined]);
  page.select(0, 1);
  expect(status()).toBe('Select one asset for tailored suggestions.');
});

it('leaves everything in its place while the pointer stands on what it has added', async () => {
  const page = openKeywords([photo('a.jpg', { title: 'Dawn' })], {
    getKeywordSuggestions: async () => suggestions(0, 50),
  });
  page.select(0);
  click('.keyword-tools-switch button');
  await vi.advanceTimersByTimeAsync(0);
  const before = offered();
  const chip = document.querySelector<HTMLButtonElement>('[aria-label="Add keyword word 3"]');
  // A detail of 1 makes this a click by the pointer, unlike click(), so the lists must hold still.
  chip?.dispatchEvent(new MouseEvent('click', { detail: 1, bubbles: true }));
  await vi.advanceTimersByTimeAsync(10);
  // The keyword is added, yet the same chips stand in the same order, and the one that was clicked
  // is still in the document, disabled.
  expect([page.keywords(), offered(), chip?.disabled, chip?.isConnected]).toEqual([[['word 3']], before, true, true]);
  document.querySelector('#keyword-suggestions-panel')?.dispatchEvent(new MouseEvent('mouseleave'));
  // Leaving the panel releases the lists: 'word 3' goes and 'word 12' fills the free place.
  expect(offered()).toEqual([...before.filter((word) => word !== 'word 3'), 'word 12']);
});

it('has nothing to suggest for emptied texts', async () => {
  const page = openKeywords([photo('a.jpg', { title: 'Dawn' })], {
    getKeywordSuggestions: async () => suggestions(0, 50),
  });
  page.select(0);
  click('.keyword-tools-switch button');
  await vi.advanceTimersByTimeAsync(0);
  page.type('title-input', '');
  // Longer than the pause of 350 ms, so the query for the emptied form is due; it is empty, and
  // the old results are forgotten.
  await vi.advanceTimersByTimeAsync(400);
  expect([offered(), status()]).toEqual([[], 'Add a title, description, or keywords to see suggestions.']);
});

it('asks again once the typing pauses, and drops an answer that comes too late', async () => {
  // Holds the resolvers in the order of the queries, so that the test can answer the second query
  // before the first.
  const answers: ((found: KeywordSuggestion[]) => void)[] = [];
  const getKeywordSuggestions = vi.fn(
    (_query: string) => new Promise<KeywordSuggestion[]>((resolve) => answers.push(resolve)),
  );
  const page = openKeywords([photo('a.jpg', { title: 'Dawn' })], { getKeywordSuggestions });
  page.select(0);
  click('.keyword-tools-switch button');
  await vi.advanceTimersByTimeAsync(0);
  page.type('title-input', 'Dawn over hills');
  // No time has passed since the input: these words come straight from the form.
  expect(chipTexts('[aria-label="From title & description"]')).toEqual(['dawn', 'hills']);
  // The second input comes at 300 ms, before the first pause is over, and starts it anew. So 349
  // ms later there is still one query, and the next millisecond brings the second.
  await vi.advanceTimersByTimeAsync(300);
  page.type('title-input', 'Dusk over hills');
  await vi.advanceTimersByTimeAsync(349);
  expect(getKeywordSuggestions).toHaveBeenCalledTimes(1);
  await vi.advanceTimersByTimeAsync(1);
  answers[1]?.(suggestions(5, 6));
  await vi.advanceTimersByTimeAsync(0);
  // The answer to 'Title: Dawn' arrives last, but its number is no longer the latest, so 'word 5'
  // stays.
  answers[0]?.(suggestions(1, 2));
  await vi.advanceTimersByTimeAsync(0);
  expect(getKeywordSuggestions.mock.calls.map(([query]) => query)).toEqual(['Title: Dawn', 'Title: Dusk over hills']);
  expect(offered()).toEqual(['word 5']);
});

it('asks anew when the texts have changed while the panel was closed', async () => {
  const getKeywordSuggestions = vi.fn(async (_query: string) => suggestions(0, 50));
  const page = openKeywords([photo('a.jpg', { title: 'Dawn' })], { getKeywordSuggestions });
  // Waits beyond the typing pause, so that a query it might cause would have been counted.
  const toggle = async () => {
    click('.keyword-tools-switch button');
    await vi.advanceTimersByTimeAsync(400);
  };
  page.select(0);
  await toggle();
  await toggle();
  await toggle();
  // Opened, closed and opened again with the same texts: the query equals the completed one.
  expect(getKeywordSuggestions).toHaveBeenCalledTimes(1);
  await toggle();
  page.type('title-input', 'Harbour');
  await toggle();
  // The last call is looked at instead of the count, because opening asks at once and the typing
  // pause, which ends within the 400 ms, asks again.
  expect(getKeywordSuggestions.mock.lastCall?.[0]).toBe('Title: Harbour');
});

it('waits for the keyword library, and does not repeat a failure with every drawing', async () => {
  // Replaced by the panel's own listener, through which the test later reports that the library is
  // ready.
  let tell: (status: EmbeddingCacheStatus) => void = () => {};
  const building = { phase: 'embedding', completed: 38, total: 100, percent: 38 } as const;
  const getKeywordSuggestions = vi.fn(async () => {
    throw new Error('no model');
  });
  const page = openKeywords([photo('a.jpg', { title: 'Dawn' })], {
    getKeywordSuggestions,
    getKeywordEmbeddingCacheStatus: async () => building,
    onKeywordEmbeddingCacheProgress: (listener) => {
      tell = listener;
      return () => {};
    },
  });
  page.select(0);
  click('.keyword-tools-switch button');
  await vi.advanceTimersByTimeAsync(0);
  expect(status()).toBe('Preparing the local keyword library… 38%');
  tell({ ...building, phase: 'ready' });
  await vi.advanceTimersByTimeAsync(0);
  // Selecting the photo again updates the panel, but the failed query counts as completed, so
  // there is still one call.
  page.select(0);
  page.select(0);
  await vi.advanceTimersByTimeAsync(0);
  expect(status()).toBe('Could not find suggestions: no model');
  expect(getKeywordSuggestions).toHaveBeenCalledTimes(1);
});
