// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import type { AssetRecord } from '../../../shared/records/asset.ts';
import { issues } from '../../../shared/rules/getty-keywords.ts';
import { createMetadataClipboard, initialize } from './copy.ts';
import { openEditor, photo } from './editor.fixture.ts';

/**
 * Opens an editor with the first photo selected and a clipboard of its own. answer is what the
 * user replies to the question before overwriting; locations reads items when it is called, so it
 * shows their present state.
 */
function openClipboard(items: AssetRecord[], answer = true) {
  const copyTextToClipboard = vi.fn(async (_?: string) => true);
  const page = openEditor(items, { copyTextToClipboard });
  const confirmTranslated = vi.fn(async (_: string) => answer);
  page.context.extensions.confirmTranslated = confirmTranslated;
  page.select(0);
  const clipboard = createMetadataClipboard(page.context, () => {});
  const locations = () => items.map(({ metadata }) => metadata?.location ?? null);
  return { ...page, clipboard, copyTextToClipboard, confirmTranslated, locations };
}

it('pastes a location into what differs, asks before it overwrites, and takes it back where it still stands', async () => {
  const editorial = { editorial: true, title: 'Fair', location: '' };
  const items = [
    photo('a.jpg', { location: 'Lyon' }),
    photo('b.jpg', { location: 'Rome' }),
    photo('c.jpg', editorial, { technical: { captured: '2023-07-14' } }),
    photo('d.jpg', { location: 'Lyon' }),
    photo('e.jpg'),
  ];
  // Of the five, 'a' and 'd' already have Lyon. 'b', 'c' and 'e' differ, and only the Rome of 'b'
  // would be lost, hence 3 assets and 1 replaced in the question.
  const page = openClipboard(items);
  await page.clipboard.copy(items[0], ['location']);
  expect(page.copyTextToClipboard).toHaveBeenCalledWith('Lyon');
  await page.clipboard.paste(items);
  expect(page.confirmTranslated.mock.calls).toEqual([
    ['Paste location into 3 assets? This will replace existing values on 1 asset.'],
  ]);
  expect(page.locations()).toEqual(['Lyon', 'Lyon', 'Lyon', 'Lyon', 'Lyon']);
  // Pasting a location also rewrites an editorial title, with the photo's own day and the new
  // place.
  expect(items[2]?.metadata?.title).toBe('14-07-2023 - Lyon: Fair');

  for (const save of page.saves) save.answer();
  // A timer turn lets the promise callbacks of the answered saves finish before the undo is tried.
  await new Promise((resolve) => setTimeout(resolve));
  // Stands for a later edit: undo must leave this value alone, as it is no longer the pasted one.
  items[4] = photo('e.jpg', { location: 'Changed since' });
  const [message, undo] = vi.mocked(page.deps.showUndoToast).mock.calls[0] ?? [];
  expect(message).toBe('Pasted location to 3 assets');
  await undo?.();
  // 'b' gets Rome back and 'c' its empty location, while 'e' keeps what came later.
  expect(page.locations()).toEqual(['Lyon', 'Rome', '', 'Lyon', 'Changed since']);
  expect(items[2]?.metadata?.title).toBe('Fair');
});

it('copies keywords of both kinds as two lines, and changes nothing when the user declines', async () => {
  const items = [photo('a.jpg', { keywords: ['a', 'b'], gettyKeywords: ['c'] }), photo('b.jpg', { keywords: ['x'] })];
  // With false the user declines, which matters here because 'b' has a keyword that would be
  // replaced.
  const page = openClipboard(items, false);
  await page.clipboard.copy(items[0], ['keywords']);
  expect(page.copyTextToClipboard).toHaveBeenCalledWith('Keywords: a, b\nGetty keywords: c');
  await page.clipboard.paste([items[1]]);
  expect(items[1]?.metadata?.keywords).toEqual(['x']);
  // Declining must not even start a save.
  expect(page.saves).toEqual([]);
});

