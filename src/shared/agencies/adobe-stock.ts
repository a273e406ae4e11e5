import { type CsvColumn, keywordsOf } from '../exports/csv.ts';
import { mappingsFor, normalize } from '../rules/shutterstock-categories.ts';
import { ui } from '../ui.ts';
import type { Agency } from './agency.ts';
import type { FileFacts } from './file-facts.ts';
import { common, hasNoMeasures, isOtherCodecThan, isOtherTypeThan, isOutside, requirement } from './requirement.ts';

const CODECS = /h\.264|avc|prores|mpeg.?[24]|motion jpeg|png/i;

const isLargeVector = ({ type }: FileFacts) => ['EPS', 'SVG'].includes(type);

const still = [
  requirement(
    'fileSize',
    ui('Vector file exceeds Adobe Stock’s 45 MB upload limit.'),
    (file) => isLargeVector(file) && file.megabytes > 45,
  ),
  requirement(
    'fileSize',
    ui('Photo exceeds the 45 MB maximum.'),
    (file) => !isLargeVector(file) && file.megabytes > 45,
  ),
  requirement(
    'colorSpace',
    ui('SVG vector artwork must use RGB color mode.'),
    ({ type, color }) => type === 'SVG' && color !== '' && !/rgb/i.test(color),
  ),
];

export const adobeStock: Agency = {
  name: 'Adobe Stock',
  mark: 'AD',
  id: 'adobe-stock',
  insightsIds: ['adobe', 'adobe-stock'],
  server: { protocol: 'SFTP', host: 'sftp.contributor.adobestock.com', port: 22 },
  website: { isOptional: true, batch: { all: 20, photo: 10, video: 5 } },
  hasCard: true,
  isStandard: true,
  takesAiImages: true,
  requirements: {
    photo: [
      common.photoMeasures,
      common.fourMegapixels,
      requirement('resolution', ui('Photo maximum is 100 MP.'), ({ megapixels }) => megapixels > 100),
      ...still,
    ],
    eps: [
      common.artworkMeasures,
      requirement('resolution', ui('Vector artboard must be 15–65 MP.'), isOutside(15, 65)),
      ...still,
    ],
    artboard: [
      requirement(
        'resolution',
        ({ type }) => ui`${type} artboard dimensions are unavailable, so the 15–65 MP requirement cannot be verified.`,
        hasNoMeasures,
      ),
      requirement('resolution', ({ type }) => ui`${type} artboard must be 15–65 MP.`, isOutside(15, 65)),
      ...still,
    ],
    video: [
      common.container,
      requirement('fileType', ui('Accepted containers are MOV, MPG, or MP4.'), isOtherTypeThan('MOV', 'MPG', 'MP4')),
      common.duration,
      common.clip,
      requirement('fileSize', ui('Video exceeds the 3,900 MB maximum.'), ({ megabytes }) => megabytes > 3900),
      common.frameRate,
      common.codec,
      requirement('codec', ui('Codec is not in the supplied accepted/recommended list.'), isOtherCodecThan(CODECS)),
    ],
  },
  csv: {
    parts: () => [{ columns, takes: () => true }],
    nothing: ui('There are no files in this scope to export.'),
  },
  reference: {
    ai: [ui('Accepted.')],
    image: [ui('4–100 MP; maximum file size 45 MB.'), ui('sRGB recommended.')],
    vector: [ui('AI, EPS or SVG in RGB; artboard 15–65 MP; maximum 45 MB.')],
    icon: [ui('50–4,000 px.')],
    iconSheet: [ui('1,000–4,000 px.')],
    encoding: [ui('MOV, MPG or MP4.')],
    resolution: [ui('At least 1920×1080.')],
    duration: [ui('5–60 seconds; maximum 3,900 MB.')],
    frameRate: [ui('23.98, 24, 25, 29.97, 30, 50, 59.94, or 60 fps.')],
  },
};

const columns: readonly CsvColumn[] = [
  ['Filename', (asset) => asset.name, 'filename'],
  ['Title', (asset) => asset.metadata?.title, 'title'],
  ['Keywords', (asset) => keywordsOf(asset, ', '), 'keywords'],
  [
    'Category',
    ({ metadata }) =>
      categoryNumber(metadata?.category) ||
      metadata?.adobeCategory1Id ||
      categoryNumber(metadata?.category2) ||
      metadata?.adobeCategory2Id,
  ],
  ['Releases', (asset) => asset.metadata?.releases],
];

/** The category that means nothing leaves the choice to the next source. */
function categoryNumber(category: unknown): string {
  const name = normalize(category);
  const known = name === 'Miscellaneous' ? undefined : mappingsFor().find(([own]) => own === name);
  return known?.[1] ?? '';
}
