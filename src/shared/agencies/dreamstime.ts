import {
  buildCsv,
  type CsvAsset,
  type CsvColumn,
  emptyColumn,
  isImageRow,
  isVideoRow,
  keywordsOf,
  quotedWhereNeeded,
} from '../exports/csv.ts';
import { normalize } from '../rules/shutterstock-categories.ts';
import { ui } from '../ui.ts';
import type { Agency } from './agency.ts';
import { hasNoDuration, hasNoMeasures, isNoClip, isOtherFrameThan, requirement } from './requirement.ts';
import { fileType, isVideo } from './requirement-asset.ts';
import { isStill, jpegIssue } from './vectors.ts';

const VECTORS = /\.(?:eps|svg|ai)$/i;
const FRAMES = '1280x720 1920x1080 3840x2160 4096x2160 7680x4320 8192x4320 720x1280 1080x1920 2160x3840 4320x7680';

const vector = [
  requirement(
    'fileType',
    ui('A matching JPG/JPEG with the same filename stem is required.'),
    ({ hasJpegBeside }) => !hasJpegBeside,
  ),
];

export const dreamstime: Agency = {
  name: 'Dreamstime',
  id: 'dreamstime',
  insightsIds: ['dreamstime'],
  server: {
    protocol: 'FTP',
    host: 'upload.dreamstime.com',
    port: 21,
    videoFolder: 'video',
    takesFinalNamesOnly: true,
  },
  loginForm: {
    title: ui('Dreamstime FTP'),
    help: ui(
      'Use your Dreamstime user ID and account password. Images upload to / and videos to /video. FTP sends credentials without encryption; use this connection only on a trusted network.',
    ),
    usernameLabel: ui('Dreamstime user ID'),
    hasFixedProtocol: true,
    hidesProtocol: true,
    hidesFolder: true,
    hasFixedServer: true,
  },
  isStandard: true,
  takesAiImages: true,
  exclusive: 'by choice',
  mediaIssue(file) {
    if (isVideo(file) || isStill(file, 'JPG', 'JPEG', 'PNG')) return '';
    if (isStill(file, 'AI', 'EPS', 'SVG')) {
      return jpegIssue(file, {
        missing: ui('Dreamstime vectors require a matching JPG/JPEG with the same filename stem.'),
        unknown: ui('Could not verify the matching JPG/JPEG required for a Dreamstime vector upload.'),
      });
    }
    const type = fileType(file);
    return type === 'CDR'
      ? ui('Dreamstime additional formats require a matching JPEG; this format is not yet paired by Ferlane.')
      : ui`Dreamstime requires JPEG for direct image upload; ${type || 'this format'} is not eligible.`;
  },
  pairedVectors: VECTORS,
  folderFor: ({ filename }) => (VECTORS.test(filename) || /\.png$/i.test(filename) ? 'additional' : null),
  requirements: {
    photo: [
      requirement(
        'fileType',
        ui('Direct image uploads require JPEG.'),
        ({ type }) => type !== 'JPEG' && type !== 'PNG',
      ),
      requirement(
        'resolution',
        ui('Image dimensions are unavailable; the 3 MP minimum cannot be verified.'),
        (file) => file.type !== 'PNG' && hasNoMeasures(file),
      ),
      requirement(
        'resolution',
        ui('Image must be at least 3 MP.'),
        ({ type, megapixels }) => type !== 'PNG' && megapixels < 3,
      ),
      requirement(
        'fileSize',
        ui('Image exceeds the 1 GB maximum.'),
        ({ type, megabytes }) => type !== 'PNG' && megabytes > 1000,
      ),
      requirement(
        'colorSpace',
        ui('JPEG images must use RGB color.'),
        ({ type, color }) => type === 'JPEG' && color !== '' && !/rgb/i.test(color),
      ),
    ],
    eps: vector,
    artboard: vector,
    video: [
      requirement('duration', ui('Video must be 5–60 seconds.'), isNoClip),
      requirement(
        'duration',
        ui('Duration is unavailable; the 5–60 second requirement cannot be verified.'),
        hasNoDuration,
      ),
      requirement(
        'pixelDimensions',
        ui('Use standard 720p, 1080p, 4K, or 8K frame dimensions.'),
        isOtherFrameThan(FRAMES),
      ),
    ],
  },
  csv: {
    isSentByItself: true,
    parts: (options) => [
      { suffix: '-images', columns: imageFields(options), takes: isImageRow },
      { suffix: '-videos', columns: videoFields(options), takes: isVideoRow },
    ],
    nothing: ui('There are no images or illustrations in this scope to export.'),
  },
  reference: {
    ai: [ui('Accepted if identified.')],
    image: [ui('JPEG in RGB; at least 3 MP; maximum 1 GB.'), ui('Upload to the FTP root.')],
    encoding: [ui('MOV preferred; MPEG-4 / H.264 is also processed.'), ui('Upload to /video.')],
    resolution: [ui('Standard frame sizes from 720p to 8K.')],
    duration: [ui('5–60 seconds.')],
    videoAudio: ['—'],
  },
};

