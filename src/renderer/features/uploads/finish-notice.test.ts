// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from 'vitest';
import type { UploadJob, UploadJobFilter } from '../../../shared/records/upload.ts';
import type { WorkspaceContext } from '../../runtime/context.ts';
import { createFinishNotice } from './finish-notice.ts';
import { defaultSettings } from './upload-settings.ts';

// The faked clock must not reach a test that runs later.
afterEach(() => vi.useRealTimers());

test('the end of all uploads is told once, when nothing is tried again and the window is in use', async () => {
  // Only Date is faked: promises and timers run as usual, and the time moves only when the test
  // sets it.
  vi.useFakeTimers({ toFake: ['Date'], now: 1_800_000_000_000 });
  let jobs: Partial<UploadJob>[] = [];
  // Compares the ISO times as strings, which sorts them by time, and includes a job that finished
  // exactly at the lower bound.
  const matching = ({ stages, finishedWithin }: UploadJobFilter = {}) =>
    jobs.filter(
      ({ stage, finishedAt }) =>
        stage && stages?.includes(stage) && (!finishedWithin || String(finishedAt) >= finishedWithin.from),
    ) as UploadJob[];
  const showMoveToast = vi.fn();
  const hasFocus = vi.spyOn(document, 'hasFocus').mockReturnValue(true);
  const api = {
    getUploadJobs: async (filter?: UploadJobFilter) => matching(filter),
    countUploadJobs: async (filter?: UploadJobFilter) => matching(filter).length,
  };
  const settings = defaultSettings();
  const look = createFinishNotice({ api, bindings: { showMoveToast } } as unknown as WorkspaceContext, () => settings);
  /** A second after these jobs have come about. */
  const toldOf = async (...now: Partial<UploadJob>[]) => {
    // The jobs finish at the present moment and the clock then moves on by a second, so the look
    // comes after them.
    jobs = now.map((job) => ({ finishedAt: new Date().toISOString(), ...job }));
    vi.setSystemTime(Date.now() + 1000);
    showMoveToast.mockClear();
    await look();
    return showMoveToast.mock.lastCall?.[0];
  };
  const sent = { stage: 'completed' } as const;
  const failed = { stage: 'failed', failureCode: 'transfer', retryCount: 1 } as const;

  expect(await toldOf({ stage: 'planned' })).toBeUndefined();
  expect(await toldOf(sent, { stage: 'waiting' })).toBeUndefined();
  expect(await toldOf(sent, failed)).toBeUndefined();
  expect(await toldOf(sent, { ...failed, retryCount: 3 }, { stage: 'planned' })).toBe(
    'All uploads have finished; 1 failed.',
  );
  // The same jobs are still there, but they finished before the last notice, so a second look
  // finds nothing new.
  showMoveToast.mockClear();
  await look();
  expect(showMoveToast).not.toHaveBeenCalled();

  // Without focus the text is kept back, and the focus event tells it without another look.
  hasFocus.mockReturnValue(false);
  expect(await toldOf(sent)).toBeUndefined();
  window.dispatchEvent(new Event('focus'));
  expect(showMoveToast.mock.lastCall?.[0]).toBe('All uploads have finished.');
  // With the notice switched off, even a focused window is told nothing.
  settings.notifyComplete = false;
  hasFocus.mockReturnValue(true);
  expect(await toldOf(sent)).toBeUndefined();
});
