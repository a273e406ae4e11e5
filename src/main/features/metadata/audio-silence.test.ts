import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { assetAt } from '../../../shared/records/asset.fixture.ts';
import { locateFfmpeg } from '../../integrations/media-tools/ffmpeg.ts';
import { createAudioSilenceQueue } from './audio-silence.ts';
import { type AudioTrackState, isAudioSilent } from './audio-track.ts';
import { createMediaFolder, run } from './media.fixture.ts';

const folder = createMediaFolder();

/** A movie with one 24-bit track for each expression; FFmpeg computes the samples from it. */
function movie(name: string, ...sounds: string[]): string {
  const file = join(folder, name);
  const inputs = sounds.flatMap((sound) => ['-f', 'lavfi', '-i', `aevalsrc=${sound}:d=0.5`]);
  // Every input needs its own map, since FFmpeg would otherwise pick a single audio stream and the
  // second track would be lost.
  const maps = sounds.flatMap((_, track) => ['-map', `${track}:a`]);
  run('ffmpeg', '-v', 'error', ...inputs, ...maps, '-c:a', 'pcm_f32le', file);
  return file;
}

// The threshold itself counts as sound: 2^-24 lies below 2^-23 and is silent, 2^-23 is not. In the
// last case only the second channel of the second track sounds.
test.each([
  ['digital silence', ['0'], true],
  ['less than 24 bits can hold', ['2^-24'], true],
  ['the faintest sound', ['2^-23'], false],
  ['sound in the second track', ['0', '0|sin(440*t)'], false],
])('%s', async (name, sounds, silent) => {
  expect(await isAudioSilent(movie(`${name}.mov`, ...sounds), locateFfmpeg())).toBe(silent);
});

test('what cannot be decided stays open', async () => {
  expect(await isAudioSilent(join(folder, 'missing.mov'), locateFfmpeg())).toBeNull();
  expect(await isAudioSilent(movie('no ffmpeg.mov', '0'), join(folder, 'no-ffmpeg'))).toBeNull();
  // Silent for every track number, so the loop runs through its 64 tracks without meeting a
  // missing one and answers null.
  const checkTrack = async (): Promise<AudioTrackState> => 'silent';
  expect(await isAudioSilent('64 tracks', '', { checkTrack })).toBeNull();
  expect(await isAudioSilent('no track', '', { checkTrack: async () => 'missing' })).toBeNull();
});

function videoAt(path: string, technical = {}) {
  return assetAt(path, { isVideo: true, technical: { hasAudio: true, ...technical } });
}

test('videos are checked one at a time and once each', async () => {
  let running = 0;
  const check = vi.fn(async (path: string) => {
    expect(++running).toBe(1);
    await new Promise((resolve) => setTimeout(resolve, 5));
    // Counted down before the throw, or the failing video would leave the count raised for the
    // next one.
    running--;
    if (path === 'broken') throw new Error('unreadable');
    return { silent: true, loud: false }[path] ?? null;
  });
  const [save, notify] = [vi.fn(), vi.fn()];
  const warnings = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const queue = createAudioSilenceQueue({ check, save, notify });
  queue.add([assetAt('photo'), videoAt('known', { audioSilent: false }), videoAt('mute', { hasAudio: false })], null);
  expect(check).not.toHaveBeenCalled();
  queue.add(
    ['broken', 'silent', 'undecided'].map((path) => videoAt(path)),
    null,
  );
  // Added before the pass starts in its microtask, this record replaces the waiting one of the
  // same path but keeps its place in the map: the check still comes second, and the save receives
  // the newer record.
  const newer = videoAt('silent', { width: 1 });
  queue.add([newer, videoAt('loud')], null);
  await queue.idle();

  expect(check.mock.calls.map(([path]) => path)).toEqual(['broken', 'silent', 'undecided', 'loud']);
  expect(save.mock.calls).toEqual([
    [newer, true],
    [expect.objectContaining({ path: 'loud' }), false],
  ]);
  expect(notify.mock.calls).toEqual([[null, 'silent']]);
  expect(warnings).toHaveBeenCalledWith('Unable to check the audio of broken:', 'unreadable');
});

test('stopping ends FFmpeg, and nothing is stored', async () => {
  const file = movie('long.mov', '0');
  const save = vi.fn();
  const check = vi.fn((path: string, signal: AbortSignal) => isAudioSilent(path, locateFfmpeg(), { signal }));
  const queue = createAudioSilenceQueue({ check, save, notify: vi.fn() });
  queue.add([videoAt(file), videoAt(`${file}.next`)], null);
  // Stopping earlier would empty the queue before the first check, and nothing would have been
  // running to abort.
  await vi.waitFor(() => expect(check).toHaveBeenCalled());
  queue.stop();
  await queue.idle();
  queue.add([videoAt(file)], null);
  await queue.idle();
  expect(check).toHaveBeenCalledOnce();
  expect(save).not.toHaveBeenCalled();
});
