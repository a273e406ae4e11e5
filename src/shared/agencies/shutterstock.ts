import { type CsvColumn, isImageRow, isVideoRow, keywordsOf, omittedFiles, yesOrNo } from '../exports/csv.ts';
import { categoriesFor, normalize } from '../rules/shutterstock-categories.ts';
import { textOf } from '../rules/text.ts';
import { ui } from '../ui.ts';
import type { Agency, Reader } from './agency.ts';
import { common, isOtherCodecThan, isOtherFrameThan, isOtherTypeThan, isOutside, requirement } from './requirement.ts';
import { fileType, isVideo, type RequirementAsset } from './requirement-asset.ts';
import { vectorRefusal } from './vectors.ts';

const CODECS = /h\.264|avc|h\.265|hevc|prores|jpeg|mpeg.?4|png|animation|rle/i;
/** 1440 × 1080 is judged by itself. */
const FRAMES = `4096x2160 4096x2304 4000x2160 3840x2160 3996x2160 4800x2700 2048x1080 2400x1350 2432x1366 2702x1520
  2704x1520 1920x1080 1280x720 1888x1062 1920x1088 1080x1920 2160x3840 2160x4096 2304x4096 640x480 703x576 720x480
  720x486 720x576 1440x1080`;
const LISTED_TYPES = /\.(?:jpe?g|tiff?|eps|mov|mp4)$/i;

const still = [
  common.imageFormat,
  requirement(
    'fileType',
    ui('Accepted photo formats are JPEG, TIFF, and EPS.'),
    isOtherTypeThan('JPEG', 'TIFF', 'EPS'),
  ),
  requirement(
    'fileSize',
    ui('EPS exceeds the 100 MB upload limit.'),
    ({ type, megabytes }) => type === 'EPS' && megabytes > 100,
  ),
  requirement(
    'fileSize',
    ui('Photo exceeds the 50 MB JPEG upload limit.'),
    ({ type, megabytes }) => !['EPS', 'SVG', 'TIFF'].includes(type) && megabytes > 50,
  ),
  requirement(
    'fileSize',
    ui('TIFF exceeds the 4 GB FTPS limit.'),
    ({ type, megabytes }) => type === 'TIFF' && megabytes > 4000,
  ),
];

