// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest';
import type { WorkspaceApi } from '../../../shared/bridge/workspace.ts';
import type { AssetRecord } from '../../../shared/records/asset.ts';
import type { AiSettings, GenerationElsewhere, GenerationResult } from '../../../shared/records/generation.ts';
import { openEditor, photo } from '../metadata/editor.fixture.ts';
import { initialize } from './generation.ts';
import * as gettyCreation from './getty-creation.ts';

const job = '0f8fad5b-d9cb-469f-a165-70867728950e';
/**
 * The extra fields are spread last, so a test can replace a default or take it away with
 * undefined.
 */
const resultFor = ({ path }: AssetRecord, fields = {}): GenerationResult => ({
  jobId: job,
  assetPath: path,
  historyId: 1,
  historySaved: true,
  clientTimings: {},
  title: `Written for ${path}`,
  description: 'Short',
  keywords: ['sea'],
  ...fields,
});
/**
 * An error with the fields that the run reads from a failed request, such as code and
 * mayBeCharged.
 */
const refusal = (message: string, fields = {}) => Object.assign(new Error(message), fields);

// Stored settings of one test must not reach the next. The console is silenced because the run
// logs each batch and each failure, and many tests fail on purpose.
beforeEach(() => {
  localStorage.clear();
  vi.spyOn(console, 'info').mockImplementation(() => {});
  vi.spyOn(console, 'error').mockImplementation(() => {});
});

/**
 * Opens an editor with the generation feature on it and a bridge that answers every generation at
 * once. Saves are the exception: they wait in page.saves until a test answers them, which lets it
 * look at the page in between. What a test passes as api replaces the defaults.
 */
function open(items: AssetRecord[], api: Partial<WorkspaceApi> = {}) {
  // Does nothing until the feature registers its listener, which then takes this place.
  let tell = (_status: { assetPath: string; state: string }) => {};
  let tellElsewhere = (_status: GenerationElsewhere) => {};
  const reports: unknown[] = [];
  const page = openEditor(items, {
    generateAiMetadata: async (asset) => resultFor(asset),
    reportAiGenerationTiming: async (_job, { outcome }) => {
      reports.push(outcome);
      return { ok: true };
    },
    reportAiBatchTiming: async () => ({}),
    getAiGenerationHistory: async () => ({ newest: [], count: 0, credits: 0 }),
    onAiGenerationStatus: (listener) => {
      tell = listener;
      return () => {};
    },
    getGenerationsElsewhere: async () => [],
    onGenerationElsewhere: (listener) => {
      tellElsewhere = listener;
      return () => {};
    },
    getAppPreference: async () => null,
    saveAppPreference: async () => true,
    ...api,
  });
  // Must be in the document before initialize(): the controls look up the summary line once, when
  // they are made.
  document.body.insertAdjacentHTML(
    'beforeend',
    '<section id="settings-page"></section><p id="metadata-generation-summary"></p>',
  );
  const { context, metadata } = page;
  // Says yes to every question, since a run that would overwrite words ends without an answer.
  context.extensions.confirmTranslated = async () => true;
  context.extensions.applyGeneratedMetadataToAsset = metadata.applyGeneratedMetadataToAsset;
  initialize(context);
  // The cast hides a null for an element that is missing, so a test that waits for one must check
  // for it.
  const find = <E extends HTMLElement = HTMLElement>(selector: string) => document.querySelector<E>(selector) as E;
  return {
    ...page,
    find,
    reports,
    // Wrapped in a function because the listener is replaced later; passing it directly would hand
    // out the empty one.
    tell: (assetPath: string, state: string) => tell({ assetPath, state }),
    tellElsewhere: (status: GenerationElsewhere) => tellElsewhere(status),
    generate: () => find('.generate-metadata-button').click(),
    feedback: () => find('.metadata-generate-feedback').textContent,
    // Setting a value by script fires no event, so the change is sent by hand.
    choose(value: string) {
      find<HTMLSelectElement>('#ai-source-select').value = value;
      find('#ai-source-select').dispatchEvent(new Event('change'));
    },
  };
}

