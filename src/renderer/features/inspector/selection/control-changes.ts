import type { AssetRecord } from '../../../../shared/records/asset.ts';
import { isVectorIllustrationAsset } from '../../../runtime/asset-facts.ts';
import { globalSettings, settingOf, settingValue } from '../../generation/settings/setting-controls.ts';
import { withEditorialTitle } from '../../metadata/form/editorial-prefix.ts';
import { controlValue, type FormControl } from '../../metadata/form/form-controls.ts';
import { FORM_FIELDS } from '../../metadata/form/form-fields.ts';
import type { MetadataChange, MetadataPatch } from '../../metadata/types.ts';

/** Fields that say nothing about some files. */
const APPLIES: Partial<Record<string, (asset: AssetRecord) => boolean>> = {
  movement: ({ isVideo }) => isVideo,
  illustration: (asset) => !isVectorIllustrationAsset(asset),
};
/** An editorial title names the place. */
const IN_TITLE = new Set(['editorial', 'location']);

const OTHER_CATEGORY: Partial<Record<string, 'category' | 'category2'>> = {
  category: 'category2',
  category2: 'category',
};

/** Of many assets, some may have the chosen category in the other place: it stands in one only. */
function withoutRepetition({ metadata }: AssetRecord, patch: MetadataPatch, name: string): MetadataPatch {
  const other = OTHER_CATEGORY[name];
  return other && patch[name] && metadata?.[other] === patch[name] ? { ...patch, [other]: '' } : patch;
}

/** What a control of the metadata form says now, for any asset; null for other controls. */
export function fieldChange(control: FormControl): MetadataChange | null {
  const field = FORM_FIELDS.find(({ id }) => id === control.id);
  if (!field) return null;
  const patch: MetadataPatch = { [field.name]: field.stored(controlValue(control)) };
  return (asset) => {
    if (APPLIES[field.name]?.(asset) === false) return null;
    return IN_TITLE.has(field.name) ? withEditorialTitle(asset, patch) : withoutRepetition(asset, patch, field.name);
  };
}

/** The same for the form of an asset's own AI settings; an asset without any starts from the global ones. */
export function settingChange(control: FormControl): MetadataChange | null {
  const settings = globalSettings();
  if (control.id === 'ai-use-global') {
    const own = controlValue(control) === true ? undefined : settings;
    return () => ({ aiSettings: own, aiPresetId: undefined });
  }
  if (!control.closest('.ai-asset-settings-form') || !settingOf(control)) return null;
  const changed = { [settingOf(control)]: settingValue(control) };
  return ({ metadata }) => ({
    aiSettings: { ...(metadata?.aiSettings ?? settings), ...changed },
    aiPresetId: undefined,
  });
}
