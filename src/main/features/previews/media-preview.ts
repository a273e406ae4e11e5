import { basename } from 'node:path';
import { errorText } from '../../../shared/values.ts';
import type { ExifToolProcess } from '../../integrations/media-tools/exiftool.ts';
import { filmInput } from '../../integrations/media-tools/ffmpeg.ts';
import { runProgram } from '../../integrations/media-tools/run-program.ts';
import { extensionOf } from '../../platform/file-names.ts';
import { createImagePreview, createImagePreviewFromBuffer, type ImageTools } from './image-preview.ts';
import { renderVector, throughQuickLook, type VectorTools } from './vector-preview.ts';

interface MediaPreviewTools extends ImageTools {
  exiftool: Pick<ExifToolProcess, 'readBinaryTag'>;
  locateFfmpeg(): string;
}

interface MediaPreviewRequest {
  path: string;
  outputPath: string;
  maxPixels: number;
  /** A finished preview of a larger size: much cheaper than the file itself. */
  larger: string | null;
  epsBasedAi: boolean;
  isImage: boolean;
  /** For a heavy drawing that has failed with `TookTooLong` before. */
  patient: boolean;
}

export type RenderMediaPreview = (request: MediaPreviewRequest) => Promise<void>;

/**
 * Turns any media file into one JPEG with the right tool for its kind; fails when none could, and with `TookTooLong` for
 * a drawing that needs patience.
 */
export function createMediaPreviewRenderer(tools: MediaPreviewTools): RenderMediaPreview {
  const createPreview: VectorTools['createPreview'] = (path, outputPath, maxPixels) =>
    createImagePreview(path, outputPath, maxPixels, tools);
  const vectorTools = { exiftool: tools.exiftool, createPreview };

  return async ({ path, outputPath, maxPixels, larger, epsBasedAi, isImage, patient }) => {
    if (larger) return createPreview(larger, outputPath, maxPixels);
    const extension = extensionOf(path);
    const drawsVector = extension === '.eps' || epsBasedAi || (extension === '.ai' && process.platform !== 'darwin');
    if (drawsVector && (await renderVector(path, outputPath, maxPixels, vectorTools))) return;
    if (extension === '.ai') {
      const warn = (error: unknown) =>
        console.warn(`Quick Look could not render AI preview for ${basename(path)}: ${errorText(error)}`);
      if (await throughQuickLook(path, outputPath, maxPixels, vectorTools, 'ferlane-ai-preview-', warn)) return;
    }
    if (isImage) return createImagePreview(path, outputPath, maxPixels, tools, patient);
    if (extension === '.eps' || extension === '.ai') throw new Error('No program here can draw this file.');
    await createImagePreviewFromBuffer(await firstFrame(path, tools.locateFfmpeg()), outputPath, maxPixels);
  };
}

/** A video's first picture, which also stands in for the system's file thumbnails. */
async function firstFrame(path: string, ffmpeg: string): Promise<Buffer> {
  // Several threads would decode a frame each. Films have the colours of HDTV, also where they do not say so.
  const decoding = ['-threads', '1', '-colorspace', 'bt709'];
  const input = ['-hide_banner', '-loglevel', 'error', '-nostdin', ...decoding, ...filmInput(path), '-map', '0:v:0'];
  const colors = ['-vf', 'scale=out_color_matrix=bt601:out_range=pc'];
  const output = [...colors, '-frames:v', '1', '-f', 'image2pipe', '-vcodec', 'mjpeg', '-q:v', '2', 'pipe:1'];
  const { stdout } = await runProgram(ffmpeg, [...input, ...output], {
    timeoutMs: 30_000,
    maxOutputBytes: 64 * 1024 * 1024,
  });
  return stdout;
}