test('the server is told that a result may go only after it has been saved', async () => {
  const page = open([photo('a.jpg'), photo('b.jpg')]);
  page.select(0);
  page.generate();
  // The save has been asked for but not answered, so the result is there and not yet stored. Until
  // then nothing is reported and the form stays locked.
  await vi.waitFor(() => expect(page.saves).toHaveLength(1));
  expect([page.reports, page.find<HTMLTextAreaElement>('#title-input').disabled]).toEqual([[], true]);
  // "completed" from the main process means that the result has come; the button must still speak
  // of saving.
  page.tell('/p/a.jpg', 'completed');
  await vi.waitFor(() => expect(page.find('.generate-metadata-button').textContent).toBe('Saving metadata…'));
  page.saves[0]?.answer();
  await vi.waitFor(() => expect(page.reports).toEqual(['completed']));
  await vi.waitFor(() => expect(page.find<HTMLTextAreaElement>('#title-input').disabled).toBe(false));
  expect(page.find<HTMLTextAreaElement>('#title-input').value).toBe('Written for /p/a.jpg');

  // The asset has words by now, so this click goes through the question, too.
  page.generate();
  await vi.waitFor(() => expect(page.saves).toHaveLength(2));
  page.saves[1]?.answer({ ok: false, error: 'disk full' });
  // The reports add up over both runs; a save that fails is reported as well, under another
  // outcome.
  await vi.waitFor(() => expect(page.reports).toEqual(['completed', 'local_save_failed']));
  await vi.waitFor(() => expect(page.feedback()).toContain('disk full'));
});

test('written words stay when only the file cannot take them yet', async () => {
  const page = open([photo('a.jpg', { title: 'Mine' })]);
  page.select(0);
  page.generate();
  await vi.waitFor(() => expect(page.saves).toHaveLength(1));
  // The answer is not ok, yet databaseSaved counts: the outcome is "completed" and the new words
  // stay.
  page.saves[0]?.answer({ ok: false, databaseSaved: true, error: 'Its disk is full.' });
  await vi.waitFor(() => expect(page.reports).toEqual(['completed']));
  expect(page.find<HTMLTextAreaElement>('#title-input').value).toBe('Written for /p/a.jpg');
  // A page that closes would send what it holds in place of them.
  expect(page.context.state.assets.items[0]?.metadata?.title).toBe('Written for /p/a.jpg');
});

test('a photo that another window lets write is locked, and keeps the words when that window has closed', async () => {
  const page = open([photo('a.jpg')]);
  const [asset] = page.context.state.assets.items as [AssetRecord];
  const title = page.find<HTMLTextAreaElement>('#title-input');
  page.select(0);
  // The state is marked as being elsewhere, and locks the form just as a generation of this window
  // does.
  page.tellElsewhere({ assetPath: asset.path, state: 'processing' });
  await vi.waitFor(() => expect(page.find('.generate-metadata-button').textContent).toBe('Processing…'));
  expect(title.disabled).toBe(true);
  // The end comes with a result that nobody has taken. This window must save and report it, though
  // it did not ask for it.
  page.tellElsewhere({ assetPath: asset.path, state: 'ended', orphan: { asset, result: resultFor(asset) } });
  await vi.waitFor(() => expect(page.saves).toHaveLength(1));
  page.saves[0]?.answer();
  await vi.waitFor(() => expect(page.reports).toEqual(['completed']));
  await vi.waitFor(() => expect(title.disabled).toBe(false));
  expect(title.value).toBe('Written for /p/a.jpg');
});

// Three ways to fail. A plain refusal is free. One that may be charged is not called free. A
// stopped item is not marked as free on the button either, because that mark needs the status
// "error"; its text counts both selected photos.
test.each([
  [refusal('no credits left'), 'true', 'no credits left'],
  [refusal('Unable to reach Ferlane.', { mayBeCharged: true }), 'false', 'Unable to reach Ferlane.'],
  [refusal('Batch stopped: no', { code: 'batch_stopped' }), 'false', 'Batch stopped: no · 2 items not submitted.'],
])('after "%s" the page says that nothing was charged only when that is certain', async (error, isFree, text) => {
  const page = open([photo('a.jpg'), photo('b.jpg')], { generateAiMetadata: async () => Promise.reject(error) });
  page.select(0, 1);
  page.generate();
  await vi.waitFor(() => expect(page.find('.generate-metadata-button').ariaBusy ?? 'false').toBe('false'));
  await vi.waitFor(() => expect(page.find('.generate-metadata-button').dataset.generationError).toBe(isFree));
  await vi.waitFor(() => expect(page.feedback()).toBe(text));
  // No result has come, so there is no outcome to report for a generation.
  expect(page.reports).toEqual([]);
});

