import { existsSync } from 'node:fs';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { openTestLibrary, type TestLibrary } from '../library.fixture.ts';
import { flushInBackground } from './disk-flush.ts';

let test: TestLibrary;

beforeEach(() => {
  vi.useFakeTimers();
  test = openTestLibrary();
});

afterEach(() => {
  test.close();
  vi.useRealTimers();
});

it('brings changes to the disk within a second, again when that failed, and rests in between', async () => {
  const flush = vi.fn(async (path: string) => expect(existsSync(path)).toBe(true));
  const stop = flushInBackground(test.db, undefined, flush);
  const flushesAfter = async (work: () => unknown) => {
    flush.mockClear();
    work();
    await vi.advanceTimersByTimeAsync(1000);
    return flush.mock.calls.length;
  };
  const change = () => test.db.exec(`UPDATE agencies SET name = name WHERE id = 'pond5'`);

  expect(await flushesAfter(() => {})).toBe(0);
  expect(await flushesAfter(change)).toBe(1);
  flush.mockRejectedValueOnce(new Error('disk busy'));
  expect(await flushesAfter(change)).toBe(2);
  expect(await flushesAfter(() => {})).toBe(0);
  stop();
  expect(await flushesAfter(change)).toBe(0);
});

it('has the library itself written elsewhere, once many changes have gathered', async () => {
  const checkpoint = vi.fn(async () => {});
  const stop = flushInBackground(test.db, checkpoint, async () => {});
  const change = (times: number) => {
    for (let n = 0; n < times; n++) test.db.exec(`UPDATE agencies SET name = name WHERE id = 'pond5'`);
    return vi.advanceTimersByTimeAsync(1000);
  };
  await change(400);
  expect(checkpoint).not.toHaveBeenCalled();
  await change(400);
  expect(checkpoint.mock.calls).toEqual([[test.file]]);
  stop();
});
