// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import type { AssetMetadata } from '../../../../shared/records/asset.ts';
import { photo } from '../../metadata/editor.fixture.ts';
import { chipTexts, type KeywordStage, openKeywords } from '../keywords.fixture.ts';

const AREA = '.getty-keywords-approved';
const dictionary = ['Sunset', 'Sunset Over Sea'];
const getGettyKeywordCompletions = async (prefix: string) =>
  dictionary.filter((term) => term.toLowerCase().startsWith(prefix.toLowerCase()));
const input = () => document.querySelector<HTMLInputElement>('.getty-keyword-input') as HTMLInputElement;
const click = (selector: string) => document.querySelector<HTMLElement>(selector)?.click();

function open(metadata: AssetMetadata, api = {}): KeywordStage & { saved: ReturnType<typeof vi.fn> } {
  const saved = vi.fn(async () => true);
  const page = openKeywords([photo('a.jpg', metadata)], { getGettyKeywordCompletions, saveAssetState: saved, ...api });
  page.select(0);
  click('.getty-keywords-toggle');
  return { ...page, saved };
}
const stored = (page: KeywordStage) => page.context.state.assets.items[0]?.metadata ?? {};

async function enter(page: KeywordStage, text: string): Promise<void> {
  input().focus();
  input().value = text;
  page.press('Enter');
  await vi.waitFor(() => expect(input().value).toBe(''));
}

it('takes terms as the dictionary writes them, others as the user’s own, and never touches the file', async () => {
  const page = open({ title: 'Cove' });
  await enter(page, 'sunset');
  await enter(page, 'My cove');
  expect(chipTexts(AREA)).toEqual(['Sunset', 'My cove']);
  const mappings = stored(page).gettyKeywordMappings ?? [];
  expect(mappings.map(({ origin, contextKey }) => [origin, contextKey])).toEqual([
    ['manual', '["Cove",""]'],
    ['custom', '["Cove",""]'],
  ]);
  const custom = document.querySelector('.outside-dictionary');
  expect([custom?.firstChild?.textContent, custom?.getAttribute('title')]).toEqual([
    'My cove',
    'not present in the Getty dictionary',
  ]);
  expect([page.saves.length, page.saved.mock.calls.length]).toEqual([0, 2]);
});

it('says so when the library does not take a decision', async () => {
  const page = open({}, { saveAssetState: async () => false });
  await enter(page, 'sunset');
  const status = () => document.querySelector('.getty-keyword-status')?.textContent;
  await vi.waitFor(() => expect(status()).toBe('Could not save Getty keyword decisions.'));
});

it('remembers what was removed, until it is approved again', async () => {
  const page = open({ gettyKeywords: ['Sunset', 'Sea'], gettyKeywordRejections: ['x'] });
  click('[aria-label="Remove Sunset"]');
  expect(stored(page)).toMatchObject({ gettyKeywords: ['Sea'], gettyKeywordExclusions: ['sunset'] });
  click('.getty-delete-all');
  expect(stored(page)).toMatchObject({
    gettyKeywords: [],
    gettyKeywordMappings: [],
    gettyKeywordExclusions: ['sunset', 'sea'],
    gettyKeywordRejections: ['x'],
  });
  await enter(page, 'SUNSET');
  expect(stored(page)).toMatchObject({ gettyKeywords: ['Sunset'], gettyKeywordExclusions: ['sea'] });
});

it('completes an old record once, and saves nothing while a title is being typed', async () => {
  const page = open({ title: 'Old', gettyKeywords: ['Sea', 'sea '] });
  await vi.waitFor(() => expect(page.saved).toHaveBeenCalledTimes(1));
  expect(stored(page)).toMatchObject({
    gettyKeywords: ['sea'],
    gettyKeywordMappings: [{ keyword: 'sea', origin: 'manual' }],
  });
  for (const title of ['N', 'Ne', 'New']) {
    page.type('title-input', title);
    page.context.actions.renderInspector();
  }
  expect([page.saved.mock.calls.length, page.saves.length]).toEqual([1, 0]);
});

it('is full at 50, and keeps what is being typed when the page is drawn anew', () => {
  const page = open({ gettyKeywords: Array.from({ length: 51 }, (_, index) => `word ${index}`) });
  expect([input().disabled, input().placeholder]).toEqual([true, '50 keywords reached — remove one to add another']);
  expect(document.querySelector('.getty-keyword-status')?.textContent).toBe(
    'Remove 1 keywords before exporting or uploading.',
  );
  click('[aria-label="Remove word 0"]');
  click('[aria-label="Remove word 1"]');
  expect(input().disabled).toBe(false);
  input().value = 'sun';
  page.context.actions.renderInspector();
  expect(input().value).toBe('sun');
});

it('hides the other tools, and brings open presets back', () => {
  open({});
  const [row, presets] = ['.keyword-tools-switch', '#keyword-presets-panel'].map(
    (selector) => document.querySelector(selector) as HTMLElement,
  ) as [HTMLElement, HTMLElement];
  click('.keyword-source-toggle');
  click('.keyword-presets-toggle');
  click('.getty-keywords-toggle');
  expect([row.hidden, presets.hidden]).toEqual([true, true]);
  click('.keyword-source-toggle');
  expect([row.hidden, presets.hidden]).toEqual([false, false]);
});