// The listed record says that its details are missing, and inspectAsset supplies the title and the
// location. The request must carry the location, and the title must lead to a question.
test('a photo whose details are not read yet is generated with them, and asked about', async () => {
  const details = photo('a.jpg', { title: 'Mine', location: 'Porto' });
  const confirmTranslated = vi.fn(async () => true);
  const generateAiMetadata = vi.fn(async (asset: AssetRecord) => resultFor(asset));
  const page = open([{ ...photo('a.jpg'), detailsLoaded: false }], {
    inspectAsset: async () => details,
    generateAiMetadata,
  });
  page.context.extensions.confirmTranslated = confirmTranslated;
  page.select(0);
  page.generate();
  await vi.waitFor(() => expect(generateAiMetadata).toHaveBeenCalled());
  expect(generateAiMetadata.mock.calls[0]?.[0].metadata).toMatchObject({ location: 'Porto' });
  // Once for the click, though the details are loaded in between.
  expect(confirmTranslated).toHaveBeenCalledOnce();
});

test('a vector’s own locked field stays as it is when its photo’s form is locked and opened', async () => {
  // The promise never settles, so b.jpg stays locked through all the steps below.
  const page = open([photo('a.svg'), photo('b.jpg')], { generateAiMetadata: () => new Promise(() => {}) });
  const illustration = () => page.find<HTMLInputElement>('#illustration-input').disabled;
  page.select(1);
  page.generate();
  await vi.waitFor(() => expect(illustration()).toBe(true));
  // Rendering unlocks the form for a moment; the lock must be back afterwards.
  page.context.actions.renderInspector();
  expect(illustration()).toBe(true);
  page.select(0);
  // The vector is not being generated: its title is open, and only the field that it locks itself
  // is disabled. Unlocking for the photo must not have opened that one.
  expect([illustration(), page.find<HTMLInputElement>('#title-input').disabled]).toEqual([true, false]);
  page.select(1);
  expect(illustration()).toBe(true);
});

// a.jpg takes its settings from the preset and b.jpg from the global ones.
test('settings come from a preset, the asset or all assets, and are copied when the asset gets its own', async () => {
  const preset = { id: 'p', name: 'Sea', settings: { keywordMax: 20 } };
  const used: Partial<AiSettings>[] = [];
  const page = open([photo('a.jpg', { aiPresetId: 'p' }), photo('b.jpg')], {
    // Every key but that of the presets gets { keywordMin: 12 }, which thereby becomes the global
    // setting.
    getAppPreference: async (key) => (key === 'aiSettingsPresets' ? [preset] : { keywordMin: 12 }),
    generateAiMetadata: async (asset, settings = {}) => {
      used.push(settings);
      return resultFor(asset);
    },
  });
  const select = page.find<HTMLSelectElement>('#ai-source-select');
  await vi.waitFor(() => expect([...select.options].map(({ text }) => text)).toEqual(['Global', 'Custom', 'Sea']));
  page.select(0, 1);
  expect([select.value, page.find('.ai-source-name').textContent]).toEqual(['mixed', 'Using: Mixed settings']);
  page.generate();
  // The preset names only the maximum of 20, and its minimum is 10, not the global 12: what a
  // preset leaves out is not filled from the global settings. b.jpg has the global 12 and the
  // default 50.
  await vi.waitFor(() =>
    expect(used.map((one) => [one.keywordMin, one.keywordMax])).toEqual([
      [10, 20],
      [12, 50],
    ]),
  );

  page.select(0);
  page.choose('custom');
  const { aiPresetId, aiSettings } = page.context.state.assets.items[0]?.metadata ?? {};
  // The link to the preset is gone, but its maximum of 20 has been copied into the asset's own
  // settings.
  expect([aiPresetId, aiSettings?.keywordMax]).toEqual([undefined, 20]);
  const language = page.find<HTMLSelectElement>('.ai-asset-settings-form [data-ai-setting=language]');
  language.value = 'Dutch';
  language.dispatchEvent(new Event('change', { bubbles: true }));
  // Changing one field keeps the others that were copied.
  expect(page.context.state.assets.items[0]?.metadata?.aiSettings).toMatchObject({ language: 'Dutch', keywordMax: 20 });
  // A letter that is typed and taken back changes nothing.
  language.dispatchEvent(new Event('input', { bubbles: true }));
  page.choose('global');
  // Leaving the asset must not bring its own settings back after "global" has removed them.
  page.select(1);
  expect(page.context.state.assets.items[0]?.metadata?.aiSettings).toBeUndefined();
});

