import type { AssetRecord } from '../../../shared/records/asset.ts';
import { element } from '../../runtime/elements.ts';
import { assetKey } from '../../runtime/keys.ts';

export function closeButton(dialog: HTMLDialogElement, label: string): HTMLElement {
  const button = element('button', { type: 'button', className: 'icon-btn original-close', 'aria-label': label }, '×');
  button.addEventListener('click', () => dialog.close());
  return button;
}

/** The dialog itself has the focus, so that the preview key closes it again. */
export function openViewer(dialog: HTMLDialogElement, asset: AssetRecord): void {
  dialog.dataset.asset = assetKey(asset);
  for (const button of dialog.querySelectorAll('button')) {
    button.tabIndex = -1;
    button.addEventListener('focus', () => dialog.focus({ preventScroll: true }));
  }
  if (!dialog.open) dialog.showModal();
  dialog.tabIndex = -1;
  dialog.focus({ preventScroll: true });
}
