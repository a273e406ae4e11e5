/*
 * Lays a mosaic of thumbnails over the preview while several assets are selected. `render`
 * compares selection and area with what was drawn last and redraws only on a difference; it runs
 * when called and when the container changes its size. A redraw cancels the thumbnail requests
 * still under way before it starts new ones. mosaicLayout decides how many tiles fit and how they
 * are spread over the rows.
 */
import type { AssetRecord } from '../../../../shared/records/asset.ts';
import { ui } from '../../../../shared/ui.ts';
import type { WorkspaceContext } from '../../../runtime/context.ts';
import { element } from '../../../runtime/elements.ts';
import { assetKey } from '../../../runtime/keys.ts';
import { selectedAssets } from '../../../state/selected-assets.ts';
import { mosaicLayout } from './mosaic-layout.ts';

const TILE_SIZE = 480;
/**
 * Used while neither the mosaic nor the preview has a size to measure.
 */
const USUAL_AREA = { width: 300, height: 210 };

interface AssetMosaic {
  /** Covers the preview with the selected assets when they are several. */
  render(): void;
  /** The picture that the asset's tile shows. */
  pictureOf(asset: AssetRecord): string | undefined;
}

export function createAssetMosaic({ api, bindings, state }: WorkspaceContext, preview: HTMLElement): AssetMosaic {
  const container = element('div', {
    className: 'detached-multi-preview',
    'aria-label': ui('Selected asset thumbnails'),
    hidden: true,
  });
  preview.append(container);
  const requests = new Set<string>();
  let requestCount = 0;
  // What was last drawn, as text to compare with. Empty stands for no mosaic.
  let drawn = '';

  function cancelRequests(): void {
    // A cancellation that fails is ignored, as its picture is no longer wanted anyway.
    for (const request of requests) void api.cancelThumbnail(request).catch(() => {});
    requests.clear();
  }

  async function loadPicture(image: HTMLImageElement, { path }: AssetRecord): Promise<void> {
    requestCount += 1;
    // The running number gives each request a name of its own, by which it can be cancelled.
    const request = `detached-tile-${requestCount}`;
    requests.add(request);
    const url = await api.getThumbnail(path, TILE_SIZE, null, request).catch(() => null);
    requests.delete(request);
    // A redraw may have replaced the image during the wait, and a failed request gives null;
    // neither sets a picture.
    if (url && image.isConnected) image.src = url;
  }

  function tile(asset: AssetRecord): HTMLElement {
    const { name } = asset;
    const image = element('img', { alt: name });
    const dataset = { assetKey: assetKey(asset) };
    return element(
      'div',
      { className: 'detached-multi-preview-tile', title: name, 'aria-label': name, dataset, translate: 'no' },
      image,
    );
  }

  // Were 10 assets laid out with `shown` 5 and `rows` [3, 3], there would be 5 pictures and a
  // sixth tile "5+". The first row then takes tiles 0 to 2, the second 3 to 5.
  function draw(assets: readonly AssetRecord[], area: { width: number; height: number }): void {
    const { shown, rows } = mosaicLayout(area, assets.length);
    const tiles = assets.slice(0, shown).map(tile);
    if (shown < assets.length) tiles.push(overflowTile(assets.length - shown));
    let next = 0;
    const drawnRows = rows.map((columns) => {
      const members = tiles.slice(next, next + columns);
      next += columns;
      const style = { '--multi-preview-row-columns': String(columns) };
      return element('div', { className: 'detached-multi-preview-row', style }, ...members);
    });
    container.style.setProperty('--multi-preview-rows', String(rows.length));
    container.replaceChildren(...drawnRows);
    // The overflow tile comes last and has no image, so the places of the shown assets match those
    // of the tiles.
    for (const [place, asset] of assets.slice(0, shown).entries()) {
      const image = tiles[place]?.querySelector('img');
      if (image && asset.path) void loadPicture(image, asset);
      else if (image) bindings.loadAssetImage(image, asset);
    }
  }

  function render(): void {
    const assets = selectedAssets(state);
    const isShown = assets.length > 1;
    preview.classList.toggle('has-multiple-assets', isShown);
    container.hidden = !isShown;
    // Measured after `hidden` was set, because a hidden container has no size; then the preview's
    // area serves instead.
    const area = areaOf(container) ?? areaOf(preview) ?? USUAL_AREA;
    // Contains the names too, so a renamed asset gets its tile redrawn. When nothing differs, the
    // loaded pictures and running requests stay.
    const wanted = isShown ? JSON.stringify([area, assets.map((asset) => [assetKey(asset), asset.name])]) : '';
    if (wanted === drawn) return;
    drawn = wanted;
    cancelRequests();
    if (isShown) draw(assets, area);
  }

  // The observer also reports when the container is shown or hidden, since its size then changes
  // from or to zero.
  new ResizeObserver(render).observe(container);
  return {
    render,
    pictureOf(asset) {
      const tiles = [...container.querySelectorAll<HTMLElement>('[data-asset-key]')];
      // Compares the keys as values, so characters that mean something in a selector need no
      // escaping.
      const own = tiles.find(({ dataset }) => dataset.assetKey === assetKey(asset));
      // Until its thumbnail has come, a tile has no `src`, and the answer is undefined as for an
      // asset without a tile.
      return own?.querySelector('img')?.getAttribute('src') ?? undefined;
    },
  };
}

function areaOf({ clientWidth: width, clientHeight: height }: HTMLElement) {
  return width && height ? { width, height } : null;
}

function overflowTile(count: number): HTMLElement {
  const title = count === 1 ? ui`${count} more asset` : ui`${count} more assets`;
  const className = 'detached-multi-preview-tile detached-multi-preview-overflow';
  return element('div', { className, title, 'aria-label': title }, `${count}+`);
}
