import { spawn } from 'node:child_process';
import { filmInput } from '../../integrations/media-tools/ffmpeg.ts';

export type AudioTrackState = 'sound' | 'silent' | 'missing' | 'unknown';

/** One step of 24-bit audio: what is weaker cannot be written at that precision. */
const SOUND_THRESHOLD = 2 ** -23;
const SAMPLE_BYTES = 4;
const MAX_TRACKS = 64;
const KEPT_ERROR_CHARACTERS = 4096;

interface SilenceOptions {
  signal?: AbortSignal | undefined;
  checkTrack?: typeof checkAudioTrack;
}

/** Whether every audio track of a video is digital silence; null when that cannot be told. */
export async function isAudioSilent(
  path: string,
  ffmpeg: string,
  { signal, checkTrack = checkAudioTrack }: SilenceOptions = {},
): Promise<boolean | null> {
  for (let track = 0; track < MAX_TRACKS; track++) {
    const state = await checkTrack(path, ffmpeg, track, signal);
    if (state === 'sound') return false;
    if (state === 'missing') return track > 0 ? true : null;
    if (state !== 'silent') return null;
  }
  return null;
}

/** Decodes one audio track, every channel by itself, up to its first audible sample. */
function checkAudioTrack(path: string, ffmpeg: string, track: number, signal?: AbortSignal): Promise<AudioTrackState> {
  const output = ['-map', `0:a:${track}`, '-c:a', 'pcm_f32le', '-f', 'f32le', 'pipe:1'];
  return new Promise((resolve) => {
    const child = spawn(ffmpeg, ['-nostdin', '-v', 'error', ...filmInput(path), ...output], {
      stdio: ['ignore', 'pipe', 'pipe'],
      windowsHide: true,
      ...(signal && { signal }),
    });
    const samples = createSampleReader();
    let errors = '';
    child.stdout.on('data', (chunk: Buffer) => {
      if (!samples.heard() && samples.add(chunk)) child.kill();
    });
    child.stderr.setEncoding('utf8').on('data', (text: string) => {
      errors = (errors + text).slice(-KEPT_ERROR_CHARACTERS);
    });
    child.on('error', () => resolve('unknown'));
    child.on('close', (code) => {
      if (samples.heard()) resolve('sound');
      else if (code === 0 && samples.count() > 0) resolve('silent');
      else resolve(/matches no streams/i.test(errors) ? 'missing' : 'unknown');
    });
  });
}

/** Reads 32-bit samples from chunks that may end within one. */
function createSampleReader() {
  let rest: Buffer = Buffer.alloc(0);
  let count = 0;
  let heard = false;
  return {
    count: () => count,
    heard: () => heard,
    /** Answers whether a sample of this chunk is audible. */
    add(chunk: Buffer): boolean {
      const bytes = rest.length > 0 ? Buffer.concat([rest, chunk]) : chunk;
      const end = bytes.length - (bytes.length % SAMPLE_BYTES);
      for (let offset = 0; offset < end && !heard; offset += SAMPLE_BYTES) {
        heard = Math.abs(bytes.readFloatLE(offset)) >= SOUND_THRESHOLD;
      }
      count += end / SAMPLE_BYTES;
      rest = bytes.subarray(end);
      return heard;
    },
  };
}
