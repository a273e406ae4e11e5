/*
 * Checks two promises of the media previews against real files in a temporary folder: a waiting
 * picture moves ahead once an interactive caller joins it, and a drawing that ran out of time gets
 * another chance. Queue and timer are the real ones; the first test renders with a stub that never
 * finishes, the second with a small worker script that stays silent as long as a marker file
 * exists.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { afterAll, expect, test, vi } from 'vitest';
import { createMediaPreviews } from './media-previews.ts';
import { createSvgDrawing } from './svg-drawing.ts';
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
    giveAnotherTry: () => {},
    render: ({ path }) => {
      started.add(path);
      // Never settles, so the four renders keep their places in the queue and the fifth picture
      // cannot start merely because another one ended.
      return new Promise(() => {});
    },
  });
  const photos = ['1.png', '2.png', '3.png', '4.png', '5.png'].map((name) => join(folder, name));
  const picture = sharp({ create: { width: 9, height: 9, channels: 3, background: '#3366aa' } });
  await Promise.all(photos.map((path) => picture.clone().toFile(path)));
  // Without `interactive`, these calls count as background work.
  for (const path of photos) void getCachedMediaPreview(path, 480);
  // Has to be reached before the next request: only now is it certain which picture is the one
  // left waiting.
  await vi.waitFor(() => expect([started.size, queue.counts().queued]).toEqual([4, 1]));
  void getCachedMediaPreview(
    photos.find((path) => !started.has(path)),
    480,
    { interactive: true },
  );
  // The second request has the same key and so joins the waiting job; that job now counts as
  // interactive and starts while the other four are still running.
  await vi.waitFor(() => expect(started.size).toBe(5));
});

test('a drawing that a busy computer did not finish is tried again for a generation, and later for the gallery', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const scripts = join(folder, 'src/main/features/previews');
  const busy = join(folder, 'busy');
  mkdirSync(scripts, { recursive: true });
  // Makes Node load the worker's `.js` file as an ES module, which its `import` line needs.
  writeFileSync(join(folder, 'package.json'), '{ "type": "module" }');
  writeFileSync(
    join(scripts, 'svg.worker.js'),
    `import { existsSync, writeFileSync } from 'node:fs';
     process.on('message', ({ id, question }) => {
       if (existsSync(${JSON.stringify(busy)})) return;
       writeFileSync(question.output.path, 'picture');
       process.send({ id, answer: '' });
     });
     process.send('loaded');`,
  );
  // Short limits keep the test quick: an unanswered drawing is first given 500 ms, then 1500 ms as
  // a patient try.
  const svg = createSvgDrawing(folder, { fingerprintMs: 500, previewMs: 500, patientMs: 1500 });
  const isShuttingDown = () => false;
  const queue = createThumbnailQueue(isShuttingDown);
  const { getCachedMediaPreview } = createMediaPreviews({
    folder: join(folder, 'cache'),
    queue,
    isShuttingDown,
    timer: createPreviewTimer(queue),
    giveAnotherTry: svg.giveAnotherTry,
    render: ({ path, outputPath, maxPixels, patient }) => svg.createPreview(path, outputPath, maxPixels, patient),
  });
  const drawings = ['one.svg', 'two.svg'].map((name) => join(folder, name));
  for (const path of drawings) writeFileSync(path, '<svg xmlns="http://www.w3.org/2000/svg"/>');
  const [one, two] = drawings;
  writeFileSync(busy, '');
  // Both tries of each drawing run out of time; the patient one ends in null instead of passing
  // the error on.
  expect(await Promise.all(drawings.map((path) => getCachedMediaPreview(path, 480)))).toEqual([null, null]);

  rmSync(busy);
  // The worker would answer again by now, but a plain request does not revive a drawing that was
  // given up.
  expect(await getCachedMediaPreview(one, 480)).toBeNull();
  expect(await getCachedMediaPreview(one, 1024, { needed: true })).not.toBeNull();
  const now = performance.now();
  vi.spyOn(performance, 'now').mockReturnValue(now + 60_000);
  // Asks for the second drawing because the first has already had its other try through `needed`;
  // here only the clock, moved on by a minute, can have made the difference.
  expect(await getCachedMediaPreview(two, 480)).not.toBeNull();
  vi.restoreAllMocks();
});
