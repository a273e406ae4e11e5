import type { AssetRecord } from '../../../../shared/records/asset.ts';
import { ui } from '../../../../shared/ui.ts';
import { copiedValue, DELIVERY_DETAILS, labelFor } from '../../metadata/copied-metadata.ts';
import { isUniform } from './shared-values.ts';

/** Inside a sentence. */
const LABELS: Readonly<Record<string, string>> = { title: ui('title'), description: ui('description') };

/** Only what all selected assets share can be copied from them. */
export function showCopyAvailability(inspector: Element, assets: readonly AssetRecord[]): void {
  const isShared = (field: string) => isUniform(assets, (asset) => copiedValue(asset, field));
  for (const button of inspector.querySelectorAll<HTMLButtonElement>('[data-copy-field-button]')) {
    const field = button.dataset.copyFieldButton ?? '';
    show(button, LABELS[field] ?? labelFor([field]), isShared(field));
  }
  const details = inspector.querySelector<HTMLButtonElement>('#copy-delivery-details');
  if (details) show(details, ui('delivery details'), DELIVERY_DETAILS.every(isShared));
}

function show(button: HTMLButtonElement, label: string, isAvailable: boolean): void {
  const title = isAvailable ? ui`Copy ${label}` : ui`Unavailable: selected assets have different ${label}`;
  if (button.disabled === isAvailable) button.disabled = !isAvailable;
  if (button.title === title) return;
  button.title = title;
  button.setAttribute('aria-label', title);
}