export const shutterstock: Agency = {
  name: 'Shutterstock',
  mark: 'SH',
  id: 'shutterstock',
  insightsIds: ['shutterstock'],
  server: {
    protocol: 'FTPS',
    host: 'ftps.shutterstock.com',
    port: 21,
    cannotAppend: true,
    tlsVersion: 'TLSv1.2',
  },
  hasCard: true,
  isStandard: true,
  mediaIssue: (file, reader) => vectorRefusal('Shutterstock', file) || formatIssue(file, reader),
  requirements: {
    photo: [common.photoMeasures, common.fourMegapixels, ...still],
    eps: [
      common.artworkMeasures,
      requirement('resolution', ui('EPS artwork bounds must be 4–25 MP.'), isOutside(4, 25)),
      ...still,
    ],
    artboard: [common.noArtboards, ...still],
    video: [
      common.container,
      requirement('fileType', ui('Accepted containers are QuickTime MOV or MP4.'), isOtherTypeThan('MOV', 'MP4')),
      common.duration,
      common.clip,
      requirement('fileSize', ui('Video exceeds the 10 GB maximum.'), ({ megabytes }) => megabytes > 10_000),
      common.frameRate,
      common.codec,
      requirement('codec', ui('Codec is not in the supplied accepted list.'), isOtherCodecThan(CODECS)),
      requirement(
        'pixelDimensions',
        ui(
          'This frame size is accepted only at a 1.778 aspect ratio; the asset details do not expose pixel aspect ratio to verify that condition.',
        ),
        ({ width, height }) => width === 1440 && height === 1080,
      ),
      requirement(
        'pixelDimensions',
        ui('Frame dimensions are not on the supplied supported-resolution list.'),
        isOtherFrameThan(FRAMES),
      ),
      common.frameSize,
    ],
  },
  csv: {
    parts: () => [
      { suffix: '-images', columns, takes: (asset) => isImageRow(asset) && LISTED_TYPES.test(asset.name) },
      { suffix: '-videos', columns, takes: (asset) => isVideoRow(asset) && LISTED_TYPES.test(asset.name) },
    ],
    nothing: ui('No files in this scope use a Shutterstock-supported filename extension.'),
    notices: (_taken, omitted) => omittedFiles(omitted),
  },
  reference: {
    ai: [ui('Not accepted.')],
    image: [
      [ui('Formats:'), ui('JPEG or TIFF; at least 4 MP.')],
      [ui('Maximum:'), ui('JPEG 50 MB; TIFF 4 GB over FTPS.')],
    ],
    vector: [ui('EPS compatible with Illustrator 8 or 10; 4–25 MP; maximum 100 MB.')],
    encoding: [
      [ui('Container:'), ui('MOV or MP4.')],
      [ui('Codec:'), ui('H.264, H.265, Apple ProRes, Photo JPEG, MPEG-4, PNG or Animation.')],
    ],
    resolution: [
      [
        ui('Landscape:'),
        ui(
          '4800×2700, 4096×2304, 4096×2160, 4000×2160, 3996×2160, 3840×2160, 2704×1520, 2702×1520, 2432×1366, 2400×1350, 2048×1080, 1920×1088, 1920×1080, 1888×1062, 1280×720, 720×576, 720×486, 720×480, 703×576, 640×480.',
        ),
      ],
      [ui('Portrait:'), ui('2304×4096, 2160×4096, 2160×3840, 1080×1920.')],
    ],
    duration: [ui('5–60 seconds; maximum 10 GB.')],
    frameRate: [ui('23.98, 24, 25, 29.97, 30, 48, 50, 59.94, or 60 fps.')],
    videoAudio: ['—'],
    videoColor: ['—'],
  },
};

const columns: readonly CsvColumn[] = [
  ['Filename', (asset) => asset.name, 'filename'],
  ['Description', (asset) => asset.metadata?.title || asset.metadata?.description, 'title'],
  ['Keywords', (asset) => keywordsOf(asset), 'keywords'],
  ['Categories', ({ isVideo, metadata }) => categories(isVideo, metadata?.category, metadata?.category2)],
  ['Illustration', ({ name, metadata }) => illustration(name, metadata?.illustration ?? metadata?.imageType)],
  ['Mature Content', (asset) => yesOrNo(asset.metadata?.matureContent)],
  ['Editorial', (asset) => yesOrNo(asset.metadata?.editorial), 'editorial'],
];

function formatIssue(file: RequirementAsset, reader: Reader): string {
  const format = fileType(file) || 'this format';
  if (isVideo(file)) {
    if (['MOV', 'MP4'].includes(format)) return '';
    return reader === 'page'
      ? ui`Shutterstock does not accept ${format} video files; use MOV or MP4.`
      : ui`Shutterstock does not accept ${format} video files. Accepted containers are MOV and MP4.`;
  }
  if (['JPG', 'JPEG', 'TIF', 'TIFF', 'EPS'].includes(format)) return '';
  return reader === 'page'
    ? ui`Shutterstock does not accept ${format} still images; use JPEG, TIFF, or EPS.`
    : ui`Shutterstock does not accept ${format} still images. Accepted formats are JPEG, TIFF, and EPS.`;
}

/** Those that Shutterstock has for the asset's medium, each once. */
function categories(isVideo = false, ...chosen: unknown[]): string {
  const known = new Set(categoriesFor(isVideo));
  return [...new Set(chosen.map(normalize))].filter((category) => known.has(category)).join(',');
}

function illustration(name: string, value: unknown): string {
  if (/\.eps$/i.test(name)) return 'yes';
  const kind = textOf(value).trim().toLowerCase();
  if (kind === 'illustration' || kind === 'vector') return 'yes';
  return kind === 'photo' || kind === 'photograph' ? 'no' : yesOrNo(value);
}
