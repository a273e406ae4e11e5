/*
 * Draws image files as bounded JPEGs, choosing the decoder by extension: SVGs go to the `svg`
 * tool, HEICs to `sips` on macOS and to `convertHeic` elsewhere, the rest to sharp. The sharp
 * paths share `fitted`, which turns, shrinks and whitens the picture. Damaged JPEGs get a second
 * attempt through `drawReadablePart`.
 */
import { readFile, writeFile } from 'node:fs/promises';
import type { Sharp } from 'sharp';
import { openPicture } from '../../integrations/media-tools/open-picture.ts';
import { runProgram } from '../../integrations/media-tools/run-program.ts';
import { extensionOf } from '../../platform/file-names.ts';
import { drawReadablePart } from './damaged-jpeg.ts';
import type { SvgDrawing } from './svg-drawing.ts';

/** Programs that decode what libvips does not decode here. */
export interface ImageTools {
  convertHeic: ConvertHeic;
  svg: Pick<SvgDrawing, 'createPreview'>;
}

export type ConvertHeic = (path: string, quality: number) => Promise<Uint8Array>;

/**
 * Writes an image's preview: upright, at most `maxPixels` on its longer edge, on white. Being `patient` helps heavy
 * drawings only; see `SvgDrawing`.
 */
export async function createImagePreview(
  path: string,
  outputPath: string,
  maxPixels: number,
  { convertHeic, svg }: ImageTools,
  patient = false,
): Promise<void> {
  const extension = extensionOf(path);
  if (extension === '.svg') return svg.createPreview(path, outputPath, maxPixels, patient);
  if (extension === '.heic') {
    if (process.platform === 'darwin') return sipsPreview(path, outputPath, maxPixels);
    return createImagePreviewFromBuffer(await convertHeic(path, 0.88), outputPath, maxPixels);
  }
  await drawSharp(path, outputPath, maxPixels);
}

/** The same for a drawing; it can take any time. */
export async function createSvgPreview(path: string, outputPath: string, maxPixels: number): Promise<void> {
  const thumbnail = await svgThumbnail(path);
  if (thumbnail) await createImagePreviewFromBuffer(thumbnail, outputPath, maxPixels);
  else await drawSharp(path, outputPath, maxPixels);
}

async function drawSharp(path: string, outputPath: string, maxPixels: number): Promise<void> {
  // Takes bytes as well as a path, because `drawReadablePart` calls it with ever different
  // beginnings of the file.
  const draw = async (source: string | Uint8Array) =>
    (await fitted(source, maxPixels)).sharpen({ sigma: 0.5 }).jpeg({ quality: 88 }).toBuffer();
  const drawDamaged = (error: unknown) => {
    if (isJpeg(path)) return drawReadablePart(path, draw, error);
    throw error;
  };
  // The output is written once a whole picture is in memory, so a failed decode leaves no partial
  // file.
  await writeFile(outputPath, await draw(path).catch(drawDamaged));
}

export async function createImagePreviewFromBuffer(
  bytes: Uint8Array | null,
  outputPath: string,
  maxPixels: number,
): Promise<void> {
  if (!bytes?.length) throw new Error('The embedded image preview is empty.');
  await (await fitted(bytes, maxPixels)).jpeg({ quality: 88 }).toFile(outputPath);
}

const isJpeg = (path: string): boolean => ['.jpg', '.jpeg'].includes(extensionOf(path));

async function fitted(source: string | Uint8Array, maxPixels: number): Promise<Sharp> {
  // Turning comes before `resize`, and `flatten` is needed because JPEG has no transparency. With
  // `maxPixels` 1500, a 6000 x 4000 photo becomes 1500 x 1000, while an 800 x 600 one keeps its
  // size.
  return (await openPicture(source, { failOn: 'none', pages: 1 }))
    .rotate()
    .resize(maxPixels, maxPixels, { fit: 'inside', withoutEnlargement: true })
    .flatten({ background: '#ffffff' });
}

/**
 * The name must follow `<` directly, so the `<xmpGImg:image` of an embedded thumbnail does not
 * count as a drawn `<image`.
 */
const drawingElement = /<(?:path|rect|circle|ellipse|line|polyline|polygon|text|image|use)\b/i;

/** The picture inside an SVG that draws nothing itself. */
async function svgThumbnail(path: string): Promise<Buffer | null> {
  const text = await readFile(path, 'utf8');
  if (drawingElement.test(text)) return null;
  const [, encoded = ''] = /<xmpGImg:image[^<>]*>([^<]*)</i.exec(text) ?? [];
  // Line feeds may be written as `&#xA;` or `&#10;`; left in, their letters and digits would be
  // decoded as base64 data. Without a thumbnail the buffer is empty and the answer null, and the
  // caller draws the SVG itself.
  const bytes = Buffer.from(encoded.replace(/&#(?:x0*a|0*10);|\s/gi, ''), 'base64');
  return bytes.length > 0 ? bytes : null;
}

async function sipsPreview(path: string, outputPath: string, maxPixels: number): Promise<void> {
  // `-Z` limits the longer edge and keeps the proportions.
  const conversion = ['-s', 'format', 'jpeg', '-Z', String(maxPixels), path, '--out', outputPath];
  await runProgram('/usr/bin/sips', conversion, { timeoutMs: 30_000 });
}
