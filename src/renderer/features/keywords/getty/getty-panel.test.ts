// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import type { AssetMetadata, AssetRecord } from '../../../../shared/records/asset.ts';
import { photo } from '../../metadata/editor.fixture.ts';
import { chipTexts, type KeywordStage, openKeywords } from '../keywords.fixture.ts';

const AREA = '.getty-keywords-approved';
const dictionary = ['Sunset', 'Sunset Over Sea'];
/**
 * Matches by prefix, so 'sunset' brings both terms and the entry has to pick the equal one; 'My
 * cove' brings none and becomes the user's own.
 */
const getGettyKeywordCompletions = async (prefix: string) =>
  dictionary.filter((term) => term.toLowerCase().startsWith(prefix.toLowerCase()));
const input = () => document.querySelector<HTMLInputElement>('.getty-keyword-input') as HTMLInputElement;
const click = (selector: string) => document.querySelector<HTMLElement>(selector)?.click();

/**
 * Puts up to three photos on the page, selects the first and switches to Getty's keywords. What
 * `api` holds replaces the stubs before it; a test that passes its own saveAssetState gets nothing
 * counted in `saved`.
 */
function open(metadata: AssetMetadata, api = {}, ...others: AssetMetadata[]) {
  const saved = vi.fn(async () => true);
  const photos = [metadata, ...others].map((one, index) => photo(`${'abc'[index]}.jpg`, one));
  const page = openKeywords(photos, { getGettyKeywordCompletions, saveAssetState: saved, ...api });
  page.select(0);
  click('.getty-keywords-toggle');
  return { ...page, saved };
}
const stored = (page: KeywordStage) => page.context.state.assets.items[0]?.metadata ?? {};

/**
 * The dictionary answers later, so this waits until the first photo's record differs from before.
 * A text that changes nothing would let it time out.
 */
async function enter(page: KeywordStage, text: string): Promise<void> {
  const before = JSON.stringify(stored(page));
  input().focus();
  input().value = text;
  page.press('Enter');
  await vi.waitFor(() => expect(JSON.stringify(stored(page))).not.toBe(before));
}
/**
 * One entry for each photo, undefined where the record has no such field.
 */
const gettyOf = (page: KeywordStage) => page.context.state.assets.items.map(({ metadata }) => metadata?.gettyKeywords);

it('takes terms as the dictionary writes them, others as the user’s own, and never touches the file', async () => {
  const page = open({ title: 'Cove' });
  await enter(page, 'sunset');
  await enter(page, 'My cove');
  expect(chipTexts(AREA)).toEqual(['Sunset', 'My cove']);
  const mappings = stored(page).gettyKeywordMappings ?? [];
  // The context key holds the title from the form and the description, which is empty here.
  expect(mappings.map(({ origin, contextKey }) => [origin, contextKey])).toEqual([
    ['manual', '["Cove",""]'],
    ['custom', '["Cove",""]'],
  ]);
  const custom = document.querySelector('.outside-dictionary');
  // The chip's first child is the keyword alone; the text of the whole chip would include the × of
  // its button.
  expect([custom?.firstChild?.textContent, custom?.getAttribute('title')]).toEqual([
    'My cove',
    'not present in the Getty dictionary',
  ]);
  // Two terms make two calls to the library, and no save of the other kind.
  expect([page.saves.length, page.saved.mock.calls.length]).toEqual([0, 2]);
});

it('says so when the library does not take a decision', async () => {
  const page = open({}, { saveAssetState: async () => false });
  await enter(page, 'sunset');
  const status = () => document.querySelector('.getty-keyword-status')?.textContent;
  // The term is shown before the library has answered, so the message comes after the change that
  // enter() waits for.
  await vi.waitFor(() => expect(status()).toBe('Could not save Getty keyword decisions.'));
});

it('takes lists, for all selected photos, also when others are selected before the dictionary has answered', async () => {
  // The first two photos share only 'Sea', and the third has no Getty keywords at all.
  const page = open({ gettyKeywords: ['Sea'] }, {}, { gettyKeywords: ['Sea', 'Fog'] }, {});
  page.select(0, 1);
  expect(chipTexts(AREA)).toEqual(['Sea']);
  input().value = 'sunset, My cove';
  // Selecting another photo takes the typed list for the two selected before: the field is empty
  // at once, while the terms are still being looked up.
  page.select(2);
  expect([input().value, chipTexts(AREA)]).toEqual(['', []]);
  // The third photo stays undefined: although it is the one shown when the answer comes, nothing
  // is written to it.
  const both = [['Sea', 'Sunset', 'My cove'], ['Sea', 'Fog', 'Sunset', 'My cove'], undefined];
  await vi.waitFor(() => expect(gettyOf(page)).toEqual(both));

  page.select(0, 1);
  click('.getty-delete-all');
  // The first notice is from adding to two photos, the second from deleting. Undoing the second
  // alone brings back the state before the deletion, with the added terms.
  await vi.waitFor(() => expect(page.notices).toHaveLength(2));
  expect(gettyOf(page)).toEqual([[], [], undefined]);
  await page.notices[1]?.undo();
  expect(gettyOf(page)).toEqual(both);
});

