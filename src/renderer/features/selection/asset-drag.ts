import type { AssetRecord } from '../../../shared/records/asset.ts';
import { element } from '../../runtime/elements.ts';
import { selectedAssets } from '../../state/selected-assets.ts';
import type { WorkspaceState } from '../../state/workspace-state.ts';

/** Of the picture beside the pointer, in pixels and in widths for each height. */
const HEIGHT = 56;
const NARROWEST = 0.6;
const WIDEST = 1.7;

/** The selected assets that have a file, which can be moved. */
export function selectedFiles(state: Pick<WorkspaceState, 'assets' | 'selection'>): AssetRecord[] {
  return selectedAssets(state).filter(({ path }) => path);
}

/** Fills the drag with the selected assets; one without any file is refused. */
export function dragSelectedAssets(
  state: Pick<WorkspaceState, 'assets' | 'selection' | 'workspace'>,
  event: DragEvent,
): void {
  const { workspace } = state;
  const dragged = selectedFiles(state);
  workspace.draggedAssetPaths = dragged.map(({ path }) => path);
  const { dataTransfer } = event;
  if (dragged.length === 0 || !dataTransfer) {
    event.preventDefault();
    return;
  }
  dataTransfer.effectAllowed = 'move';
  dataTransfer.setData('application/x-asset-paths', JSON.stringify(workspace.draggedAssetPaths));
  dataTransfer.setData('text/plain', dragged.map(({ name }) => name).join(', '));
  showDragPicture(dataTransfer, event.target, dragged.length);
}

/** A small picture of the asset under the pointer, with the number of all that follow it. */
function showDragPicture(transfer: DataTransfer, source: EventTarget | null, count: number): void {
  const image = source instanceof Element ? source.querySelector('img') : null;
  const picture = element(
    'div',
    { className: 'drag-picture' },
    image?.naturalWidth ? smallCopy(image) : null,
    count > 1 && element('span', { translate: 'no' }, String(count)),
  );
  document.body.append(picture);
  transfer.setDragImage(picture, -12, -12);
  // It has to stand in the page only while the browser takes its likeness.
  setTimeout(() => picture.remove());
}

/** Painted at once: another image element would still be empty when the browser takes its likeness. */
function smallCopy(image: HTMLImageElement): HTMLCanvasElement {
  const { naturalWidth, naturalHeight } = image;
  const ratio = Math.min(WIDEST, Math.max(NARROWEST, naturalWidth / naturalHeight));
  const [width, height] = [Math.round(HEIGHT * ratio), HEIGHT];
  const copy = element('canvas', { width: width * devicePixelRatio, height: height * devicePixelRatio });
  copy.style.width = `${width}px`;
  // Very long pictures show their middle.
  const scale = Math.max(copy.width / naturalWidth, copy.height / naturalHeight);
  const [drawnWidth, drawnHeight] = [naturalWidth * scale, naturalHeight * scale];
  const place = [(copy.width - drawnWidth) / 2, (copy.height - drawnHeight) / 2] as const;
  copy.getContext('2d')?.drawImage(image, ...place, drawnWidth, drawnHeight);
  return copy;
}
