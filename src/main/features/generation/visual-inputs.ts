/*
 * Turns an asset into the JPEG data addresses that are sent for its metadata. A photo is drawn
 * here when its format and size allow it, otherwise read from the preview service, and both ways
 * end in the same fitting step. A video goes to the sampler with a limited number of stills; the
 * photo detail has no influence on it.
 */
import { readFile } from 'node:fs/promises';
import { fileURLToPath } from 'node:url';
import type { AssetRecord } from '../../../shared/records/asset.ts';
import { ui } from '../../../shared/ui.ts';
import { extensionOf } from '../../platform/file-names.ts';
import { createSlots } from '../../platform/slots.ts';
import { imageWorkload } from '../previews/image-dimensions.ts';
import type { MediaPreviews } from '../previews/media-previews.ts';
import { drawPhoto, prepareMetadataPreview } from './fitted-preview.ts';
import { jpegAddress } from './image-budget.ts';
import { createVideoFrameSampler } from './video-stills.ts';

const EDGES: Record<string, number> = { low: 512, medium: 1024, high: 2048, original: 4000 };
/** What libvips reads by itself. All others are drawn by the preview service, and so is what needs the memory for itself. */
const PLAIN_PHOTOS = new Set(['.jpg', '.jpeg', '.png', '.tif', '.tiff', '.webp']);
/** The threads that draw also read files, for everybody. */
const DRAWN_AT_ONCE = 4;
const STILLS = { usual: 6, fewest: 3, most: 16 };

export interface VisualDependencies {
  getCachedMediaPreview: MediaPreviews['getCachedMediaPreview'];
  locateFfmpeg(): string;
}

type VisualAsset = Pick<AssetRecord, 'path' | 'isVideo' | 'technical'>;

/** The pictures from which the server writes an asset's metadata: one of a still, several of a video. */
export type CreateVisualInputs = (
  asset: VisualAsset,
  photoDetail?: unknown,
  videoStills?: unknown,
) => Promise<Buffer[]>;

export function createVisualInputs({ getCachedMediaPreview, locateFfmpeg }: VisualDependencies): CreateVisualInputs {
  const sampleVideo = createVideoFrameSampler({ locateFfmpeg });

  // Made once for all requests, so the limit holds for them together.
  const inSlot = createSlots(DRAWN_AT_ONCE);

  async function pictureOf(path: string, photoDetail: unknown): Promise<Buffer> {
    // An unknown detail counts as medium.
    const edge = EDGES[String(photoDetail)] ?? 1024;
    // The size is looked up only for the plain formats; the others go to the preview service
    // anyway.
    const isPlain = PLAIN_PHOTOS.has(extensionOf(path)) && (await imageWorkload(path)).workload !== 'huge';
    // A failed drawing is not the end: null leads on to the preview service, and only its failure
    // reaches the caller.
    const drawn = isPlain ? await inSlot(() => drawPhoto(path, edge)).catch(() => null) : null;
    return jpegAddress(await prepareMetadataPreview(drawn ?? (await readPreview(path, edge)), edge));
  }

  async function readPreview(path: string, edge: number): Promise<Buffer> {
    const preview = await getCachedMediaPreview(path, edge, { interactive: true, needed: true });
    if (!preview) throw new Error(ui('Could not prepare an image for AI analysis.'));
    return readFile(fileURLToPath(preview));
  }

  return async ({ path, isVideo, technical }, photoDetail = 'medium', videoStills = STILLS.usual) => {
    if (!isVideo) return [await pictureOf(path, photoDetail)];
    const duration = Number(technical?.duration);
    // A missing duration becomes NaN and null becomes 0; neither gives times to sample at.
    if (!Number.isFinite(duration) || duration <= 0) {
      throw new Error(ui('Video duration is unavailable; the video cannot be sampled.'));
    }
    // 0.4 is cut to 0 and so becomes the usual 6, while -5 stays a number and is raised to 3.
    const wanted = Math.trunc(Number(videoStills)) || STILLS.usual;
    return sampleVideo(path, duration, Math.min(STILLS.most, Math.max(STILLS.fewest, wanted)));
  };
}
