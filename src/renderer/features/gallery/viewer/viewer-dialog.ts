import type { AssetRecord } from '../../../../shared/records/asset.ts';
import { element } from '../../../runtime/elements.ts';
import { assetKey } from '../../../runtime/keys.ts';
import { releaseVideo } from '../pictures/video-fallback.ts';

export function closeButton(dialog: HTMLDialogElement, label: string): HTMLElement {
  const button = element('button', { type: 'button', className: 'icon-btn original-close', 'aria-label': label }, '×');
  button.addEventListener('click', () => dialog.close());
  return button;
}

/** Whoever goes on from a film, or closes it, has given up on it, also while it is still being converted. */
export function leaveFilm(dialog: HTMLDialogElement): void {
  const video = dialog.querySelector('video');
  if (!video) return;
  video.dataset.wantsPlay = 'false';
  releaseVideo(video);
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
