import { type CsvColumn, counted, emptyColumn, isVideoRow, keywordsOf } from '../exports/csv.ts';
import type { AssetMetadata } from '../records/asset.ts';
import { textOf, trimmedText } from '../rules/text.ts';
import { ui } from '../ui.ts';
import type { Agency } from './agency.ts';
import {
  fileSize,
  fileType,
  firstFailure,
  isVideo,
  keywordCount,
  matchesFrameRate,
  measuresOf,
  type RequirementAsset,
} from './requirement-asset.ts';
import { isWithin, labelsOf } from './words.ts';

const limits = Object.freeze({
  titleMinimum: 16,
  titleMaximum: 140,
  keywordMinimum: 6,
  keywordMaximum: 100,
  footageSeconds: 180,
});

const TIERS: Readonly<Record<'HD' | '4K' | '8K', readonly string[]>> = {
  HD: ['1280x720', '1920x1080', '720x1280', '1080x1920'],
  '4K': ['3840x2160', '4096x2160', '4096x2304', '2160x3840', '2160x4096', '2304x4096'],
  '8K': ['7680x4320'],
};
const FRAME_RATES = [23.98, 24, 25, 29.97, 30, 48, 50, 59.94, 60];
const CODECS = /photo\s*jpe?g|motion\s*jpe?g|mjpeg|mjpa|mjpb|prores|dnxh|h\.?26[45]|avc|hevc/i;

export const storyblocks: Agency = {
  name: 'Storyblocks',
  id: 'storyblocks',
  server: { protocol: 'SFTP', host: '', port: 22 },
  loginForm: { hidesFolder: true },
  isUntested: true,
  takesOnlyVideos: true,
  takesAiImages: true,
  mediaIssue,
  words: {
    isReady: (metadata) => metadataIssue(metadata) === '',
    issue: metadataIssue,
    missing(metadata) {
      const { titleMinimum, titleMaximum, keywordMinimum, keywordMaximum } = limits;
      return labelsOf([
        !isWithin(trimmedText(metadata.title).length, titleMinimum, titleMaximum) &&
          `Title (${titleMinimum}–${titleMaximum} characters)`,
        !isWithin(keywordCount(metadata), keywordMinimum, keywordMaximum) &&
          `Keywords (${keywordMinimum}–${keywordMaximum})`,
      ]);
    },
  },
  csv: {
    parts: () => [{ columns, takes: isVideoRow }],
    nothing: ui('There are no videos in this scope to export.'),
    notices(taken) {
      const refused = taken.filter(({ metadata }) => metadataIssue(metadata) !== '').length;
      return counted(
        refused,
        ui`${refused} file has a title (16–140 characters) or keyword count (6–100) Storyblocks would reject`,
        ui`${refused} files have a title (16–140 characters) or keyword count (6–100) Storyblocks would reject`,
      );
    },
  },
  reference: {
    encoding: [
      [
        ui('Container:'),
        ui(
          'HD must be MOV. 4K can be MOV, MP4, or R3D (a zip with its RMD sidecar). 8K must be MP4 (H.264 or HEVC). Visibly interlaced footage is not accepted.',
        ),
      ],
      [ui('Codec:'), ui('H.264 at 50,000 kbps or more.')],
    ],
    resolution: [
      ['HD:', ui('1920×1080, 1280×720, 1080×1920, 720×1280.')],
      ['4K:', ui('4096×2304, 4096×2160, 3840×2160, 2304×4096, 2160×4096, 2160×3840.')],
      ['8K:', ui('7680×4320.')],
    ],
    duration: [
      ui('Footage up to 3 minutes, animations up to 5.'),
      ['HD:', ui('maximum 4 GB.')],
      ['4K:', ui('maximum 6 GB.')],
    ],
    frameRate: [ui('23.98, 24, 25, 29.97, 30, 48, 50, 59.94, or 60 fps.')],
    videoAudio: ['—'],
    videoColor: [[ui('Metadata:'), ui('title of 16–140 characters; 6–100 keywords.')]],
  },
};

/** Why Storyblocks would refuse the file, or the empty text. */
export function mediaIssue(asset: RequirementAsset): string {
  const type = fileType(asset);
  const bytes = fileSize(asset);
  const { hasDimensions, width, height, durationSeconds, frameRate, codec } = measuresOf(asset.technical);
  const tier = Object.entries(TIERS).find(([, sizes]) => sizes.includes(`${width}x${height}`))?.[0];
  return firstFailure([
    [!isVideo(asset), 'Storyblocks accepts video footage only.'],
    [!['MOV', 'MP4', 'R3D'].includes(type), 'Storyblocks requires MOV, MP4, or R3D footage.'],
    [!hasDimensions, 'Storyblocks requires known video dimensions.'],
    [
      tier === undefined,
      'Storyblocks requires an accepted HD, 4K, or 8K resolution (for example 1920 × 1080 or 3840 × 2160).',
    ],
    [tier === 'HD' && type !== 'MOV', 'Storyblocks requires HD footage as MOV.'],
    [tier === '8K' && type !== 'MP4', 'Storyblocks requires 8K footage as MP4.'],
    [tier === 'HD' && bytes > 4_000_000_000, 'Storyblocks allows HD footage up to 4 GB.'],
    [tier === '4K' && bytes > 6_000_000_000, 'Storyblocks allows 4K footage up to 6 GB.'],
    [!(durationSeconds > 0), 'Storyblocks requires a known footage duration.'],
    [durationSeconds > limits.footageSeconds, 'Storyblocks footage must be at most 3 minutes long.'],
    [
      !matchesFrameRate(frameRate, FRAME_RATES),
      'Storyblocks requires 23.98, 24, 25, 29.97, 30, 48, 50, 59.94, or 60 fps.',
    ],
    [codec !== '' && !CODECS.test(codec), 'Storyblocks video codec is unsupported.'],
  ]);
}

/** Why Storyblocks would refuse the texts, or the empty text. */
export function metadataIssue(metadata: AssetMetadata | null | undefined): string {
  const title = trimmedText(metadata?.title);
  const keywords = keywordCount(metadata);
  return firstFailure([
    [
      title.length < limits.titleMinimum || title.length > limits.titleMaximum,
      'Storyblocks titles must be 16–140 characters.',
    ],
    [keywords < limits.keywordMinimum || keywords > limits.keywordMaximum, 'Storyblocks requires 6–100 keywords.'],
  ]);
}

const columns: readonly CsvColumn[] = [
  ['Filename', (asset) => asset.name, 'filename'],
  ['Title', (asset) => asset.metadata?.title, 'title'],
  // Storyblocks reads this column for templates, not for footage.
  emptyColumn('Description'),
  ['Keywords', (asset) => keywordsOf(asset, ', '), 'keywords'],
  ['Editorial', (asset) => (/^(?:yes|true|1)$/i.test(textOf(asset.metadata?.editorial)) ? 'yes' : 'no'), 'editorial'],
  ['Releases', (asset) => asset.metadata?.releases],
  emptyColumn('OriginalCreatorId'),
];