// The library refuses every save here, while preferences can still be saved. Choosing a source,
// saving a preset and changing the asset's own settings must each tell of it in their own line.
test('settings that the library does not take are not called saved', async () => {
  const preset = { id: 'p', name: 'Sea', settings: {} };
  const page = open([photo('a.jpg')], {
    getAppPreference: async (key) => (key === 'aiSettingsPresets' ? [preset] : null),
    saveAssetState: async () => false,
  });
  await vi.waitFor(() => expect(page.find('[data-preset=p]')).not.toBeNull());
  page.select(0);
  page.choose('preset:p');
  const says = (selector: string, text: string) => vi.waitFor(() => expect(page.find(selector).textContent).toBe(text));
  await says('.ai-source-status', 'Could not save AI settings source: Database save failed');

  page.find('[data-preset=p]').click();
  page.find('.ai-preset-settings-form [data-ai-setting=generateGetty]').click();
  page.find('.ai-preset-editor header .primary').click();
  // The preset itself is saved, as a preference; only the asset linked to it could not be updated,
  // and the message keeps the two apart.
  await says('.ai-preset-status', 'Saved “Sea”, but could not update every linked asset.');

  page.choose('custom');
  const language = page.find<HTMLSelectElement>('.ai-asset-settings-form [data-ai-setting=language]');
  language.value = 'Dutch';
  language.dispatchEvent(new Event('change', { bubbles: true }));
  await says('.ai-asset-settings-form .ai-settings-message', 'Could not save settings: Database save failed');
});

// Of three photos, a.jpg is saved, b.jpg gets another title while its request runs, and c.jpg is
// held as if at work. So two take part and one of them completes.
test('Getty keywords are created for all selected assets but those at work, and words changed meanwhile stay', async () => {
  const items = ['a.jpg', 'b.jpg', 'c.jpg'].map((name) => photo(name, { title: name }));
  const said: string[] = [];
  const page = open(items, {
    generateAiMetadata: async (asset, settings) => {
      expect(settings).toMatchObject({ generateGetty: true, generationMode: 'getty' });
      // Changes the record during the request, after the words to compare with have been taken.
      if (asset.name === 'b.jpg') Object.assign(items[1]?.metadata ?? {}, { title: 'Mine' });
      const gettyKeywordMappings = [{ keyword: 'Sea', dictionaryKeywordId: 7 }];
      return resultFor(asset, { title: asset.name, gettyOnly: true, gettyKeywordMappings, keywords: undefined });
    },
  });
  const button = document.createElement('button');
  page.context.extensions.gettyCreation = {
    // Stands in for the Getty panel: a click on this button starts the run.
    createWith(run) {
      button.addEventListener('click', run);
      return button;
    },
    say: (text) => void said.push(text),
    metadataNow: ({ metadata = {} }) => metadata,
  };
  gettyCreation.initialize(page.context);
  page.select(0, 1, 2);
  // Holding the asset makes it count as generating, so the run passes it over.
  const release = page.context.extensions.holdAssetForGeneration?.(items[2] as AssetRecord);
  button.click();
  // Just one save is expected, since the result for b.jpg must not be applied.
  await vi.waitFor(() => expect(page.saves).toHaveLength(1));
  page.saves[0]?.answer();
  await vi.waitFor(() => expect(button.disabled).toBe(false));
  expect(said.at(-1)).toBe(
    '1/2 assets completed. b.jpg: Metadata changed during generation (title). The result was retained on the server; existing metadata was preserved.',
  );
  // The keywords come from the mappings; the result itself carries no plain keywords.
  expect(page.context.state.assets.items[0]?.metadata?.gettyKeywords).toEqual(['Sea']);
  release?.();
});

test('a photo counts as failed only until it has words', async () => {
  // One is taken for each request: the first two fail, and later ones succeed because the list is
  // empty.
  const answers = [() => Promise.reject(refusal('busy')), () => Promise.reject(refusal('busy'))];
  const page = open([photo('a.jpg'), photo('b.jpg')], {
    generateAiMetadata: async (asset) => (answers.pop() ?? (() => resultFor(asset)))(),
  });
  const failures = () => {
    // A hidden button may still hold its last text, so hidden counts as no failures.
    const { hidden, textContent } = page.find('.generation-failures');
    return hidden ? '' : textContent;
  };
  page.select(0, 1);
  page.generate();
  await vi.waitFor(() => expect(failures()).toBe('Generation failed: 2'));

  page.select(0);
  page.generate();
  await vi.waitFor(() => expect(page.saves).toHaveLength(1));
  page.saves[0]?.answer();
  // Success replaces the state of a.jpg, and b.jpg alone is left.
  await vi.waitFor(() => expect(failures()).toBe('Generation failed: 1'));

  page.select(1);
  // The state of b.jpg stays an error, but its title now differs from the one noted at the start,
  // which takes it out of the count.
  page.type('title-input', 'Written by hand');
  page.leave();
  await vi.waitFor(() => expect(page.saves).toHaveLength(2));
  page.saves[1]?.answer();
  await vi.waitFor(() => expect(failures()).toBe(''));
});
