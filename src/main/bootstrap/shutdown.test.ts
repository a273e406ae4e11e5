import { mkdirSync, mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { createMemoryDesktop } from '../../desktop/memory.fixture.ts';
import { createShutdown } from './shutdown.ts';

test('quitting ends work in order and in bounded time, whatever fails or hangs', async () => {
  // Only `setTimeout` is faked: the clean-up also waits for turns of the event loop through
  // `setImmediate`, which have to pass for real.
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  const userData = mkdtempSync(join(tmpdir(), 'ferlane-quit-'));
  onTestFinished(() => rmSync(userData, { recursive: true }));
  for (const folder of ['thumbnails', 'heic-previews', 'video-playback', 'dictionaries'])
    mkdirSync(join(userData, folder));
  const steps: string[] = [];
  let request: (event: { cancel(): void }) => void = () => {};
  const cancel = vi.fn();
  // Quitting raises the request again, as the last step of the clean-up does; by then it must pass
  // without being cancelled, so `cancel` stays at two calls.
  const quit = vi.fn(() => request({ cancel }));
  const window = createMemoryDesktop().windows.create({ width: 1, height: 1, title: '' });
  window.on('closed', () => steps.push('window closed'));
  const shutdown = createShutdown({
    on: (_name, listener) => {
      request = listener as typeof request;
      return () => {};
    },
    quit,
  });
  shutdown.install({
    userData,
    stopUploads: () => steps.push('uploads stopped'),
    windows: () => [
      window,
      { on: () => () => {}, close: () => {}, destroy: () => steps.push('frozen window destroyed') },
    ],
    confirmSession: async () => steps.push('session confirmed'),
    // The 60 seconds begin when the clean-up asks for the saves, not at the quit request. They
    // outlast the 3 silent seconds, so "told" comes before "saved".
    pendingSaves: () => [new Promise<void>((resolve) => setTimeout(resolve, 60_000)).then(() => steps.push('saved'))],
    tellOfSaves: () => {
      steps.push('told');
      return new Promise(() => {});
    },
    settleUnsaved: async () => {
      steps.push('user asked');
      throw new Error('The browser did not open a window.');
    },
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
  await vi.advanceTimersByTimeAsync(7000);
  const closed = ['uploads stopped', 'window closed', 'frozen window destroyed', 'session confirmed', 'stop'];
  await vi.waitFor(() => expect(steps).toEqual(closed));
  await vi.advanceTimersByTimeAsync(60_000);
  await vi.waitFor(() => expect(steps).toEqual([...closed, 'told', 'saved', 'user asked']));
  // Previews and uploads never settle and use up 1500 + 5000 = 6500 ms. At 6400 nothing has been
  // closed yet; the next 200 ms cross the limit.
  await vi.advanceTimersByTimeAsync(6400);
  expect(steps.splice(0)).toHaveLength(closed.length + 3);
  await vi.advanceTimersByTimeAsync(200);
  vi.useRealTimers();
  await vi.waitFor(() => expect(quit).toHaveBeenCalledTimes(1));
  expect(cancel).toHaveBeenCalledTimes(2);
  expect(steps).toEqual(['keywords', 'library']);
  expect(readdirSync(userData)).toEqual(['dictionaries']);
});
