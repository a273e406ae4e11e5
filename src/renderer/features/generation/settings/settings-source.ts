import type { AssetRecord } from '../../../../shared/records/asset.ts';
import type { AiSettings } from '../../../../shared/records/generation.ts';
import { ui } from '../../../../shared/ui.ts';
import type { WorkspaceContext } from '../../../runtime/context.ts';
import { activeAsset } from '../../../state/selected-assets.ts';
import { normalizeSettings } from './ai-settings.ts';
import type { GlobalSettings } from './global-settings.ts';
import type { AiPreset } from './preset-records.ts';
import type { Presets } from './presets.ts';
import { readForm } from './setting-controls.ts';
import type { SettingsForm } from './settings-form.ts';

/** Where an asset's settings come from; `value` names it in the lists of sources. */
export interface AiSettingsSource {
  type: 'preset' | 'custom' | 'global';
  preset?: AiPreset;
  value: string;
  name: string;
}

export interface SettingsSources {
  sourceForAsset(asset: AssetRecord): AiSettingsSource;
  /** What is stored for the asset, its preset or all assets. */
  storedSettings(asset: AssetRecord): Readonly<Record<string, unknown>>;
  /**
   * Answers what applies to an asset now, with what the forms hold and could not be stored. For hundreds of assets they
   * are read once: ask it only while nobody can have changed them.
   */
  readAiSettings(): (asset: AssetRecord) => AiSettings;
}

export const GLOBAL: AiSettingsSource = { type: 'global', value: 'global', name: ui('Global') };
export const CUSTOM: AiSettingsSource = { type: 'custom', value: 'custom', name: ui('Custom') };

export const presetSource = (preset: AiPreset): AiSettingsSource => ({
  type: 'preset',
  preset,
  value: `preset:${preset.id}`,
  name: preset.name,
});

interface Parts {
  presets: Presets;
  global: GlobalSettings;
  assetForm: SettingsForm;
}

/** A preset comes before settings of the asset's own, these before the global ones. A preset that is gone is passed over. */
export function createSettingsSources(
  { state }: Pick<WorkspaceContext, 'state'>,
  { presets, global, assetForm }: Parts,
): SettingsSources {
  function sourceForAsset({ metadata }: AssetRecord): AiSettingsSource {
    const preset = presets.find(metadata?.aiPresetId);
    if (preset) return presetSource(preset);
    return metadata?.aiSettings ? CUSTOM : GLOBAL;
  }

  const isInForm = (asset: AssetRecord) => state.selection.indexes.size < 2 && activeAsset(state) === asset;

  return {
    sourceForAsset,
    storedSettings(asset) {
      const { type, preset } = sourceForAsset(asset);
      if (preset) return preset.settings;
      return type === 'custom' ? (asset.metadata?.aiSettings ?? {}) : global.current();
    },
    readAiSettings() {
      const globalSettings = normalizeSettings(readForm(global.form.node));
      return (asset) => {
        const { type, preset } = sourceForAsset(asset);
        if (preset) return normalizeSettings(preset.settings);
        if (type === 'global') return { ...globalSettings };
        return normalizeSettings(isInForm(asset) ? readForm(assetForm.node) : asset.metadata?.aiSettings);
      };
    },
  };
}
