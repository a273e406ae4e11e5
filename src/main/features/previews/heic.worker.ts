import { readFile } from 'node:fs/promises';
import decode from 'heic-decode';
import sharp from 'sharp';
import { openPicture } from '../../integrations/media-tools/open-picture.ts';
import { answerQuestions } from '../../platform/worker-script.ts';
import { withColorProfile } from './color-profile.ts';

export interface HeicQuestion {
  path: string;
  /** 0 to 1. */
  quality: number;
}

answerQuestions<HeicQuestion, Uint8Array>(async ({ path, quality }) => {
  const file = await readFile(path);
  const picture = await openPicture(file);
  const { format, icc } = await picture.metadata();
  // Phones and cloud drives also give JPEGs this name.
  if (format !== 'heif') return picture.rotate().keepIccProfile().jpeg().toBuffer();
  const { width, height, data } = await decode({ buffer: file });
  const pixels = sharp(data, { raw: { width, height, channels: 4 } });
  const jpeg = await pixels
    .removeAlpha()
    .jpeg({ quality: Math.round(quality * 100) })
    .toBuffer();
  // The decoder drops the colour profile: without it the picture's colours would be wrong.
  return icc ? withColorProfile(jpeg, icc) : jpeg;
});
