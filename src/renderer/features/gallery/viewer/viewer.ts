import type { AssetRecord } from '../../../../shared/records/asset.ts';
import { ui } from '../../../../shared/ui.ts';
import { imageUrl, needsGeneratedImagePreview } from '../../../runtime/asset-facts.ts';
import type { WorkspaceContext } from '../../../runtime/context.ts';
import { element, ownWords } from '../../../runtime/elements.ts';
import { activeAsset } from '../../../state/selected-assets.ts';
import type { GalleryDependencies } from '../dependencies.ts';
import { isHeicAsset } from '../pictures/preview-images.ts';
import type { VideoFallback } from '../pictures/video-fallback.ts';
import { createImageZoom } from './image-zoom.ts';
import { createVideoViewer } from './video-viewer.ts';
import { closeButton, leaveFilm, openViewer } from './viewer-dialog.ts';

const LARGEST_PREVIEW = 3200;

/** Shows the active asset at full size in the page's viewer dialog. */
export function createViewer(
  context: Pick<WorkspaceContext, 'api' | 'state'>,
  deps: Pick<GalleryDependencies, '$' | 'originalViewer' | 'showMoveToast'>,
  fallback: VideoFallback,
) {
  const { api, state } = context;

  function openOriginalAsset(): void {
    const asset = activeAsset(state);
    if (!asset || asset.isVideo) return;
    const dialog = deps.originalViewer;
    const image = element('img', { alt: asset.name, draggable: false });
    const media = element('div', { className: 'original-media' }, image);
    const zoom = createImageZoom(dialog, media, image);
    const source = element('span', { className: 'original-source' }, ui('Original resolution'));
    dialog.classList.remove('zoomed');
    leaveFilm(dialog);
    dialog.replaceChildren(
      element(
        'div',
        { className: 'original-toolbar' },
        ownWords(asset.name, 'original-name'),
        source,
        zoom.controls,
        closeButton(dialog, ui('Close original view')),
      ),
      media,
    );
    state.inspector.originalImageFitObserver?.disconnect();
    state.inspector.originalImageFitObserver = zoom.observer;
    openViewer(dialog, asset);
    void loadPicture(asset, image, dialog, source);
  }

  /** The file itself where the page can decode it, else what the main process renders of it. */
  async function loadPicture(
    asset: AssetRecord,
    image: HTMLImageElement,
    dialog: HTMLDialogElement,
    source: HTMLElement,
  ): Promise<void> {
    const isShown = () => image.isConnected && dialog.open;
    const giveUp = () => {
      if (isShown()) image.replaceWith(element('p', { className: 'original-unavailable' }, unavailableText()));
    };
    const show = async (preview: Promise<string | null>) => {
      const url = await preview.catch(() => null);
      if (!isShown()) return;
      image.onerror = giveUp;
      if (url) image.src = url;
      else giveUp();
    };
    const render = () => {
      source.textContent = ui('Rendered preview');
      return show(api.getDisplayPreview(asset.path, LARGEST_PREVIEW));
    };
    if (needsGeneratedImagePreview(asset)) {
      await render();
    } else if (isHeicAsset(asset)) {
      await show(api.getHeicPreview(asset.path));
    } else {
      image.onerror = () => void render();
      image.src = imageUrl(asset);
    }
  }

  return { openOriginalAsset, ...createVideoViewer(context, deps, fallback) };
}

const unavailableText = () => ui('Preview unavailable. A matching JPG or PNG may help display this vector file.');
