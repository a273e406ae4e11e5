import type { AssetRecord } from '../../../../shared/records/asset.ts';
import { trimmedText } from '../../../../shared/rules/text.ts';
import { ui } from '../../../../shared/ui.ts';
import type { WorkspaceContext } from '../../../runtime/context.ts';
import { element } from '../../../runtime/elements.ts';
import { assetKey } from '../../../runtime/keys.ts';
import { activeAsset } from '../../../state/selected-assets.ts';
import { copyableField } from '../form/copyable-field.ts';
import { priceInput } from '../form/price-input.ts';
import { MOVEMENTS, SHOT_SPEEDS } from '../form/video-options.ts';
import { createInferenceHints } from '../generated/inference-hints.ts';

const DEFAULT_CURRENCY = 'USD';

/** Adds prices and what agencies ask about videos. The form fills and reads them. */
export function initialize(context: WorkspaceContext): void {
  const row = document.getElementById('price-video-fields');
  if (!row || !document.getElementById('releases-input')) return;
  const { actions, bindings, extensions, state } = context;
  const fields = createFields();
  row.append(fields.price, fields.multiUse, fields.shotSpeed, fields.movement);

  const hints = createInferenceHints(context, { shotSpeed: fields.shotSpeed, movement: fields.movement });
  extensions.showVideoInferenceHint = hints.show;
  extensions.clearVideoInferenceHint = hints.clear;

  function saveChoice(field: 'shotSpeed' | 'movement'): void {
    const asset = activeAsset(state);
    if (!asset) return;
    hints.clear(asset, [field]);
    if (state.selection.indexes.size <= 1) bindings.saveMetadataForAsset(asset);
  }
  fields.shotSpeed.addEventListener('change', () => saveChoice('shotSpeed'));
  fields.movement.addEventListener('change', () => saveChoice('movement'));

  /** Agencies want to know it of every video. */
  function fillShotSpeed(asset: AssetRecord): void {
    if (!asset.isVideo || !asset.detailsLoaded || trimmedText(asset.metadata?.shotSpeed)) return;
    void bindings.changeAssets([assetKey(asset)], () => ({ shotSpeed: SHOT_SPEEDS[0] ?? '' }), { isDefault: true });
  }

  function render(): void {
    const asset = activeAsset(state);
    if (asset) fillShotSpeed(asset);
    const currency = trimmedText(asset?.metadata?.priceCurrency) || DEFAULT_CURRENCY;
    const priceLabel = fields.price.querySelector('.field-label-text');
    if (priceLabel) priceLabel.textContent = ui`Price (${currency})`;
    fields.multiUse.hidden = !extensions.ferlaneAgencyInclusion?.VideoHive?.enabled;
    fields.shotSpeed.hidden = !asset?.isVideo;
    fields.movement.hidden = !asset?.isVideo;
    hints.sync();
  }

  actions.extend('renderInspector', (previous) => () => {
    previous();
    render();
  });
}

function createFields() {
  const price = priceInput({ id: 'price-input', placeholder: '0.00' });
  price.setAttribute('aria-label', ui('Price in US dollars'));
  const shotSpeeds = SHOT_SPEEDS.map((speed) => element('option', { value: speed }, speed));
  const movements = MOVEMENTS.map((movement) => element('option', { value: movement }, movement));
  return {
    price: copyableField({ label: ui('Price (USD)'), field: 'price', copyTitle: ui('Copy price') }, price),
    multiUse: element(
      'label',
      { className: 'field videohive-multi-use-field' },
      element('span', { className: 'field-label-text' }, ui('Price Multi-use (USD)')),
      priceInput({ id: 'price-multi-use-input', placeholder: '0.00' }),
    ),
    shotSpeed: copyableField(
      { label: ui('Shot speed'), field: 'shotSpeed', copyTitle: ui('Copy shot speed') },
      element('select', { id: 'shot-speed-input' }, ...shotSpeeds),
    ),
    movement: element(
      'label',
      { className: 'field movement-field' },
      element('span', { className: 'field-label-text' }, ui('Movement')),
      element(
        'select',
        { id: 'movement-input' },
        element('option', { value: '' }, ui('Select movement')),
        ...movements,
      ),
    ),
  };
}
