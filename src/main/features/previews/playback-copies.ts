/*
 * Converts videos into MP4 copies with FFmpeg and keeps them in a folder under a key of path, size
 * and modification time. Requests for the same path join one job, and its progress goes to every
 * listener still in that job's set. A job is aborted when a cancellation takes away its last
 * listener. The copy is written under a temporary name and gets its final one only when it is
 * complete.
 */
import { randomBytes } from 'node:crypto';
import { mkdir, rename, rm, stat } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import type { DesktopWindow } from '../../../desktop/types.ts';
import type { PreviewUrl, VideoProxyProgress } from '../../../shared/records/preview.ts';
import { VIDEO_EXTENSIONS } from '../../../shared/rules/media-types.ts';
import { ui } from '../../../shared/ui.ts';
import type { WorkspaceGroup } from '../../ipc/caller.ts';
import type { PageMessages } from '../../ipc/page-messages.ts';
import { extensionOf } from '../../platform/file-names.ts';
import { fileKey, isFilledFile } from './preview-cache.ts';
import { type Conversion, createTranscoder, readDuration } from './transcode.ts';

interface Listener {
  window: DesktopWindow;
  requestId: string;
}

interface PlaybackJob {
  /**
   * Read anew for each progress message, so those who join late get the messages from then on.
   */
  listeners: Set<Listener>;
  /** Nobody waits for it any more. */
  unwanted: AbortController;
  promise: Promise<PreviewUrl>;
}

interface Dependencies {
  folder: string;
  messages: PageMessages;
  locateFfmpeg(): string;
  isShuttingDown(): boolean;
}

interface PlaybackCopies {
  getVideoPlayback: WorkspaceGroup<'previews'>['getVideoPlayback'];
  /** Takes a request back; a conversion that is left without one ends. */
  cancel(window: DesktopWindow, requestId: string): void;
  pending(): Promise<unknown>[];
  /** Ends every running conversion; its requests fail. */
  stop(): void;
}

/** Copies that the page can play of videos that it cannot: made once, shared by all who wait. */
export function createPlaybackCopies(dependencies: Dependencies): PlaybackCopies {
  const { messages } = dependencies;
  const jobs = new Map<string, PlaybackJob>();
  const transcoder = createTranscoder();

  const startJob = (path: string): PlaybackJob => {
    const listeners = new Set<Listener>();
    const report = (phase: VideoProxyProgress['phase'], percent: number | null) => {
      // One message for each request, not for each window: a window that asked twice gets two,
      // told apart by `requestId`.
      for (const { window, requestId } of listeners) {
        messages.to(window, 'onVideoProxyProgress', { path, requestId, phase, percent });
      }
    };
    // The resolved path, so that different spellings of one path share a job.
    const key = resolve(path);
    const unwanted = new AbortController();
    const transcode: Transcode = (conversion) => transcoder.run(conversion, unwanted.signal);
    const promise = makeCopy(path, transcode, report, dependencies).finally(() => {
      // A cancelled job has already left the map, and a newer one may hold its key by the time
      // this runs; the comparison keeps that one in place.
      if (jobs.get(key) === job) jobs.delete(key);
    });
    const job: PlaybackJob = { listeners, unwanted, promise };
    jobs.set(key, job);
    return job;
  };

  return {
    pending: () => [...jobs.values()].map(({ promise }) => promise),
    stop: transcoder.stop,
    cancel: (window, requestId) => {
      for (const [key, { listeners, unwanted }] of jobs) {
        const listener = [...listeners].find((one) => one.window === window && one.requestId === requestId);
        if (!listener) continue;
        // Ends the progress messages for this request. Its call still waits for the job, and if
        // others keep the job alive it receives the same result as they do.
        listeners.delete(listener);
        if (listeners.size > 0) continue;
        // Removed before the abort, so that a request arriving now begins a new job instead of
        // joining one that is ending.
        jobs.delete(key);
        unwanted.abort();
      }
    },
    getVideoPlayback: async ({ window }, path, requestId) => {
      if (typeof path !== 'string' || !VIDEO_EXTENSIONS.has(extensionOf(path))) {
        throw new Error(ui('A supported video file is required.'));
      }
      // Nothing is awaited between the lookup and adding the listener, so a cancellation cannot
      // find the new job without its first listener.
      const job = jobs.get(resolve(path)) ?? startJob(path);
      const listener = { window, requestId: String(requestId ?? '') };
      job.listeners.add(listener);
      try {
        return await job.promise;
      } finally {
        // Removes this very object: two requests with equal window and id remain two listeners.
        job.listeners.delete(listener);
      }
    },
  };
}

type Report = (phase: VideoProxyProgress['phase'], percent: number | null) => void;
type Transcode = (conversion: Conversion) => Promise<void>;

async function makeCopy(
  path: string,
  transcode: Transcode,
  report: Report,
  { folder, locateFfmpeg, isShuttingDown }: Dependencies,
): Promise<PreviewUrl> {
  const state = await stat(path).catch(() => null);
  if (!state?.isFile()) throw new Error(ui('The video file is unavailable.'));
  const cached = join(folder, `${fileKey(path, state, 'h264-1080p-v1')}.mp4`);
  // A finished copy is returned without any progress message, not even `ready`.
  if (await isFilledFile(cached)) return pathToFileURL(cached).href;
  if (isShuttingDown()) throw new Error('The app is closing.');

  // The random part keeps apart two conversions of the same video, such as a cancelled one still
  // cleaning up and its successor, whose file would otherwise be deleted by the `finally` below.
  const temporary = `${cached}.${process.pid}.${randomBytes(5).toString('hex')}.part.mp4`;
  const ffmpeg = locateFfmpeg();
  const duration = await readDuration(path, ffmpeg);
  try {
    await mkdir(folder, { recursive: true });
    report('starting', 0);
    await transcode({
      ffmpeg,
      path,
      outputPath: temporary,
      duration,
      onPercent: (value) => report('transcoding', value),
    });
    // Checked before the rename, because a file under the final name is taken for a finished copy
    // from then on.
    if (!(await isFilledFile(temporary))) throw new Error(ui('FFmpeg created an empty playback copy.'));
    if (isShuttingDown()) throw new Error('The app is closing.');
    await rename(temporary, cached);
    report('ready', 100);
    return pathToFileURL(cached).href;
  } finally {
    // After a successful rename nothing is left under this name, and `force` makes that no error.
    await rm(temporary, { force: true });
  }
}
