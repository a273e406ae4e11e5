import type { AssetRecord } from '../../../../shared/records/asset.ts';
import { filmInput } from '../../../integrations/media-tools/ffmpeg.ts';
import { ProgramError, runProgram, TOO_MUCH_OUTPUT } from '../../../integrations/media-tools/run-program.ts';
import { extensionOf } from '../../../platform/file-names.ts';
import { heicFingerprint } from './heic-fingerprint.ts';
import { type KeepLook, pictureFingerprint, SIDE } from './picture-fingerprint.ts';

const LARGEST_FRAME = 2 * 1024 * 1024;

/** Of these libvips draws nothing: a vector file is known by the picture beside it, if there is one. */
const NOT_DRAWN = new Set(['.eps', '.ai']);

export type FingerprintedAsset = Pick<AssetRecord, 'path' | 'isVideo' | 'epsPreviewPath' | 'svgPreviewPath'>;

/**
 * Tells whether two files show the same picture, whatever their tags; of videos it is made from the first frame. Null
 * when there is nothing to render.
 */
export async function createAssetFingerprint(
  asset: FingerprintedAsset,
  ffmpegPath: string | null,
  fingerprintSvg: (path: string) => Promise<string> = pictureFingerprint,
  keepLook?: KeepLook,
): Promise<string | null> {
  if (!asset.path || (asset.isVideo && !ffmpegPath)) return null;
  // Phones and cloud drives also give JPEGs this name.
  const heic = extensionOf(asset.path) === '.heic' && (await heicFingerprint(asset.path));
  if (heic) return heic;
  const picture = asset.isVideo && ffmpegPath ? await firstFrame(asset.path, ffmpegPath) : drawnFile(asset);
  if (!picture) return null;
  if (typeof picture === 'string' && extensionOf(picture) === '.svg') return fingerprintSvg(picture);
  return pictureFingerprint(picture, keepLook);
}

/** Whether the fingerprint is that of the file itself, and not of the picture beside it. */
export const isDrawn = (path: string): boolean => !NOT_DRAWN.has(extensionOf(path));

const drawnFile = ({ path, epsPreviewPath, svgPreviewPath }: FingerprintedAsset): string | null =>
  isDrawn(path) ? path : (epsPreviewPath ?? svgPreviewPath ?? null);

/** Null without FFmpeg, whose absence has been told by whoever looked for it. */
async function firstFrame(path: string, ffmpegPath: string): Promise<Buffer | null> {
  const fit = `scale=${SIDE}:${SIDE}:force_original_aspect_ratio=increase,crop=${SIDE}:${SIDE}`;
  const input = [
    '-hide_banner',
    '-loglevel',
    'error',
    '-nostdin',
    '-threads',
    '1',
    ...filmInput(path),
    '-map',
    '0:v:0',
  ];
  const output = ['-frames:v', '1', '-vf', fit, '-f', 'image2pipe', '-vcodec', 'png', 'pipe:1'];
  try {
    const { stdout, stderr } = await runProgram(ffmpegPath, [...input, ...output], {
      timeoutMs: 30_000,
      maxOutputBytes: LARGEST_FRAME,
    });
    if (stdout.length > 0) return stdout;
    throw new Error(lastWords(stderr) || 'FFmpeg exited with code 0.');
  } catch (error) {
    if (!(error instanceof ProgramError)) throw error;
    if (error.code === 'ENOENT') return null;
    throw frameFailure(error);
  }
}

function frameFailure(error: ProgramError): Error {
  if (error.code === TOO_MUCH_OUTPUT) {
    return new Error('First-frame fingerprint exceeded its size limit.');
  }
  return typeof error.code === 'number'
    ? new Error(lastWords(error.stderr) || `FFmpeg exited with code ${error.code}.`)
    : error;
}

const lastWords = (output: string): string => output.slice(-2048).trim();
