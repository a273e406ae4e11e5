import { fields } from '../exports/general-csv.ts';
import { ui } from '../ui.ts';
import type { Agency } from './agency.ts';
import type { FileFacts } from './file-facts.ts';
import {
  common,
  hasNoMeasures,
  isCmykOrGray,
  isOtherCodecThan,
  isOtherTypeThan,
  isOutside,
  requirement,
} from './requirement.ts';
import { isStill, jpegIssue, vectorRefusal } from './vectors.ts';

const CODECS = /h\.264|avc|h\.265|hevc|prores|dnx|jpeg|mpeg|png|animation|m2ts|xdcam|mxf|hdv|dvc|\bdv\b/i;

const still = [
  common.imageFormat,
  requirement(
    'fileType',
    ui('Accepted still-image formats are JPG, TIFF, PNG, and EPS vectors.'),
    isOtherTypeThan('JPEG', 'TIFF', 'PNG', 'EPS'),
  ),
  requirement('colorSpace', ui('CMYK and grayscale are not accepted; use sRGB or Adobe RGB (1998).'), isCmykOrGray),
  requirement(
    'colorSpace',
    ui('Use sRGB or Adobe RGB (1998).'),
    (file) => file.color !== '' && !isCmykOrGray(file) && !/s.?rgb|adobe *rgb/i.test(file.color),
  ),
];

export const pond5: Agency = {
  name: 'Pond5',
  mark: 'P5',
  id: 'pond5',
  insightsIds: ['pond5'],
  server: { protocol: 'FTPS', host: 'ftp.pond5.com', port: 21, takesFinalNamesOnly: true },
  hasCard: true,
  isStandard: true,
  exclusive: 'by choice',
  mediaIssue: (file) =>
    vectorRefusal('Pond5', file) ||
    (isStill(file, 'EPS')
      ? jpegIssue(file, {
          missing: ui('Pond5 EPS vectors require a matching JPEG preview and must be uploaded together in a ZIP file.'),
          unknown: ui('Could not verify the matching JPEG preview required to submit this EPS to Pond5.'),
        })
      : ''),
  packagedVectors: /\.eps$/i,
  requirements: {
    photo: [
      common.photoMeasures,
      requirement('pixelDimensions', ui('Minimum dimensions of 1200 × 1200 px cannot be verified.'), hasNoMeasures),
      requirement('resolution', ui('Photo must be 2–170 MP.'), isOutside(2, 170)),
      requirement(
        'pixelDimensions',
        ui('Both dimensions must be at least 1200 px.'),
        ({ shortSide }) => shortSide < 1200,
      ),
      ...still,
    ],
    eps: [
      requirement(
        'fileType',
        ui('Pond5 vector submissions require a matching JPEG preview in the EPS package.'),
        ({ companion }) => !companion,
      ),
      requirement(
        'fileType',
        ui('The matching JPEG preview dimensions are not available to verify Pond5’s 2000 × 2000 px minimum.'),
        ({ companion }) => companion !== null && Number.isNaN(companion.megapixels),
      ),
      requirement(
        'fileType',
        ui('The matching JPEG preview must be at least 2000 × 2000 px for Pond5.'),
        ({ companion }) => companion !== null && companion.shortSide < 2000,
      ),
      ...still,
    ],
    artboard: [common.noArtboards, ...still],
    video: [
      common.container,
      requirement('fileType', ui('Prepare footage as MOV or MP4.'), isOtherTypeThan('MOV', 'MP4')),
      common.duration,
      common.clip,
      requirement(
        'fileSize',
        (file) => ui`This resolution/orientation has a ${mostGigabytes(file)} GB maximum.`,
        (file) => !hasNoMeasures(file) && file.megabytes > mostGigabytes(file) * 1000,
      ),
      common.frameRate,
      common.codec,
      requirement(
        'codec',
        ui('Codec is not listed as accepted (Motion JPEG is explicitly not accepted).'),
        (file) => /motion jpeg/i.test(file.codec) || isOtherCodecThan(CODECS)(file),
      ),
    ],
  },
  csv: {
    parts: () => [{ columns: fields, takes: () => true }],
    nothing: ui('There are no files in this scope to export.'),
  },
  reference: {
    ai: [ui('Not accepted.')],
    image: [ui('JPG, TIFF or PNG; 2–170 MP, at least 1200 × 1200; sRGB or Adobe RGB, no CMYK.')],
    encoding: [ui('MOV or MP4; camera-native codecs preferred. No Motion JPEG, AVI or non-native MP4.')],
    resolution: [ui('Frame sizes from SD to 8K.')],
    duration: [
      ui(
        '5–60 seconds. HD or lower: up to 3 GB; 4K / 5K / 6K: up to 5 GB; 8K: up to 6 GB; R3D ZIP with MOV: up to 6 GB; vertical footage: up to 3 GB.',
      ),
    ],
    frameRate: [ui('23.98, 24, 25, 29.97, 30, 47.95, 47.96, 48, 50, 59.94, or 60 fps.')],
  },
};

function mostGigabytes({ width, height, longSide }: FileFacts): number {
  if (width < height || longSide < 3840) return 3;
  return longSide < 7680 ? 5 : 6;
}
