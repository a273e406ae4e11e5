/*
 * Runs the real uploader and the real batch cache against a played portal, on a clock that moves
 * only when a test lets time pass. A test sets getty.take to decide what becomes of a file handed
 * over, starts uploads, advances the clock and compares the outcomes so far with getty.given, the
 * names handed to the portal in order. A restart is played by starting a second program on what
 * the first one's cache had kept.
 */
import { mkdtempSync, rmSync, truncateSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createBatchCache } from './batch-cache.ts';
import { playGetty } from './portal.fixture.ts';
import { createGettyUploader } from './upload.ts';

// The pretended clock moves only the global timers.
vi.mock('node:timers/promises', () => ({
  // The global setTimeout is looked up at each call, so the fake one that beforeEach puts in place
  // is used although this mock is set up earlier.
  setTimeout: (ms: number) => new Promise((resolve) => setTimeout(resolve, ms)),
}));
// Nor does it wait for the disk.
vi.mock('node:fs/promises', () => ({ writeFile: async () => {}, rm: async () => {} }));
const folder = mkdtempSync(join(tmpdir(), 'ferlane-getty-'));
const MB = 1024 * 1024;
const MINUTE = 60_000;
const notConfirmed = 'Getty Images did not confirm all queued files in the selected batch.';
beforeEach(() => void vi.useFakeTimers({ now: new Date(2027, 2, 7, 9) }));
afterEach(() => void vi.useRealTimers());
afterAll(() => rmSync(folder, { recursive: true, force: true }));

/** The program with what it has kept of its earlier runs. */
function startProgram(getty: ReturnType<typeof playGetty>, kept: unknown = {}) {
  const cache = createBatchCache();
  cache.set(kept);
  const hosts = { portal: 'esp.test', domains: ['esp.test'] };
  const profile = getty.portals.open('persist:test');
  const { uploadGettyInBrowser } = createGettyUploader({ profile, hosts, cache, onWindowClosed: () => {} });
  /** Answers what has become of the file so far. */
  const upload = (filename: string, size = 3 * MB) => {
    const filePath = join(folder, filename);
    // Truncating upwards gives the file its full size without writing its content, so even 900 MB
    // is there at once. The size on disk has to be right, because the files are measured there
    // while they are being sent.
    writeFileSync(filePath, '');
    truncateSync(filePath, size);
    let outcome = 'on its way';
    uploadGettyInBrowser({
      filePath,
      filename,
      mediaKind: filename.endsWith('.mp4') ? 'video' : 'photo',
      size,
      signal: new AbortController().signal,
      fingerprint: filename,
      metadata: {
        title: filename,
        gettyKeywords: ['Boat'],
        gettyKeywordMappings: [{ keyword: 'Boat', source: '', origin: 'manual' }],
      },
      capturedAt: '',
      technical: {},
      onConnectionStatus: () => {},
    }).then(
      () => (outcome = 'uploaded'),
      (error) => (outcome = error.message),
    );
    // A getter and not the promise: the tests ask several times while the clock moves on, and an
    // upload still under way has to be visible as such.
    return () => outcome;
  };
  return { upload, cache };
}
/**
 * The async variant also lets promise callbacks run between timers, which the chains of awaits in
 * the uploader need to get on.
 */
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);

// Both photos go out in one run. After 1 minute only the good one is through, after 2.5 minutes
// the other has failed, and a third shows that the queue still moves.
test('a photo that the portal refuses without a word fails after two minutes, and holds up no other', async () => {
  const getty = playGetty();
  const { upload } = startProgram(getty);
  getty.take = (file) => Object.assign(file, { isListed: false, isLoading: file.filename === 'refused.jpg' });
  const outcomes = [upload('refused.jpg'), upload('good.jpg')];
  await pass(MINUTE);
  expect(outcomes.map((outcome) => outcome())).toEqual(['on its way', 'uploaded']);
  await pass(1.5 * MINUTE);
  expect(outcomes.map((outcome) => outcome())).toEqual([notConfirmed, 'uploaded']);
  const next = upload('next.jpg');
  await pass(MINUTE);
  expect(next()).toBe('uploaded');
});

