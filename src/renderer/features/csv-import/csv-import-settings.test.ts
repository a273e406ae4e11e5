// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import type { WorkspaceApi } from '../../../shared/bridge/workspace.ts';
import { createRendererContext } from '../../runtime/create-context.ts';
import { element } from '../../runtime/elements.ts';
import type { CsvImportConfig } from './config.ts';
import { initialize } from './csv-import-settings.ts';

/**
 * A timer runs after the promise callbacks already waiting, so loading from the mocked api has
 * finished when this resolves.
 */
const settle = () => new Promise((resolve) => setTimeout(resolve));
const panel = () => document.getElementById('settings-panel-csv-import') as HTMLElement;
const find = <E extends HTMLElement = HTMLElement>(selector: string) => panel().querySelector(selector) as E;
const headers = () => [...panel().querySelectorAll('.column-header button')].map(({ textContent }) => textContent);
const press = (target: Element, key: string, altKey = false) =>
  target.dispatchEvent(new KeyboardEvent('keydown', { key, altKey, bubbles: true, cancelable: true }));

/**
 * Builds a fresh panel with the given stored configuration and starts the tab on it. saved() gives
 * the configuration of the latest save, or undefined if there was none.
 */
async function open(stored: Partial<CsvImportConfig> | null) {
  document.body.replaceChildren(element('section', { id: 'settings-panel-csv-import' }));
  const saveAppPreference = vi.fn(async (_key: string, _config: unknown) => true);
  const api = { getAppPreference: async () => stored, saveAppPreference };
  initialize(createRendererContext(api as unknown as WorkspaceApi));
  // Must be read before settle: initialize holds the panel back synchronously, and loading
  // releases it.
  const isHeldBack = panel().hasAttribute('inert');
  await settle();
  const saved = () => saveAppPreference.mock.lastCall?.[1] as CsvImportConfig | undefined;
  return { isHeldBack, saved, saveAppPreference };
}

test('the columns are renamed, moved, added and removed in place, and each change is saved', async () => {
  const { isHeldBack, saved, saveAppPreference } = await open({
    columns: [
      { field: 'filename', header: 'Datei' },
      { field: 'title', header: 'Titel' },
    ],
  });
  // A change made before would save the defaults over the user's own columns.
  expect(isHeldBack).toBe(true);
  expect(panel().hasAttribute('inert')).toBe(false);
  expect(headers()).toEqual(['Datei', 'Titel']);

  const rename = (text: string, key: string) => {
    press(find('[data-key="header-title"]'), 'F2');
    const input = find<HTMLInputElement>('input[data-key="header-title"]');
    input.value = text;
    press(input, key);
  };
  rename('Other', 'Escape');
  rename('  ', 'Enter');
  // Escape discards 'Other', and the blank text is trimmed to nothing, so neither reaches a save.
  expect([headers(), saveAppPreference.mock.calls.length]).toEqual([['Datei', 'Titel'], 0]);
  rename(' Überschrift ', 'Enter');
  expect(saved()?.columns[1]?.header).toBe('Überschrift');

  // The title is already last, so moving it right to index 2 does nothing. Moving it left to 0 is
  // the second save, after the renaming.
  press(find('[data-key="header-title"]'), 'ArrowRight', true);
  press(find('[data-key="header-title"]'), 'ArrowLeft', true);
  expect([headers(), saveAppPreference.mock.calls.length]).toEqual([['Überschrift', 'Datei'], 2]);

  const addColumn = find<HTMLSelectElement>('[aria-label="Add column"]');
  // options[0] is the prompt, so options[1] is the first unused field. Each change adds it and
  // rebuilds the list, until none is left and the select is hidden.
  while (!addColumn.hidden) {
    addColumn.value = addColumn.options[1]?.value ?? '';
    addColumn.dispatchEvent(new Event('change'));
  }
  expect(saved()?.columns).toHaveLength(18);
  // One less than the columns, as the required file name has no such button.
  expect(panel().querySelectorAll('[aria-label^="Remove column"]')).toHaveLength(17);
  // click() from a script does not move the focus, so it is set first, as it would be for a
  // keyboard user.
  find('[aria-label="Remove column City"]').focus();
  find('[aria-label="Remove column City"]').click();
  // With the keyboard the next one can be removed at once.
  expect(document.activeElement?.getAttribute('aria-label')).toMatch('Remove column');
  expect([...addColumn.options].map(({ textContent }) => textContent)).toEqual(['Add column…', 'City']);
});

test('columns read by their order are numbered', async () => {
  // Without stored columns the default ones are shown.
  const { saved } = await open({ ignoreHeader: true });
  expect(headers().slice(0, 2)).toEqual(['Column 1', 'Column 2']);
  press(find('[data-key="header-title"]'), 'F2');
  expect(find('input[data-key]')).toBeNull();
  // Neither loading nor the refused renaming may save anything.
  expect(saved()).toBeUndefined();
});
