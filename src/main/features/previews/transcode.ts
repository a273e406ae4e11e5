/*
 * Runs FFmpeg to turn a video into H.264 and AAC, and reads lengths through ffprobe. The length
 * matters only for the percentage: without it a conversion still works but reports null. Each
 * child process stays in a set while it runs, so that stop can kill them all, while an abort
 * signal ends just its own. Stopping is final, and later runs are refused.
 */
import type { ChildProcess } from 'node:child_process';
import { once } from 'node:events';
import { basename } from 'node:path';
import { ui } from '../../../shared/ui.ts';
import { errorText } from '../../../shared/values.ts';
import { createLineCollector } from '../../diagnostics/rotating-log.ts';
import { filmInput, locateFfprobe } from '../../integrations/media-tools/ffmpeg.ts';
import { runProgram } from '../../integrations/media-tools/run-program.ts';
import { startProgram } from '../../platform/start-program.ts';

const KEPT_ERRORS = 8000;

export interface Conversion {
  ffmpeg: string;
  path: string;
  outputPath: string;
  /** In seconds; 0 when unknown. */
  duration: number;
  onPercent(percent: number | null): void;
}

interface Transcoder {
  /** Once the signal aborts, the conversion fails. */
  run(conversion: Conversion, signal: AbortSignal): Promise<void>;
  stop(): void;
}

/** Converts videos to what every page can play, at most 1920 pixels wide or high. */
export function createTranscoder(): Transcoder {
  const running = new Set<ChildProcess>();
  let isStopped = false;
  return {
    stop: () => {
      isStopped = true;
      for (const child of running) child.kill('SIGKILL');
    },
    run: async (conversion, signal) => {
      if (isStopped) throw new Error('The app is closing.');
      signal.throwIfAborted();
      const { ffmpeg, path, outputPath, duration, onPercent } = conversion;
      const settings = { env: process.env, windowsHide: true, isBound: true };
      // Starting takes time, and a stop or an abort can come meanwhile. The child is not yet in
      // the set then and the listener not yet attached, so both are checked again below.
      const child = await startProgram(ffmpeg, conversionArguments(path, outputPath), settings).catch((error) => {
        throw new Error(ui`Could not start FFmpeg (${ffmpeg}): ${errorText(error)}`);
      });
      running.add(child);
      const end = () => void child.kill('SIGKILL');
      signal.addEventListener('abort', end, { once: true });
      if (isStopped || signal.aborted) end();
      let errors = '';
      let elapsed: number | null = null;
      const progress = createLineCollector((line) => {
        if (line.startsWith('out_time_us=')) elapsed = Number(line.slice(12)) / 1_000_000;
      });
      child.stdout.setEncoding('utf8').on('data', (chunk) => {
        // Forgets the last position, so a chunk without a time line reports null and not an old
        // value.
        elapsed = null;
        progress.write(chunk);
        onPercent(percentOf(elapsed, duration));
      });
      child.stderr.setEncoding('utf8').on('data', (chunk) => {
        // Keeps the end of the output, the last 8000 characters, so a talkative failure cannot
        // fill the memory.
        errors = (errors + chunk).slice(-KEPT_ERRORS);
      });
      const [code, endSignal] = await once(child, 'close');
      running.delete(child);
      if (code === 0) return;
      // After an abort the kill is the expected end, so the signal's reason is thrown and no
      // FFmpeg error is logged.
      signal.throwIfAborted();
      const reason = code === null ? `signal ${endSignal ?? 'unknown'}` : `code ${code}`;
      const message = errors.trim()
        ? `FFmpeg exited with ${reason}: ${errors.trim()}`
        : `FFmpeg exited with ${reason} while converting ${basename(path)} using ${ffmpeg}; it did not provide an error message.`;
      console.error(message);
      throw new Error(message);
    },
  };
}

function percentOf(elapsed: number | null, duration: number): number | null {
  if (elapsed === null || duration <= 0 || !Number.isFinite(elapsed)) return null;
  // 45 of 90 seconds give 50. It stops at 99 because the file is finished only when the process
  // has ended well.
  return Math.min(99, Math.max(0, Math.round((elapsed / duration) * 100)));
}

function conversionArguments(path: string, outputPath: string): string[] {
  // Never enlarges, since the box is no bigger than the source. 2048 by 1200 fits as 1920 by 1125
  // and becomes 1920 by 1124, because yuv420p needs even sides.
  const size = "scale=w='min(1920,iw)':h='min(1920,ih)':force_original_aspect_ratio=decrease:force_divisible_by=2";
  return [
    ...['-hide_banner', '-loglevel', 'error', '-nostdin', '-y', ...filmInput(path)],
    // Only usable sound (u): phones add a spatial track of a codec that FFmpeg does not know.
    ...['-map', '0:v:0', '-map', '0:a:u?', '-sn', '-dn', '-vf', size],
    ...['-c:v', 'libx264', '-preset', 'veryfast', '-crf', '23', '-pix_fmt', 'yuv420p'],
    ...['-c:a', 'aac', '-b:a', '128k', '-movflags', '+faststart', '-progress', 'pipe:1', '-nostats', outputPath],
  ];
}

/** A video's length in seconds, as far as a probe program lies beside FFmpeg; 0 when unknown. */
export async function readDuration(path: string, ffmpeg: string): Promise<number> {
  const ffprobe = locateFfprobe(ffmpeg);
  if (!ffprobe) return 0;
  const question = [
    '-v',
    'error',
    '-show_entries',
    'format=duration',
    '-of',
    'default=noprint_wrappers=1:nokey=1',
    ...filmInput(path),
  ];
  try {
    const { stdout } = await runProgram(ffprobe, question, { timeoutMs: 15_000 });
    // Text that is no number becomes NaN and then 0, the same answer as for a failed probe.
    return Number(stdout.toString('utf8').trim()) || 0;
  } catch {
    return 0;
  }
}
