import type { WorkspaceContext } from '../../../runtime/context.ts';
import { element } from '../../../runtime/elements.ts';
import type { GalleryController } from '../../gallery/types.ts';
import { leaveFilm } from '../../gallery/viewer/viewer-dialog.ts';

/** The dialog in which the gallery shows one asset at full size. Closing it releases the file. */
export function createOriginalViewer(
  { state }: Pick<WorkspaceContext, 'state'>,
  deps: Pick<GalleryController, 'exitActiveFullscreen'>,
): HTMLDialogElement {
  const dialog = element('dialog', { className: 'original-viewer' });
  dialog.addEventListener('click', ({ target }) => {
    if (target === dialog) dialog.close();
  });
  // The buttons beside a photo are for the mouse: Tab would lead out of the page, where no other key works.
  dialog.addEventListener('keydown', (event) => {
    if (event.key === 'Tab' && !dialog.querySelector('video')) event.preventDefault();
  });
  dialog.addEventListener('close', () => {
    state.inspector.originalImageFitObserver?.disconnect();
    state.inspector.originalImageFitObserver = null;
    if (dialog.contains(document.fullscreenElement)) deps.exitActiveFullscreen();
    leaveFilm(dialog);
    dialog.replaceChildren();
  });
  document.body.append(dialog);
  return dialog;
}
