/*
 * Makes a preview picture of a vector file from one of three sources, tried in turn: a picture
 * stored in the file's tags, a Ghostscript drawing, and on macOS a Quick Look drawing. A step
 * answers true once its preview is made and false to hand over to the next, so an error while
 * reading or drawing becomes false. The two drawing steps produce an intermediate PNG, which
 * createPreview turns into the final preview and which is removed afterwards whether that worked
 * or not.
 */
import { mkdtemp, readdir, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { errorText } from '../../../shared/values.ts';
import type { ExifToolProcess } from '../../integrations/media-tools/exiftool.ts';
import { drawPostScript, ghostscriptExecutable } from '../../integrations/media-tools/ghostscript.ts';
import { runProgram } from '../../integrations/media-tools/run-program.ts';
import { imageDimensions } from './image-dimensions.ts';
import { createImagePreviewFromBuffer } from './image-preview.ts';

export interface VectorTools {
  exiftool: Pick<ExifToolProcess, 'readBinaryTag'>;
  /** Makes the preview of a rendered picture. */
  createPreview(path: string, outputPath: string, maxPixels: number): Promise<void>;
}

/** The ways to a picture of an EPS or Illustrator file, the cheapest first; answers whether one led there. */
export async function renderVector(
  path: string,
  outputPath: string,
  maxPixels: number,
  tools: VectorTools,
): Promise<boolean> {
  return (
    (await extractEmbedded(path, outputPath, maxPixels, tools)) ||
    (await throughGhostscript(path, outputPath, maxPixels, tools)) ||
    (await throughQuickLook(path, outputPath, maxPixels, tools, 'ferlane-eps-preview-'))
  );
}

async function extractEmbedded(path: string, outputPath: string, maxPixels: number, { exiftool }: VectorTools) {
  for (const tag of ['TIFFPreview', 'PreviewImage', 'ThumbnailImage']) {
    // The try sits inside the loop, so a missing tag and a stored picture that cannot be decoded
    // both lead on to the next tag.
    try {
      await createImagePreviewFromBuffer(await exiftool.readBinaryTag(path, tag), outputPath, maxPixels);
      return true;
    } catch {
      // Most files carry only one of them, or none.
    }
  }
  return false;
}

async function throughGhostscript(path: string, outputPath: string, maxPixels: number, tools: VectorTools) {
  const picture = `${outputPath}.eps.png`;
  try {
    if (!(await renderEpsWithGhostscript(path, picture, maxPixels))) return false;
    await tools.createPreview(picture, outputPath, maxPixels);
    return true;
  } catch (error) {
    console.warn(`Ghostscript could not render EPS preview for ${basename(path)}: ${errorText(error)}`);
    return false;
  } finally {
    // With force, the removal also passes when no picture was written, as after the early return.
    await rm(picture, { force: true });
  }
}

/** Writes a PNG at just the resolution that gives the size; false without Ghostscript or without a known size. */
async function renderEpsWithGhostscript(path: string, outputPath: string, maxPixels: number): Promise<boolean> {
  const program = ghostscriptExecutable();
  if (!program) return false;
  const { width = 0, height = 0 } = await imageDimensions(path);
  if (!width || !height) return false;
  // A PostScript point is 1/72 inch, so a 500 × 250 point box and maxPixels 1000 give 144 dpi and
  // a 1000 × 500 picture. The cap of 600 holds for tiny boxes: 50 points would need 1440 dpi and
  // come out about 417 pixels long instead.
  const resolution = Math.min(600, Math.max(1, (maxPixels * 72) / Math.max(width, height)));
  const drawing = ['-dEPSCrop', '-sDEVICE=pngalpha', '-dTextAlphaBits=4', '-dGraphicsAlphaBits=4', `-r${resolution}`];
  await drawPostScript(program, path, outputPath, drawing);
  return true;
}

/** macOS draws many kinds of file itself. */
export async function throughQuickLook(
  path: string,
  outputPath: string,
  maxPixels: number,
  { createPreview }: Pick<VectorTools, 'createPreview'>,
  folderPrefix: string,
  onError: (error: unknown) => void = () => {},
): Promise<boolean> {
  if (process.platform !== 'darwin') return false;
  const folder = await mkdtemp(join(tmpdir(), folderPrefix));
  try {
    await runProgram('/usr/bin/qlmanage', ['-t', '-s', String(maxPixels), '-o', folder, path], { timeoutMs: 30_000 });
    // The folder was made for this run alone, so a PNG in it is the drawing, whatever name the
    // tool gave it.
    const picture = (await readdir(folder)).find((name) => name.toLowerCase().endsWith('.png'));
    if (!picture) return false;
    await createPreview(join(folder, picture), outputPath, maxPixels);
    return true;
  } catch (error) {
    onError(error);
    return false;
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}