it('shows what the server has chosen at once, and marks what a newer dictionary no longer has', async () => {
  const reviewReason = 'Missing from the current Getty dictionary';
  const page = open(
    {},
    {
      validateGettyKeywords: async () => ({
        metadata: { gettyKeywordMappings: [{ keyword: 'Fog', needsReview: true, reviewReason }] },
      }),
    },
  );
  // Only mappings are handed over, no list of keywords, yet both chips are expected below.
  const gettyKeywordMappings = ['Sea', 'Fog'].map((keyword, id) => ({ keyword, dictionaryKeywordId: id + 1 }));
  const [asset] = page.context.state.assets.items as [AssetRecord];
  const applying = page.metadata.applyGeneratedMetadataToAsset(asset, { gettyOnly: true, gettyKeywordMappings });
  await vi.waitFor(() => expect(page.saves).toHaveLength(1));
  page.saves[0]?.answer();
  await applying;
  expect([chipTexts(AREA), document.querySelector('.getty-recreate-link')?.textContent]).toEqual([
    ['Sea', 'Fog'],
    'Recreate',
  ]);
  const marked = () => document.querySelector(`${AREA} .needs-review`);
  // The dictionary is asked after the chips are drawn, so the mark follows later.
  await vi.waitFor(() => expect(marked()?.getAttribute('title')).toBe(reviewReason));
  expect(marked()?.firstChild?.textContent).toBe('Fog');
});

it('remembers what was removed, until it is approved again', async () => {
  const page = open({ gettyKeywords: ['Sunset', 'Sea'], gettyKeywordRejections: ['x'] });
  click('[aria-label="Remove Sunset"]');
  // The exclusion is stored in its normalized form, in lower case. Rejections are a list of their
  // own, which removing leaves alone.
  expect(stored(page)).toMatchObject({ gettyKeywords: ['Sea'], gettyKeywordExclusions: ['sunset'] });
  click('.getty-delete-all');
  expect(stored(page)).toMatchObject({
    gettyKeywords: [],
    gettyKeywordMappings: [],
    gettyKeywordExclusions: ['sunset', 'sea'],
    gettyKeywordRejections: ['x'],
  });
  // Approving takes the term off the exclusions again and leaves 'sea' there; the spelling is the
  // dictionary's, not the typed one.
  await enter(page, 'SUNSET');
  expect(stored(page)).toMatchObject({ gettyKeywords: ['Sunset'], gettyKeywordExclusions: ['sea'] });
});

it('gives up its last term to Backspace in the empty field, and has it back by Undo', async () => {
  const page = open({ gettyKeywords: ['Sunset', 'Sea'] });
  input().focus();
  // While there is text in the field, Backspace belongs to that text and the chips stay.
  input().value = 'x';
  page.press('Backspace');
  expect(chipTexts(AREA)).toEqual(['Sunset', 'Sea']);
  input().value = '';
  page.press('Backspace');
  expect(chipTexts(AREA)).toEqual(['Sunset']);
  // Even a single photo gets a notice here, because removing by key is easily done unawares.
  await vi.waitFor(() => expect(page.notices).toHaveLength(1));
  await page.notices[0]?.undo();
  expect(gettyOf(page)).toEqual([['Sunset', 'Sea']]);
});

it('completes an old record once, and saves nothing while a title is being typed', async () => {
  // Both spellings are one keyword once normalized, so one keyword and one mapping remain.
  const page = open({ title: 'Old', gettyKeywords: ['Sea', 'sea '] });
  await vi.waitFor(() => expect(page.saved).toHaveBeenCalledTimes(1));
  expect(stored(page)).toMatchObject({
    gettyKeywords: ['sea'],
    gettyKeywordMappings: [{ keyword: 'sea', origin: 'manual' }],
  });
  // Each drawing checks the record again. It must find the record complete, or each letter typed
  // would cause another save.
  for (const title of ['N', 'Ne', 'New']) {
    page.type('title-input', title);
    page.context.actions.renderInspector();
  }
  expect([page.saved.mock.calls.length, page.saves.length]).toEqual([1, 0]);
});

it('is full at 50, and keeps what is being typed when the page is drawn anew', () => {
  // One more than the limit, so the surplus is 51 - 50 = 1.
  const page = open({ gettyKeywords: Array.from({ length: 51 }, (_, index) => `word ${index}`) });
  expect([input().disabled, input().placeholder]).toEqual([true, '50 keywords reached — remove one to add another']);
  expect(document.querySelector('.getty-keyword-status')?.textContent).toBe(
    'Remove 1 keywords before exporting or uploading.',
  );
  click('[aria-label="Remove word 0"]');
  // After the first removal 50 are left, which is still full; only at 49 does the field open
  // again.
  click('[aria-label="Remove word 1"]');
  expect(input().disabled).toBe(false);
  input().value = 'sun';
  // The selection is the same as before, so the text is neither entered nor cleared.
  page.context.actions.renderInspector();
  expect(input().value).toBe('sun');
});

it('hides the other tools, and brings open presets back', () => {
  open({});
  const [row, presets] = ['.keyword-tools-switch', '#keyword-presets-panel'].map(
    (selector) => document.querySelector(selector) as HTMLElement,
  ) as [HTMLElement, HTMLElement];
  // The page starts in Getty's mode, so it goes back to the asset's own keywords to open the
  // presets first.
  click('.keyword-source-toggle');
  click('.keyword-presets-toggle');
  click('.getty-keywords-toggle');
  expect([row.hidden, presets.hidden]).toEqual([true, true]);
  click('.keyword-source-toggle');
  // The presets were hidden along with the row but not closed, so they return as they were.
  expect([row.hidden, presets.hidden]).toEqual([false, false]);
});
