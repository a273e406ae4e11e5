import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { afterAll, expect, test, vi } from 'vitest';
import { createMediaPreviews } from './media-previews.ts';
import { createThumbnailQueue } from './thumbnail-queue.ts';
import { createPreviewTimer } from './timing.ts';

const folder = mkdtempSync(join(tmpdir(), 'ferlane-media-previews-'));
afterAll(() => rmSync(folder, { recursive: true, force: true }));

test('a picture that waits in the background starts at once when somebody looks at its place', async () => {
  const isShuttingDown = () => false;
  const queue = createThumbnailQueue(isShuttingDown);
  const started = new Set<string>();
  const { getCachedMediaPreview } = createMediaPreviews({
    folder,
    queue,
    isShuttingDown,
    timer: createPreviewTimer(queue),
    render: ({ path }) => {
      started.add(path);
      return new Promise(() => {});
    },
  });
  const photos = ['1.png', '2.png', '3.png', '4.png', '5.png'].map((name) => join(folder, name));
  const picture = sharp({ create: { width: 9, height: 9, channels: 3, background: '#3366aa' } });
  await Promise.all(photos.map((path) => picture.clone().toFile(path)));
  for (const path of photos) void getCachedMediaPreview(path, 480);
  await vi.waitFor(() => expect([started.size, queue.counts().queued]).toEqual([4, 1]));
  void getCachedMediaPreview(
    photos.find((path) => !started.has(path)),
    480,
    { interactive: true },
  );
  await vi.waitFor(() => expect(started.size).toBe(5));
});
