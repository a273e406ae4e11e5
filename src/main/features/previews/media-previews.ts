import { mkdir, rename, rm, stat } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { pathToFileURL } from 'node:url';
import type { PreviewUrl } from '../../../shared/records/preview.ts';
import { MEDIA_EXTENSIONS } from '../../../shared/rules/media-types.ts';
import { errorText } from '../../../shared/values.ts';
import { exists } from '../../platform/exists.ts';
import { extensionOf } from '../../platform/file-names.ts';
import { TookTooLong } from '../../platform/process-client.ts';
import { findVectorPreviewCompanions } from '../assets/files/vector-companions.ts';
import { imageWorkload, type Workload } from './image-dimensions.ts';
import type { RenderMediaPreview } from './media-preview.ts';
import { type FileState, fileKey, findLargerPreview, pipelineFor } from './preview-cache.ts';
import { createPreviewConsumers, resultOrAbort } from './preview-consumers.ts';
import type { SvgDrawing } from './svg-drawing.ts';
import type { ThumbnailQueue } from './thumbnail-queue.ts';
import type { PreviewTimer, PreviewTrace } from './timing.ts';
import { isEpsBasedIllustrator } from './vector-size.ts';

const PAUSE_MS = 20;
const LONGEST_WAIT_MS = 1500;
/** A page asks in waves, and a user who looks for another folder goes on at once. */
const QUIET_MS = 150;

interface PreviewOptions {
  signal?: AbortSignal | undefined;
  /** Somebody looks at an empty place: ahead of all background work. */
  interactive?: boolean;
  background?: boolean;
  /** The user has asked for something that cannot go on without it: a drawing that was given up is tried again. */
  needed?: boolean;
}

export interface MediaPreviews {
  /** The cached picture of a media file at one of the fixed sizes; null when there can be none. Never fails. */
  getCachedMediaPreview(path: unknown, maxPixels: number, options?: PreviewOptions): Promise<PreviewUrl | null>;
  /** Resolves once no page waits for a picture. Whoever scrolls on and on holds other work up for a moment only. */
  whenScreenIsServed(): Promise<void>;
  /** The pictures being made, by key. */
  jobs: ReadonlyMap<string, Promise<PreviewUrl | null>>;
}

interface Dependencies {
  folder: string;
  queue: ThumbnailQueue;
  render: RenderMediaPreview;
  giveAnotherTry: SvgDrawing['giveAnotherTry'];
  isShuttingDown(): boolean;
  timer: PreviewTimer;
}

/** One shared job for each picture, which any number of callers can join and leave. */
export function createMediaPreviews(dependencies: Dependencies): MediaPreviews {
  const { folder, queue, isShuttingDown, timer } = dependencies;
  const jobs = new Map<string, Promise<PreviewUrl | null>>();
  const consumers = createPreviewConsumers();
  /** Requests for empty places on a screen. */
  let awaited = 0;
  let lastServed = Number.NEGATIVE_INFINITY;
  const isScreenWaiting = () => awaited > 0 || performance.now() < lastServed + QUIET_MS;

  const find = async (path: string, maxPixels: number, options: PreviewOptions, trace: PreviewTrace) => {
    const shown = (await findVectorPreviewCompanions(path))?.previewPath ?? path;
    const state = await stat(shown);
    if (!state.isFile()) return null;
    const epsBasedAi = await isEpsBasedIllustrator(shown);
    const pipeline = pipelineFor(shown, epsBasedAi);
    const key = fileKey(shown, state, maxPixels, pipeline);
    const cached = join(folder, `${key}.jpg`);
    if (await exists(cached)) {
      trace.outcome = 'hit';
      return pathToFileURL(cached).href;
    }
    trace.outcome = 'generated';
    if (options.needed) dependencies.giveAnotherTry(shown);
    const release = consumers.join(key, options);
    try {
      const job =
        jobs.get(key) ??
        startJob(key, { path: shown, listedAs: path, state, maxPixels, pipeline, epsBasedAi, cached, trace });
      queue.pump();
      return await resultOrAbort(job, options.signal);
    } finally {
      release();
    }
  };

  const startJob = (key: string, picture: Picture) => {
    const job = queueJob(key, picture).finally(() => {
      if (jobs.get(key) === job) jobs.delete(key);
    });
    jobs.set(key, job);
    return job;
  };

  const queueJob = async (key: string, picture: Picture) => {
    const { path, state, maxPixels, pipeline } = picture;
    const larger = await findLargerPreview(folder, path, state, maxPixels, pipeline);
    const { isImage, workload } = larger ? ({ isImage: true, workload: 'light' } as const) : await imageWorkload(path);
    const draw = (load: Workload, patient: boolean) =>
      queue.add({
        path: picture.listedAs,
        workload: load,
        isInteractive: () => consumers.interactive(key),
        run: async () => {
          // A job that has started always finishes: its picture serves later callers.
          if (consumers.has(key)) return make(picture, { larger, isImage, patient }, dependencies);
          // Forgotten at once: whoever asks from now on wants a picture, not this answer.
          jobs.delete(key);
          return null;
        },
      });
    return draw(workload, false).catch((error) => {
      if (error instanceof TookTooLong) return draw('slow drawing', true);
      throw error;
    });
  };

  return {
    jobs,
    whenScreenIsServed: async () => {
      const end = performance.now() + LONGEST_WAIT_MS;
      while (isScreenWaiting() && performance.now() < end) await wait(PAUSE_MS, undefined, { ref: false });
    },
    getCachedMediaPreview: async (path, maxPixels, options = {}) => {
      if (options.signal?.aborted || isShuttingDown() || typeof path !== 'string') return null;
      if (!MEDIA_EXTENSIONS.has(extensionOf(path))) return null;
      const label = `px=${maxPixels}${options.background ? ' bg' : ''}`;
      if (options.interactive) awaited += 1;
      const picture = await timer.preview(path, label, (trace) =>
        find(path, maxPixels, options, trace).catch(() => null),
      );
      if (options.interactive) {
        awaited -= 1;
        lastServed = performance.now();
      }
      return picture;
    },
  };
}

interface Picture {
  path: string;
  /** The file that the page shows, and names in its order of wishes; a vector's picture may be another file. */
  listedAs: string;
  state: FileState;
  maxPixels: number;
  pipeline: string;
  epsBasedAi: boolean;
  cached: string;
  /** Of the request that began the work. */
  trace: PreviewTrace;
}

/** Null when there can be no picture. Fails with `TookTooLong` when a `patient` try may still bring one. */
async function make(
  picture: Picture,
  way: { larger: string | null; isImage: boolean; patient: boolean },
  dependencies: Dependencies,
) {
  const { path, maxPixels, epsBasedAi, cached } = picture;
  const [temporary, started] = [`${cached}.part.jpg`, performance.now()];
  try {
    await mkdir(dependencies.folder, { recursive: true });
    await dependencies.render({ path, outputPath: temporary, maxPixels, epsBasedAi, ...way });
    picture.trace.renderMs = performance.now() - started;
    if (dependencies.isShuttingDown()) return null;
    await rename(temporary, cached);
    return pathToFileURL(cached).href;
  } catch (error) {
    if (error instanceof TookTooLong && !way.patient) throw error;
    console.warn(`Unable to create media preview for ${basename(path)}: ${errorText(error)}`);
    return null;
  } finally {
    await rm(temporary, { force: true }).catch(() => {});
  }
}
