// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { assetIndex } from '../../runtime/keys.ts';
import { assetNamed, openGallery } from '../gallery/gallery.fixture.ts';
import { createAssetDetails } from './asset-details.ts';
import { createInspectedDetails } from './listed-details.ts';

test('Details that arrive late go to their asset, and never under the hands of someone typing', async () => {
  const inspectAsset = vi.fn(async (path: string) =>
    assetNamed(path.split('/').at(-1) ?? '', { metadata: { title: 'T' } }),
  );
  const bare = assetNamed('photo_0.jpg', { detailsLoaded: false, technical: {} });
  const { state, gallery, records, find, renderInspector, context, cards } = openGallery([bare], { inspectAsset });
  const load = createInspectedDetails(context, createAssetDetails(context.api, records), gallery);
  context.actions.renderGrid();
  const loading = load(bare);
  // The first call is still running for this path, so this one returns at once and the file is
  // inspected only once.
  void load(bare);
  // Moves the photo from place 0 to 1 while its details are on their way; written by the old
  // place, they would land in other.jpg.
  state.assets.items = [assetNamed('other.jpg'), ...state.assets.items];
  // Keeps the photo the active asset, so that only the focus in the title field holds back the
  // inspector.
  state.selection.index = assetIndex(1);
  context.actions.renderGrid();
  find('#title-input').focus();
  await loading;
  expect(inspectAsset).toHaveBeenCalledTimes(1);
  expect(state.assets.items[1]).toMatchObject({ detailsLoaded: true, metadata: { title: 'T' } });
  expect(cards()[1]?.querySelector('.asset-delivery')?.textContent).toBe('T');
  expect(renderInspector).not.toHaveBeenCalled();
});
