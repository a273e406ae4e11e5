// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from 'vitest';
import { photo } from '../../metadata/editor.fixture.ts';
import { openKeywords } from '../keywords.fixture.ts';
import { parseKeywords, readPresets } from './preset-list.ts';

/**
 * Has to equal the key in `preset-list.ts`, or the tests would fill a place that nobody reads.
 */
const KEY = 'ferlane.keywordPresets.v1';
/**
 * Writes past the list: one that exists already learns of it only through a `storage` event.
 */
const store = (...presets: unknown[]) => localStorage.setItem(KEY, JSON.stringify(presets));
/**
 * Takes the first button with exactly this text. If there is none, nothing happens, and the
 * expectation that follows has to notice.
 */
const click = (text: string, within = document.body) =>
  [...within.querySelectorAll('button')].find((button) => button.textContent === text)?.click();

// Presets left by one test would otherwise turn up in the next.
beforeEach(() => localStorage.clear());

it('reads what is usable of the stored presets', () => {
  // “beach” folds to the same key as “Beach”, whose spelling came first and stays. Runs of spaces
  // shrink to one, and the empty pieces between commas vanish.
  expect(parseKeywords('sunset, Beach; beach\n golden   hour ,, ')).toEqual(['sunset', 'Beach', 'golden hour']);
  // Only the first entry survives, trimmed and without its blank and its number. The second has a
  // blank name, the third no usable keyword, and null is no record.
  store(
    { id: '1', name: ' Sea ', keywords: [' a ', '', 3] },
    { id: '2', name: ' ', keywords: ['a'] },
    { id: '3', name: 'x', keywords: [' '] },
    null,
  );
  expect(readPresets()).toEqual([{ id: '1', name: 'Sea', keywords: ['a'] }]);
  // Broken JSON counts as an empty list and does not throw.
  localStorage.setItem(KEY, '{');
  expect(readPresets()).toEqual([]);
});

it('adds what is missing to every selected photo; undo takes back just that', async () => {
  // Stored before the page opens, since the list reads the storage when it is created.
  store({ id: '1', name: 'Coast', keywords: ['Sea', 'cliff', 'sky'] });
  const page = openKeywords([photo('a.jpg', { keywords: ['sea'] }), photo('b.jpg')]);
  const status = () => document.querySelector('.keyword-presets-status')?.textContent;
  click('Coast');
  await vi.waitFor(() => expect(status()).toBe('Select an asset first.'));
  page.select(0, 1);
  click('Coast');
  // The first photo has “sea” already, which matches “Sea”, so it gains two; the second gains all
  // three.
  await vi.waitFor(() => expect(status()).toBe('Added 5 keywords to 2 assets.'));
  const [added] = page.notices;
  // One photo instead of two is another selection, so the message no longer applies.
  page.select(1);
  expect(status()).toBe('');

  page.select(0);
  const entry = document.querySelector<HTMLInputElement>('#keyword-editor .add-keyword');
  page.type(entry?.id ?? '', 'fog');
  page.press('Enter');
  await added?.undo();
  // “fog” was typed after the preset was added and outlives the undo, and the second photo is back
  // to having no keywords at all.
  expect([page.keywords(), status()]).toEqual([[['sea', 'fog'], undefined], '']);
});

it('is made, changed and deleted on its card, and every window follows', async () => {
  const page = openKeywords([photo('a.jpg')]);
  page.context.extensions.confirmTranslated = async () => true;
  const card = document.querySelector<HTMLElement>('.keyword-presets-card') as HTMLElement;
  const [name, keywords] = card.querySelectorAll<HTMLInputElement>('form :is(input, textarea)') as unknown as [
    HTMLInputElement,
    HTMLInputElement,
  ];
  const names = () => [...document.querySelectorAll('.keyword-preset-option')].map(({ textContent }) => textContent);
  // Fills in the form, submits it and returns the message. An empty one means success, because
  // closing the form clears it.
  const save = (newName: string, words: string) => {
    Object.assign(name, { value: newName });
    Object.assign(keywords, { value: words });
    card.querySelector('form')?.dispatchEvent(new Event('submit', { cancelable: true }));
    return card.querySelector('.keyword-preset-form-status')?.textContent;
  };
  click('+ Add keyword preset');
  expect(save(' ', 'a')).toBe('Enter a name and at least one keyword.');
  expect(save('Travel', 'a, b')).toBe('');
  // The focused field was hidden with the form, so focus went back to the button that opens it.
  expect(document.activeElement?.textContent).toBe('+ Add keyword preset');
  click('+ Add keyword preset');
  expect(save('travel', 'a')).toBe('A preset with this name already exists.');
  click('Edit', card);
  expect([name.value, keywords.value]).toEqual(['Travel', 'a\nb']);
  // Differs from the stored name only in case, which is allowed because a preset is not compared
  // with itself.
  expect(save('TRAVEL', 'c')).toBe('');
  expect([names(), readPresets().map(({ keywords: words }) => words)]).toEqual([['TRAVEL'], [['c']]]);

  // Plays the part of another window: the storage changes first, then the event tells the list to
  // read it again.
  store({ id: '9', name: 'From elsewhere', keywords: ['x'] });
  window.dispatchEvent(new StorageEvent('storage', { key: KEY }));
  expect(names()).toEqual(['From elsewhere']);
  click('Delete', card);
  // Waits, because deleting goes on only after the promise of the confirmation has resolved.
  await vi.waitFor(() => expect(names()).toEqual([]));
});
