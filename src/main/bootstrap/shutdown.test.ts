import { mkdirSync, mkdtempSync, readdirSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { createShutdown } from './shutdown.ts';

test('quitting ends work in order and in bounded time, whatever fails or hangs', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  const userData = mkdtempSync(join(tmpdir(), 'ferlane-quit-'));
  for (const folder of ['thumbnails', 'heic-previews', 'video-playback', 'dictionaries'])
    mkdirSync(join(userData, folder));
  const steps: string[] = [];
  let request: (event: { cancel(): void }) => void = () => {};
  const cancel = vi.fn();
  const quit = vi.fn(() => request({ cancel }));
  const shutdown = createShutdown({
    on: (_name, listener) => {
      request = listener as typeof request;
      return () => {};
    },
    quit,
  });
  shutdown.install({
    userData,
    stop: () => steps.push('stop'),
    pendingPreviews: () => [new Promise(() => {})],
    pendingUploads: () => [new Promise(() => {})],
    close: [
      () => {
        steps.push('keywords');
        throw new Error('closed already');
      },
      () => steps.push('library'),
    ],
  });
  request({ cancel });
  request({ cancel });
  expect(shutdown.isShuttingDown()).toBe(true);
  expect(cancel).toHaveBeenCalledTimes(2);
  await vi.advanceTimersByTimeAsync(6400);
  expect(steps).toEqual(['stop']);
  await vi.advanceTimersByTimeAsync(200);
  vi.useRealTimers();
  await vi.waitFor(() => expect(quit).toHaveBeenCalledTimes(1));
  expect(cancel).toHaveBeenCalledTimes(2);
  expect(steps).toEqual(['stop', 'keywords', 'library']);
  expect(readdirSync(userData)).toEqual(['dictionaries']);
});