it('copies along where Getty keywords came from: the check asks for it', async () => {
  // A keyword of the user's own, which the mapping marks as custom.
  const gettyKeywordMappings = [{ source: '', keyword: 'My cove', origin: 'custom' }];
  const items = [photo('a.jpg', { gettyKeywords: ['My cove'], gettyKeywordMappings }), photo('b.jpg')];
  const page = openClipboard(items);
  await page.clipboard.copy(items[0], ['keywords']);
  await page.clipboard.paste([items[1]]);
  // The dictionary has no terms, so 'My cove' passes the check only on the strength of the mapping
  // pasted with it.
  const dictionary = { version: '2', terms: new Set<string>() };
  expect(issues(items[1]?.metadata ?? {}, dictionary)).toEqual([]);
});

it('pastes an editorial title without the caption of its day and place, which other programs get', async () => {
  const fair = {
    editorial: true,
    location: 'Lyon',
    title: '14-07-2023 - Lyon: Fair',
    editorialPrefix: '14-07-2023 - Lyon: ',
  };
  const items = [
    photo('a.jpg', fair, { technical: { captured: '2023-07-14' } }),
    photo('b.jpg', { title: 'Old' }),
    photo('c.jpg', { editorial: true, location: 'Rome' }, { technical: { captured: '2024-01-02' } }),
  ];
  const page = openClipboard(items);
  await page.clipboard.copy(items[0], ['title']);
  // The system clipboard gets the title with its caption, while the page's own clipboard keeps the
  // plain 'Fair'.
  expect(page.copyTextToClipboard).toHaveBeenCalledWith(fair.title);
  await page.clipboard.paste(items);
  // Each target makes its own caption: 'a' ends up as it was, 'b' is not editorial and gets none,
  // and 'c' gets its own day and Rome.
  expect(items.map(({ metadata }) => metadata?.title)).toEqual([fair.title, 'Fair', '02-01-2024 - Rome: Fair']);
});

it('copies all words in one go, erases none that only the target has, and says when nothing changes', async () => {
  // 'a' has no location and its price is not one of the words, so neither may reach 'b'.
  const items = [
    photo('a.jpg', { title: 'Quay', keywords: ['sea'], category: 'Nature', price: 5 }),
    photo('b.jpg', { title: 'Old', location: 'Rome' }),
    photo('c.jpg', { price: 5 }),
  ];
  const page = openClipboard(items);
  await page.clipboard.copyWords(items[0]);
  await page.clipboard.paste(items);
  const words = { title: 'Quay', keywords: ['sea'], category: 'Nature' };
  expect(items[1]?.metadata).toMatchObject({ ...words, location: 'Rome' });
  expect(items[2]?.metadata).toMatchObject(words);
  expect(items[1]?.metadata?.price).toBeUndefined();

  const says = () => page.messages.at(-1);
  // The second paste finds the same values everywhere, so it ends with a message before any
  // question or change.
  await page.clipboard.paste(items);
  expect(says()).toBe('Nothing to paste: the same values are there already');
  // A price alone gives no field to copy.
  await page.clipboard.copyWords(photo('d.jpg', { price: 5 }));
  expect(says()).toBe('d.jpg has no words to copy yet');
});

it('copies all that a photo has which is still being read', async () => {
  const copyTextToClipboard = vi.fn(async (_?: string) => true);
  // The full record has a category which the listed one lacks, so the copied text shows which of
  // the two was read.
  const inspectAsset = async () => photo('a.jpg', { location: 'Rome', category: 'Nature' });
  // detailsLoaded: false is what makes the clipboard load the record before it copies.
  const items = [photo('a.jpg', { location: 'Rome' }, { detailsLoaded: false })];
  const page = openEditor(items, { copyTextToClipboard, inspectAsset });
  initialize(page.context);
  page.select(0);
  document.getElementById('copy-delivery-details')?.click();
  // The click gives no promise to wait for. Fields without a value leave no gap in the text:
  // location and category are joined directly.
  await vi.waitFor(() => expect(copyTextToClipboard).toHaveBeenLastCalledWith('Rome, Nature'));
});
