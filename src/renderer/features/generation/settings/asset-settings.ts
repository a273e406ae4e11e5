import type { AssetRecord } from '../../../../shared/records/asset.ts';
import { ui } from '../../../../shared/ui.ts';
import type { WorkspaceContext } from '../../../runtime/context.ts';
import { element } from '../../../runtime/elements.ts';
import { type AssetKey, assetKey } from '../../../runtime/keys.ts';
import { validate } from './ai-settings.ts';
import { helpButton } from './help-button.ts';
import { readForm } from './setting-controls.ts';
import type { SettingsForm } from './settings-form.ts';
import type { SettingsSources } from './settings-source.ts';

interface Parts {
  form: SettingsForm;
  sources: SettingsSources;
  /** The shown asset has other settings now. */
  onChange(): void;
}

interface AssetSettings {
  tab: HTMLButtonElement;
  panel: HTMLElement;
  renderAssetSettings(asset: AssetRecord | undefined): void;
}

/** The inspector's tab "AI settings": the settings of the shown asset, and whether it has its own. */
export function createAssetSettings({ bindings, state }: WorkspaceContext, parts: Parts): AssetSettings {
  const { form, sources, onChange } = parts;
  const useGlobal = element('input', { type: 'checkbox', id: 'ai-use-global' });
  const tab = element(
    'button',
    { type: 'button', className: 'tab', role: 'tab', 'aria-selected': 'false', dataset: { tab: 'ai-settings' } },
    ui('AI settings'),
  );
  const panel = element(
    'div',
    { id: 'ai-settings-panel', className: 'tab-panel' },
    element(
      'header',
      { className: 'delivery-header' },
      element('h2', {}, ui('AI settings')),
      element('p', {}, ui('Choose global defaults or customize this asset.')),
    ),
    element(
      'label',
      { className: 'check ai-inherit-wrap', hidden: true },
      useGlobal,
      ui('Use global settings'),
      helpButton('inherit', ui('Use global settings')),
    ),
    form.node,
  );
  // With several assets selected, the inspector makes the changes itself, and stops these events.
  const isAlone = () => state.selection.indexes.size < 2;
  /** Whose settings the form holds, where they come from, and whether some of them are on their way into the asset. */
  let owner: AssetKey | null = null;
  let shownSource = '';
  let isEdited = false;

  function persistAssetSettings(): void {
    if (owner === null) return;
    const isGlobal = useGlobal.checked;
    const values = readForm(form.node);
    const problem = isGlobal ? '' : validate(values);
    if (problem) {
      form.showMessage(problem, true);
      return;
    }
    isEdited = false;
    const change = { aiSettings: isGlobal ? undefined : values, aiPresetId: undefined };
    const changed = owner;
    void bindings
      .changeAssets([changed], () => change, { inLibraryOnly: true })
      .then(async ({ failed }) => {
        if ((await failed).size === 0 || owner !== changed) return;
        form.showMessage(ui`Could not save settings: ${ui('Database save failed')}`, true);
      });
    onChange();
  }

  function renderAssetSettings(asset: AssetRecord | undefined): void {
    const stills = form.node.querySelector<HTMLElement>('.ai-video-stills');
    if (stills) stills.hidden = !asset?.isVideo;
    const key = asset ? assetKey(asset) : null;
    const source = asset && sources.sourceForAsset(asset);
    // A source that was chosen since counts more than what was typed before.
    if (isEdited && key === owner && source?.value === shownSource) return;
    if (isEdited && key !== owner) persistAssetSettings();
    isEdited = false;
    owner = key;
    shownSource = source?.value ?? '';
    if (!asset || !source) return;
    const { type, name } = source;
    useGlobal.checked = type === 'global';
    form.fillForm(sources.storedSettings(asset));
    form.enable(type === 'custom');
    const texts = {
      preset: ui`Using preset “${name}”. Choose Custom in the AI workspace to edit independently.`,
      global: ui('Using global defaults.'),
      custom: ui('Custom settings saved for this asset.'),
    };
    // Each of several assets may have other ones.
    form.showMessage(isAlone() ? texts[type] : '');
  }

  // An asset's own settings start as a copy of the global ones: these are in the form until then.
  useGlobal.addEventListener('change', persistAssetSettings);
  form.node.addEventListener('input', () => {
    isEdited = isAlone();
  });
  form.node.addEventListener('change', persistAssetSettings);
  return { tab, panel, renderAssetSettings };
}
