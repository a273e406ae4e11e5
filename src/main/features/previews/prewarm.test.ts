/*
 * Drives the work ahead of scrolling with a fake queue and a fake renderer that count how many
 * calls overlap and in which order they end.
 */
import { expect, test } from 'vitest';
import { createPrewarm } from './prewarm.ts';

test('thumbnails are made ahead two at a time, in order, while nobody waits for one', async () => {
  const state = { someoneWaits: true, running: 0, most: 0 };
  const made: string[] = [];
  const stop = new AbortController();
  const prewarm = createPrewarm({
    queue: { hasInteractive: () => state.someoneWaits },
    isShuttingDown: () => false,
    getCachedMediaPreview: async (path) => {
      state.most = Math.max(state.most, ++state.running);
      await new Promise((resolve) => setImmediate(resolve));
      state.running--;
      if (made.push(String(path)) === 5) stop.abort();
      return null;
    },
  });
  const photos = Array.from({ length: 9 }, (_, index) => `/${index}.JPG`);
  // Nine remain: the film, the number, the repeated photo and the HEIC file drop out.
  const kept = prewarm(['/film.mp4', 7, ...photos, '/0.JPG', '/phone.heic'], stop.signal);
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(made).toEqual([]);
  state.someoneWaits = false;
  expect(await kept).toBe(9);
  expect(made.slice(0, 5)).toEqual(photos.slice(0, 5));
  // The fifth picture aborts, but the other worker may already be busy with a sixth.
  expect(made.length).toBeLessThan(7);
  expect(state.most).toBe(2);
});
