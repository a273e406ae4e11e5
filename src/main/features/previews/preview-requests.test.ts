/*
 * Checks how pictures are drawn ahead of the page's own requests: at the last card size, four at a
 * time, and no longer once the page sends its order of wishes. The stub for the previews records
 * each call and stays pending until the test or an abort ends it.
 */
import { expect, test } from 'vitest';
import { createMemoryDesktop } from '../../../desktop/memory.fixture.ts';
import { createPreviewRequests } from './preview-requests.ts';

test('the first pictures of a folder are begun before the page asks, as large as its cards were last', async () => {
  const begun: [path: unknown, pixels: number][] = [];
  let finish = () => {};
  const requests = createPreviewRequests({
    getCachedMediaPreview: (path, pixels, { signal } = {}) => {
      begun.push([path, pixels]);
      return new Promise((resolve) => {
        // Holds the ending of the latest call only, while each signal keeps the one of its own
        // call.
        finish = () => resolve(null);
        signal?.addEventListener('abort', finish);
        if (signal?.aborted) finish();
      });
    },
    getEmbeddedPlaceholder: async () => null,
    prewarmThumbnails: async () => 0,
    queue: { setPriorityOrder: () => {} },
  });
  const window = createMemoryDesktop().windows.create({ width: 1, height: 1, title: '' });
  const caller = { window, isMainFrame: true, url: '' };
  const photos = Array.from({ length: 9 }, (_, place) => `/${place}.jpg`);

  // The inspector's own picture says nothing about cards.
  void requests.getThumbnail(caller, '/last.jpg', 960, null, 'card');
  void requests.getThumbnail(caller, '/last.jpg', 1600, null, 'display');
  // Drops the two requests above, which served only to set the card size.
  begun.length = 0;
  requests.drawAhead(window, photos);
  expect(begun).toEqual(photos.slice(0, 4).map((path) => [path, 960]));

  // Ends the fourth picture, and the loop that waited for it takes the fifth path from the shared
  // iterator.
  finish();
  await expect.poll(() => begun.length).toBe(5);

  await requests.setThumbnailPriorityOrder(caller, photos);
  // Gives the aborted loops a turn to run on; one that ignored its signal would begin a sixth
  // picture here.
  await new Promise(setImmediate);
  expect(begun).toHaveLength(5);
});
