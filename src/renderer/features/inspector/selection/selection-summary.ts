/*
 * Makes an inspector that is already drawn for the active asset speak for a whole selection. Each
 * value is read from the assets through a reader function, and isUniform decides whether the first
 * asset's value may stand for all of them. Texts are written again through `marks.text`, with null
 * where the assets differ; form controls are touched only where they differ and otherwise keep
 * what the earlier rendering put there. So the active asset has to be rendered before
 * showSelection runs.
 */
import type { AssetRecord } from '../../../../shared/records/asset.ts';
import { ui } from '../../../../shared/ui.ts';
import { isVectorIllustrationAsset } from '../../../runtime/asset-facts.ts';
import { assetSettingControls, globalSettings, settingOf } from '../../generation/settings/setting-controls.ts';
import { controlById } from '../../metadata/form/form-controls.ts';
import { FORM_FIELDS } from '../../metadata/form/form-fields.ts';
import { nameElement, technicalLine } from '../asset-heading.ts';
import { TECHNICAL_DETAILS } from '../technical-card.ts';
import { shownTechnicalRows } from '../technical-rows.ts';
import type { MixedMarks } from './mixed-marks.ts';
import { isUniform } from './shared-values.ts';

type Read = (asset: AssetRecord) => string;

/** Shows what the selected assets have in common, over the rendering of the active one. */
export function showSelection(marks: MixedMarks, assets: readonly AssetRecord[]): void {
  const [first] = assets;
  // An empty selection changes nothing: isUniform counts it as uniform, and there would be no
  // asset to read from.
  if (!first) return;
  const showShared = (host: HTMLElement | null, read: Read) =>
    marks.text(host, isUniform(assets, read) ? read(first) : null);

  showHeading(marks, assets.length);
  showShared(document.getElementById('preview-type'), (asset) => (asset.isVideo ? ui('VIDEO') : asset.type));
  showShared(document.getElementById('technical-line'), technicalLine);
  showFields(marks, assets);
  for (const [id, read] of Object.entries(TECHNICAL_DETAILS)) {
    showShared(document.getElementById(id), read);
  }
  // The rows are found in the page, so only measures drawn for the active asset are compared.
  for (const { value, read } of shownTechnicalRows()) showShared(value, read);
  showAiSettings(marks, assets);
}

function showHeading(marks: MixedMarks, count: number): void {
  const name = nameElement();
  marks.text(name, ui`${count} assets selected`);
  // There is no one file to rename or to complain of.
  if (name) Object.assign(name, { translate: true, ondblclick: null });
  name?.classList.remove('filename-invalid');
  for (const id of ['filename-status', 'upload-date-line']) document.getElementById(id)?.setAttribute('hidden', '');
}

function showFields(marks: MixedMarks, assets: readonly AssetRecord[]): void {
  for (const { id, name, shown } of FORM_FIELDS) {
    const control = controlById(id);
    // A checkbox is compared by its field's `shown`, any other control by the raw metadata value.
    const read = control?.type === 'checkbox' ? shown : ({ metadata }: AssetRecord) => metadata?.[name];
    if (control && !isUniform(assets, read)) marks.control(control);
  }
  const illustration = controlById('illustration-input');
  // One asset of another kind is enough to keep the box usable.
  if (illustration) illustration.disabled = assets.every(isVectorIllustrationAsset);
}

function showAiSettings(marks: MixedMarks, assets: readonly AssetRecord[]): void {
  const followsGlobal = controlById('ai-use-global');
  // Compares only whether assets have settings of their own, not what these say.
  if (followsGlobal && !isUniform(assets, ({ metadata }) => Boolean(metadata?.aiSettings)))
    marks.control(followsGlobal);
  const settings = globalSettings();
  // An asset's own value wins, and a key it lacks falls back to the global one. So an asset whose
  // own value equals the global value agrees with one that has no settings at all.
  const inForce = (key: string) => (asset: AssetRecord) =>
    (asset.metadata?.aiSettings ?? settings)[key] ?? settings[key];
  for (const control of assetSettingControls()) {
    control.disabled = false;
    if (!isUniform(assets, inForce(settingOf(control)))) marks.control(control);
  }
}