/** The preference `dreamstime.options`. A switch is on only when it is exactly true. */
export interface DreamstimeOptions {
  addToFreeIfNotQualified?: unknown;
  webUsageLicense?: unknown;
  printUsageLicense?: unknown;
  sellRights?: unknown;
  /** US dollars. */
  srPrice?: unknown;
}

function imageFields(options?: DreamstimeOptions | null): CsvColumn[] {
  return [
    ['Filename', imageFileName, 'filename'],
    ['Image Name', (asset) => asset.metadata?.description, 'description'],
    ...descriptiveFields(),
    ['Free', () => flag(options?.addToFreeIfNotQualified === true)],
    ['W-EL', () => flag(options?.webUsageLicense === true)],
    ['P-EL', () => flag(options?.printUsageLicense === true)],
    ...closingFields(options),
  ];
}

function videoFields(options?: DreamstimeOptions | null): CsvColumn[] {
  return [
    ['Filename', (asset) => asset.name, 'filename'],
    ['Video Name', (asset) => asset.metadata?.description, 'description'],
    ...descriptiveFields(),
    ['W-EL', () => flag(options?.webUsageLicense === true)],
    ...closingFields(options),
  ];
}

export function buildImages(
  assets: readonly CsvAsset[] | null | undefined,
  options?: DreamstimeOptions | null,
): string {
  return buildCsv(imageFields(options), assets, quotedWhereNeeded);
}

export function buildVideos(
  assets: readonly CsvAsset[] | null | undefined,
  options?: DreamstimeOptions | null,
): string {
  return buildCsv(videoFields(options), assets, quotedWhereNeeded);
}

function descriptiveFields(): CsvColumn[] {
  return [
    ['Description', (asset) => asset.metadata?.title, 'title'],
    ['Category 1', (asset) => categoryId(asset.metadata?.category)],
    ['Category 2', (asset) => categoryId(asset.metadata?.category2)],
    ['Category 3', () => '0'],
    ['keywords', (asset) => keywordsOf(asset), 'keywords'],
  ];
}

function closingFields(options: DreamstimeOptions | null | undefined): CsvColumn[] {
  const sellsRights = options?.sellRights === true;
  const price = Number(options?.srPrice);
  return [
    ['SR-EL', () => flag(sellsRights)],
    ['SR-Price', () => (sellsRights && Number.isFinite(price) && price > 0 ? price : 0)],
    ['Editorial', (asset) => flag(Boolean(asset.metadata?.editorial))],
    emptyColumn('MR doc Ids'),
    emptyColumn('Pr Docs'),
  ];
}

function flag(isOn: boolean): string {
  return isOn ? '1' : '0';
}

function categoryId(category: unknown): string {
  return dreamstimeCategoryFor(normalize(category)) || '0';
}

/** A vector's row names the JPEG with which Dreamstime receives it. */
function imageFileName(asset: CsvAsset): string {
  if (!VECTORS.test(asset.name)) return asset.name;
  const companion = asset.epsJpegCompanionPath?.split(/[/\\]/).at(-1);
  return asset.dreamstimeCounterpartName || companion || asset.name.replace(/\.[^.]*$/, '.jpg');
}

/** Dreamstime's subcategory number for each of our category names. */
const IDS: ReadonlyMap<string, string> = new Map([
  ['Abstract', '112'],
  ['Animals/Wildlife', '168'],
  ['Arts', '163'],
  ['Backgrounds/Textures', '141'],
  ['Beauty/Fashion', '175'],
  ['Buildings/Landmarks', '70'],
  ['Business/Finance', '80'],
  ['Celebrities', '178'],
  ['Education', '150'],
  ['Food and drink', '127'],
  ['Healthcare/Medical', '92'],
  ['Holidays', '202'],
  ['Industrial', '100'],
  ['Interiors', '73'],
  ['Miscellaneous', '145'],
  ['Nature', '146'],
  ['Objects', '145'],
  ['Parks/Outdoor', '146'],
  ['People', '162'],
  ['Religion', '128'],
  ['Science', '209'],
  ['Signs/Symbols', '198'],
  ['Sports/Recreation', '123'],
  ['Technology', '148'],
  ['Transportation', '98'],
  ['Vintage', '152'],
]);

/** Empty for a name that is none of ours. */
export function dreamstimeCategoryFor(name: string): string {
  return IDS.get(name) ?? '';
}