test('the page is not left while it sends, however long that takes', async () => {
  const getty = playGetty();
  const { upload } = startProgram(getty);
  // Sending ends 50 minutes after the hand-over and the portal shows the file whole at 51. The
  // video is of another type, so it needs a run of its own, and its name may appear in getty.given
  // only after that.
  getty.take = (file, send) => {
    file.isLoading = true;
    const { finish } = send(900 * MB);
    setTimeout(finish, 50 * MINUTE);
    setTimeout(() => Object.assign(file, { isLoading: false }), 51 * MINUTE);
  };
  const [large, next] = [upload('large.jpg', 900 * MB), upload('next.mp4')];
  await pass(50 * MINUTE);
  expect([large(), getty.given]).toEqual(['on its way', ['large.jpg']]);
  await pass(3 * MINUTE);
  expect([large(), getty.given]).toEqual(['uploaded', ['large.jpg', 'next.mp4']]);
  expect(next()).toBe('on its way');
});

test('after a crash, what the portal has whole is never sent again, and what was cut off goes out anew', async () => {
  const getty = playGetty();
  const before = startProgram(getty);
  // Each size is different, since the uploader asks the page's traffic by size alone whether a
  // file has gone out.
  const sizes = { 'first.jpg': 3 * MB, 'first.mp4': 80 * MB, 'in-work.mp4': 90 * MB, 'cut-off.jpg': 4 * MB };
  getty.take = (file, send) => {
    // The fifth file handed over is cut-off.jpg going out again, and this time the portal takes it
    // whole.
    const isFirst = file.filename.startsWith('first') || getty.given.length > 4;
    file.isLoading = !isFirst;
    const sent = send(sizes[file.filename as keyof typeof sizes]);
    if (file.filename !== 'cut-off.jpg' || isFirst) sent.finish();
  };
  for (const [name, size] of Object.entries(sizes)) {
    before.upload(name, size);
    await pass(4 * MINUTE);
  }
  const [batch] = getty.batches;
  // The copy makes sure that the two programs share what was kept, but no objects.
  const { upload } = startProgram(getty, structuredClone(before.cache.get()));
  const [inWork, cutOff] = [upload('in-work.mp4', 90 * MB), upload('cut-off.jpg', 4 * MB)];
  await pass(30 * MINUTE);
  expect([inWork(), cutOff()]).toEqual(['on its way', 'uploaded']);
  for (const file of batch?.files ?? []) file.isLoading = false;
  await pass(MINUTE);
  expect(inWork()).toBe('uploaded');
  expect(getty.given).toEqual([...Object.keys(sizes), 'cut-off.jpg']);
});

test.each([true, false])(
  'a photo that was cut off before any other had arrived goes out once more (removable: %s)',
  async (letsRemove) => {
    const getty = Object.assign(playGetty(), { letsRemove });
    getty.take = (file, send) => {
      file.isLoading = true;
      send(3 * MB);
    };
    const before = startProgram(getty);
    before.upload('photo.jpg');
    await pass(MINUTE);
    getty.take = () => {};
    const { upload } = startProgram(getty, structuredClone(before.cache.get()));
    const outcome = upload('photo.jpg');
    await pass(4 * MINUTE);
    // The name is given twice in both cases. Where the portal does not let the first one be
    // removed, the second ends up in another batch.
    expect([outcome(), getty.given]).toEqual(['uploaded', ['photo.jpg', 'photo.jpg']]);
    // The half-sent one stays only where it must.
    expect(getty.batches.map(({ files }) => files.length)).toEqual(letsRemove ? [1] : [1, 1]);
  },
);

test('a photo that the portal leaves unfinished is not sent again as long as it may be there', async () => {
  const getty = playGetty();
  getty.take = (file, send) => {
    file.isLoading = true;
    send(3 * MB).finish();
  };
  const { upload } = startProgram(getty);
  // The second attempt finds the photo still loading in its batch, waits for it once more and
  // fails the same way, without handing it over again.
  for (let attempt = 1; attempt <= 2; attempt++) {
    const outcome = upload('photo.jpg');
    await pass(4 * MINUTE);
    expect([outcome(), getty.given]).toEqual([notConfirmed, ['photo.jpg']]);
  }
  // Once the batch no longer lists the photo, nothing speaks against sending it, and the next
  // attempt does.
  for (const { files } of getty.batches) files.length = 0;
  getty.take = () => {};
  const again = upload('photo.jpg');
  await pass(MINUTE);
  expect(again()).toBe('uploaded');
});
