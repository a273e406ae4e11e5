/*
 * Checks three parts of the start without a real server or a real measurement of the disk: the
 * message after a failure, the preparation of the dictionaries, and the routine that asks the
 * server. Stubs record the calls, and variables that the stubs read, such as the free space, the
 * paths found and the online state, are changed between steps to play out each situation.
 */
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { createMemoryDesktop } from '../../desktop/memory.fixture.ts';
import type { DictionaryPaths } from '../dictionaries/dictionary-paths.ts';
import type { DictionarySync } from '../dictionaries/dictionary-sync.ts';
import { createPrepareWorkspace } from './prepare-workspace.ts';
import { createServerRoutine } from './server-routine.ts';
import { showStartUpFailure } from './start-up-failure.ts';

/**
 * `vi.mock` is moved above the imports, so the value its factory reads has to be hoisted along
 * with it.
 */
const disk = vi.hoisted(() => ({ megabytes: 0 }));
vi.mock('../platform/free-space.ts', () => ({ freeMegabytes: async () => disk.megabytes }));

// 800 MB brings the hint about low space, while 1024 is just enough: there an empty line must
// follow the amount at once. The last row has a German system but Spanish chosen, and Spanish
// wins.
test.each([
  ['en-US', 'en', 800, 'Error: disk I/O error\nAvailable disk space: 800 MB.\nDisk space is low.'],
  ['de-DE', 'en', 1024, /Fehler: disk I\/O error\n[^\n]* 1024 MB\.\n\n/],
  ['de-DE', 'es', 1024, /disk I\/O error\nEspacio disponible/],
])('a failed start is told in the language of a %s system set to %s', async (locale, language, megabytes, expected) => {
  vi.spyOn(console, 'error').mockImplementationOnce(() => {});
  const desktop = createMemoryDesktop({ locale });
  disk.megabytes = megabytes;
  const databasePath = join(tmpdir(), 'ferlane.sqlite');
  await showStartUpFailure(desktop, { error: new Error('disk I/O error'), databasePath, language });
  const [box] = desktop.control.errorBoxes;
  expect(box?.content).toMatch(expected);
  expect(box?.content).toContain(databasePath);
});

const paths = { modelDirectory: '/model', analyticsFile: '/analytics', embeddingsSeedFile: '/seed' };

// What is found on the disk decides before the outcome of the sync: with all paths there, a failed
// sync still ends as ready. With one missing, the status and error codes select the reason, so
// "bad-download" becomes "verify".
test.each([
  ['installed earlier, offline now', paths, 'failed', ['network'], { ready: true }],
  ['missing, offline', { ...paths, analyticsFile: null }, 'failed', ['network'], { ready: false, error: 'network' }],
  ['damaged', { ...paths, modelDirectory: null }, 'partial', ['bad-download'], { ready: false, error: 'verify' }],
  ['not set up', { ...paths, modelDirectory: null }, 'disabled', [], { ready: false, error: 'disabled' }],
])('dictionaries %s', async (_, found, status, codes, expected) => {
  const report = vi.fn();
  const prepare = createPrepareWorkspace({
    sync: {
      sync: async ({ onProgress } = {}) => {
        onProgress?.({ slot: 'model', label: 'Keyword model', doneBytes: 1, totalBytes: 2, percent: 50 });
        return { status, changed: [], errors: codes.map((code) => ({ slot: null, code, message: '' })) } as never;
      },
    },
    dictionaryPaths: () => found,
    refreshSuggestionServices: () => {},
  });
  expect(await prepare({ report })).toEqual(expected);
  expect(report).toHaveBeenCalledWith({ label: 'Keyword model', percent: 50 });
});

// The first two calls share one sync: after 59 seconds neither is ready, and one second later both
// are, hence 0 and 2. That sync also fills in the missing path, so the next two calls are ready at
// once while a second sync runs behind them.
test('with all dictionaries there nobody waits for the server; what it sends later is taken over', async () => {
  vi.useFakeTimers();
  const refreshSuggestionServices = vi.fn();
  const report = vi.fn();
  let found: DictionaryPaths = { ...paths, analyticsFile: null };
  const sync = vi.fn<DictionarySync['sync']>(async ({ onProgress } = {}) => {
    await new Promise((resolve) => setTimeout(resolve, 60_000));
    onProgress?.({ slot: 'model', label: 'Keyword model', doneBytes: 1, totalBytes: 2, percent: 50 });
    found = paths;
    return { status: 'ok', changed: ['keyword-embeddings'], errors: [] };
  });
  const prepare = createPrepareWorkspace({ sync: { sync }, dictionaryPaths: () => found, refreshSuggestionServices });
  const ready = vi.fn();
  const waitedFor = async (milliseconds: number) => {
    ready.mockClear();
    void prepare({ report }).then(ready);
    await vi.advanceTimersByTimeAsync(milliseconds);
    return ready.mock.calls.length;
  };
  expect([await waitedFor(59_000), await waitedFor(1000)]).toEqual([0, 2]);
  // Both mocks are emptied so that the checks below count only the sync in the background. `sync`
  // keeps its count, and the 2 at the end stands for one run in each half.
  report.mockClear();
  refreshSuggestionServices.mockClear();
  expect([await waitedFor(0), await waitedFor(0)]).toEqual([1, 1]);
  expect(refreshSuggestionServices).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(60_000);
  // Changed embeddings make cached ones outdated, so the refresh has to ask for a reset of the
  // cache. Progress is no longer reported, as nobody is waiting.
  expect(refreshSuggestionServices).toHaveBeenCalledExactlyOnceWith({ resetEmbeddingCache: true });
  expect([report.mock.calls.length, sync.mock.calls.length]).toEqual([0, 2]);
  vi.useRealTimers();
});

test('the server is asked once at the start and at every later sign-in, but not while offline', () => {
  const server = { isOnline: true };
  const ask = vi.fn(async () => {});
  const { accountChanged, start } = createServerRoutine({ isOnline: () => server.isOnline, ask, warning: '' });
  // The count is read right after the work, without waiting, so the routine has to ask within the
  // same call.
  const sentAfter = (work: () => void) => {
    ask.mockClear();
    work();
    return ask.mock.calls.length;
  };
  const [signedIn, signedOut] = [true, false].map((authenticated) => () => accountChanged({ authenticated }));
  const steps = [signedIn, start, signedIn, signedOut, signedIn] as (() => void)[];
  // A sign-in before the start sends nothing, and the start itself asks once. The repeated sign-in
  // is no change and stays silent; only the one after a sign-out asks again.
  expect(steps.map(sentAfter)).toEqual([0, 1, 0, 0, 1]);
  server.isOnline = false;
  expect(sentAfter(start)).toBe(0);
});
