/*
 * Two lists, a full one and a small one, show where the settings of the current targets come from
 * and let the user change it. `refreshAiSource` brings both lists, the name and the status line in
 * step with the targets. A choice in either list ends up in `choose`, which writes a patch for
 * each target, reports the change through `onChange` and then says how it went. `shownOptions` and
 * `shownTargets` remember what was last drawn, so that unchanged options are left alone and a late
 * answer is not shown for another selection.
 */
import type { AssetRecord } from '../../../../shared/records/asset.ts';
import { ui } from '../../../../shared/ui.ts';
import type { WorkspaceContext } from '../../../runtime/context.ts';
import { element, setText } from '../../../runtime/elements.ts';
import { type AssetKey, assetKey } from '../../../runtime/keys.ts';
import type { MetadataPatch } from '../../metadata/types.ts';
import { normalizeSettings } from './ai-settings.ts';
import type { Presets } from './presets.ts';
import { type AiSettingsSource, CUSTOM, GLOBAL, presetSource, type SettingsSources } from './settings-source.ts';

/**
 * Stands for targets with different sources. It can be shown but not chosen: its option is
 * disabled, and `choose` does not know it.
 */
const MIXED: Pick<AiSettingsSource, 'value' | 'name'> = { value: 'mixed', name: ui('Mixed settings') };

interface Parts {
  presets: Presets;
  sources: SettingsSources;
  targets(): AssetRecord[];
  /** The targets have other settings now. */
  onChange(): void;
  openSettings(): void;
}

export interface SourceSelectors {
  /** "Using: …", the labelled list and a line that says what became of a choice. */
  row: HTMLElement;
  /** The same list, small enough for the row of the "Generate metadata" button. */
  quickSelect: HTMLSelectElement;
  refreshAiSource(): void;
}

/** Lets the user choose where the settings of the selected assets come from. */
export function createSourceSelectors({ bindings }: WorkspaceContext, parts: Parts): SourceSelectors {
  const { presets, sources, targets, onChange, openSettings } = parts;
  const list = (id: string) => element('select', { id, 'aria-label': ui('AI settings source') });
  const select = list('ai-source-select');
  const quickSelect = list('ai-source-quick-select');
  const name = element('b', {}, GLOBAL.name);
  const status = element('p', { className: 'ai-source-status caption', role: 'status', 'aria-live': 'polite' });
  const row = element(
    'div',
    { className: 'ai-source-row' },
    element('p', { className: 'ai-source-name' }, ui('Using: '), name),
    element(
      'label',
      { className: 'field' },
      element('span', { className: 'field-label-text' }, ui('Settings source')),
      select,
    ),
    status,
  );
  let shownOptions = '';
  let shownTargets: readonly AssetKey[] = [];

  // A preset's name is the user's own wording, so it is marked as not to be translated.
  function optionOf({ value, name: text, preset }: Partial<AiSettingsSource> & typeof MIXED): HTMLOptionElement {
    return element('option', { value, disabled: value === MIXED.value, translate: preset ? 'no' : 'yes' }, text);
  }

  function refreshOptions(isMixed: boolean): void {
    const options = [...(isMixed ? [MIXED] : []), GLOBAL, CUSTOM, ...presets.list().map(presetSource)];
    // The values and names together are the key: a renamed, added or removed preset rebuilds both
    // lists, as does a change between mixed and not mixed. Otherwise the option elements stay as
    // they are.
    const text = JSON.stringify(options.map((option) => [option.value, option.name]));
    if (text === shownOptions) return;
    shownOptions = text;
    for (const one of [select, quickSelect]) one.replaceChildren(...options.map(optionOf));
  }

  function refreshAiSource(): void {
    const assets = targets();
    const keys = assets.map(assetKey);
    const isSame = keys.length === shownTargets.length && keys.every((key, place) => key === shownTargets[place]);
    // A new array is stored only when the targets differ, so `choose` can tell by identity alone
    // that the selection has moved on.
    if (!isSame) shownTargets = keys;
    // With no targets, `first` falls back to the global source and `others` is empty, so nothing
    // counts as mixed.
    const [first = GLOBAL, ...others] = assets.map(sources.sourceForAsset);
    const isMixed = others.some(({ value }) => value !== first.value);
    const source = isMixed ? MIXED : first;
    // What it says of the last choice no longer holds.
    if (!isSame || source.value !== select.value) setText(status, '');
    // The options come before the values below, since a select cannot take a value for which it
    // has no option. The comparison above has to come earlier still, as replacing the options
    // changes what the list has selected.
    refreshOptions(isMixed);
    for (const one of [select, quickSelect]) {
      one.value = source.value;
      one.disabled = assets.length === 0;
    }
    setText(name, assets.length === 0 ? ui('No asset selected') : source.name);
    name.translate = isMixed || assets.length === 0 || first.type !== 'preset';
  }

  async function choose(): Promise<void> {
    // Finds nothing if the chosen preset has been removed since the list was drawn. The lists are
    // then drawn afresh and no asset is touched.
    const chosen = [GLOBAL, CUSTOM, ...presets.list().map(presetSource)].find(({ value }) => value === select.value);
    const assets = targets();
    if (!chosen) {
      refreshAiSource();
      return;
    }
    const changing = bindings.changeAssets(assets.map(assetKey), (asset) => settingsFrom(chosen, asset), {
      inLibraryOnly: true,
    });
    // Called without waiting, so that targets whose details are already at hand show their new
    // source at once.
    onChange();
    const { failed } = await changing;
    // Assets whose details had to be read first have changed only now.
    onChange();
    const shown = shownTargets;
    const hasFailed = (await failed).size > 0;
    // The line speaks of other assets by now, or of another choice.
    if (shown !== shownTargets || select.value !== chosen.value) return;
    const count = assets.length;
    const done = count > 1 ? ui`${count} assets now use ${chosen.name}.` : ui`Using ${chosen.name}.`;
    setText(status, hasFailed ? ui`Could not save AI settings source: ${ui('Database save failed')}` : done);
  }

  function settingsFrom({ type, preset }: AiSettingsSource, asset: AssetRecord): MetadataPatch {
    // The preset's settings are stored next to its id. The id decides as long as the preset
    // exists; once it is gone, the asset keeps this copy as custom settings.
    if (preset) return { aiPresetId: preset.id, aiSettings: normalizeSettings(preset.settings) };
    // Custom settings start from what applies to the asset now: one that followed a preset gets a
    // copy of that preset's settings, one that followed the global settings a copy of those. For
    // the global source both fields are cleared.
    const aiSettings = type === 'custom' ? normalizeSettings(sources.storedSettings(asset)) : undefined;
    return { aiPresetId: undefined, aiSettings };
  }

  select.addEventListener('change', () => void choose());
  quickSelect.addEventListener('change', () => {
    select.value = quickSelect.value;
    // Setting a value from code fires no event, so one is sent by hand. The small list thus takes
    // the same path through `choose` as the full one.
    select.dispatchEvent(new Event('change', { bubbles: true }));
    if (select.value === CUSTOM.value) openSettings();
  });
  return { row, quickSelect, refreshAiSource };
}
