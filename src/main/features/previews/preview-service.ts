/*
 * Wires the parts that draw, cache and deliver previews into one service, and holds hardly any
 * logic itself. One thumbnail queue is shared by the renderer, the page requests, the work ahead
 * of scrolling and the timer, so all of them see the same load. Requests from pages enter through
 * the handlers, pass through the request layer to the cached previews, and reach a renderer that
 * chooses among the tools given to it. Playback copies run beside this, with their own folder and
 * without the queue.
 */
import type { Stats } from 'node:fs';
import { join } from 'node:path';
import type { DesktopWindow } from '../../../desktop/types.ts';
import type { FileMove } from '../../../shared/records/asset.ts';
import type { ExifToolProcess } from '../../integrations/media-tools/exiftool.ts';
import type { WorkspaceGroup } from '../../ipc/caller.ts';
import type { PageMessages } from '../../ipc/page-messages.ts';
import { createWorkerClient } from '../../platform/worker-client.ts';
import type { HeicQuestion } from './heic.worker.ts';
import { createHeicPreviews } from './heic-previews.ts';
import type { ConvertHeic } from './image-preview.ts';
import { createMediaPreviewRenderer } from './media-preview.ts';
import { createMediaPreviews, type MediaPreviews } from './media-previews.ts';
import { createPlaceholders } from './placeholders.ts';
import { createPlaybackCopies } from './playback-copies.ts';
import { carryPreviewsOver, linkMovedPreviews } from './preview-cache.ts';
import { createPreviewRequests } from './preview-requests.ts';
import { createPrewarm } from './prewarm.ts';
import type { SvgDrawing } from './svg-drawing.ts';
import { createThumbnailQueue } from './thumbnail-queue.ts';
import { createPreviewTimer } from './timing.ts';

interface PreviewServiceDependencies {
  /**
   * Root of three separate caches: thumbnails, heic-previews and video-playback.
   */
  userData: string;
  appRoot: string;
  /**
   * Only reading a binary tag is needed, so a caller may pass something smaller than the whole
   * ExifTool process.
   */
  exiftool: Pick<ExifToolProcess, 'readBinaryTag'>;
  messages: PageMessages;
  svg: SvgDrawing;
  locateFfmpeg(): string;
  isShuttingDown(): boolean;
}

interface PreviewService extends Pick<MediaPreviews, 'getCachedMediaPreview' | 'whenScreenIsServed'> {
  /** See `createPreviewRequests`. */
  drawAhead(window: DesktopWindow, paths: readonly string[]): void;
  handlers: WorkspaceGroup<'previews'>;
  /** Keeps a file's pictures after the program itself has written its tags. */
  preserveMetadataPreviews(path: string, before: Stats, after: Stats): Promise<void>;
  /** Keeps the pictures of files that the program itself has moved or renamed. */
  preserveMovedPreviews(moves: readonly FileMove[]): Promise<void>;
  /**
   * What is still under way at the moment of the call: preview jobs and playback copies. Work
   * begun later is not in the list.
   */
  pendingPreviews(): Promise<unknown>[];
  stopProcesses(): void;
}

/** Every picture that the pages show in place of a media file, and the videos that they can play. */
export function createPreviewService(dependencies: PreviewServiceDependencies): PreviewService {
  const { userData, appRoot, exiftool, messages, svg, locateFfmpeg, isShuttingDown } = dependencies;
  // Placeholders, cached previews and both preserve methods must use this same folder; otherwise
  // pictures would be carried over to where nobody looks.
  const folder = join(userData, 'thumbnails');
  const askHeic = createWorkerClient<HeicQuestion, Uint8Array>(
    join(appRoot, 'src/main/features/previews/heic.worker.js'),
  );
  // One worker client serves both the thumbnails of HEIC files and their full previews.
  const convertHeic: ConvertHeic = (path, quality) => askHeic({ path, quality });

  const queue = createThumbnailQueue(isShuttingDown);
  const timer = createPreviewTimer(queue);
  const { getCachedMediaPreview, whenScreenIsServed, jobs } = createMediaPreviews({
    folder,
    queue,
    timer,
    isShuttingDown,
    render: createMediaPreviewRenderer({ exiftool, convertHeic, svg, locateFfmpeg }),
    giveAnotherTry: svg.giveAnotherTry,
  });
  const playback = createPlaybackCopies({
    folder: join(userData, 'video-playback'),
    messages,
    locateFfmpeg,
    isShuttingDown,
  });
  const getHeicPreview = createHeicPreviews({ folder: join(userData, 'heic-previews'), convertHeic });

  // drawAhead is taken out because the main process calls it with a window; everything left over
  // is a page handler and is spread into the handlers below.
  const { drawAhead, ...pictures } = createPreviewRequests({
    getCachedMediaPreview,
    queue,
    getEmbeddedPlaceholder: createPlaceholders({ folder, isShuttingDown, timer }),
    prewarmThumbnails: createPrewarm({ getCachedMediaPreview, queue, isShuttingDown }),
  });

  return {
    getCachedMediaPreview,
    whenScreenIsServed,
    drawAhead,
    handlers: {
      ...pictures,
      // Pages cancel thumbnails and video conversions through this one call, and the id does not
      // tell which it belongs to, so both sides are told. It must stand after the spread, or the
      // plain thumbnail version would replace it.
      cancelThumbnail: (caller, requestId) => {
        playback.cancel(caller.window, requestId);
        return pictures.cancelThumbnail(caller, requestId);
      },
      getHeicPreview: (_caller, path) => getHeicPreview(path),
      getVideoPlayback: playback.getVideoPlayback,
    },
    // The stats from both sides of the write are needed, since a changed file time leads to a
    // different cached picture. The map of jobs goes along so that pictures still being made are
    // known too.
    preserveMetadataPreviews: (path, before, after) => carryPreviewsOver(folder, path, before, after, jobs),
    preserveMovedPreviews: (moves) => linkMovedPreviews(folder, moves),
    pendingPreviews: () => [...jobs.values(), ...playback.pending()],
    stopProcesses: playback.stop,
  };
}
