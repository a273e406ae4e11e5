import {
  type CsvAsset,
  type CsvColumn,
  counted,
  emptyColumn,
  isImageRow,
  isVideoRow,
  omittedFiles,
} from '../exports/csv.ts';
import type { AssetMetadata } from '../records/asset.ts';
import { countryFromLocation } from '../rules/country-from-location.ts';
import { itemsOf, textOf, trimmedText } from '../rules/text.ts';
import { ui } from '../ui.ts';
import type { Agency, SentFile } from './agency.ts';
import {
  fileSize,
  fileType,
  firstFailure,
  isVideo,
  keywordCount,
  measuresOf,
  type RequirementAsset,
} from './requirement-asset.ts';
import { descriptionFinding, labelsOf } from './words.ts';

const MEGA = 1_000_000;

const limits = Object.freeze({
  imageMegapixels: 6,
  imageMegabytes: 60,
  videoShortSide: 720,
  videoSeconds: 120,
  videoMegabytes: 4096,
  vectorMegabytes: 20,
  vectorPreviewSide: 1600,
  descriptionCharacters: 180,
  keywords: 50,
  imageKeywordMinimum: 7,
});

export const rf123: Agency = {
  name: '123RF',
  id: '123rf',
  server: { protocol: 'FTP', host: 'ftp.123rf.com', port: 21, label: ui('Photos, AI photos and vectors') },
  videoServer: {
    name: '123RF Video',
    protocol: 'SFTP',
    host: 'video.ftp.123rf.com',
    port: 2022,
    label: ui('Videos and AI videos'),
    takesFinalNamesOnly: true,
  },
  loginForm: {
    help: ui(
      'Use your 123RF contributor username and password for both servers. Test connection checks both servers before saving.',
    ),
  },
  takesAiImages: true,
  mediaIssue,
  pairedVectors: /\.eps$/i,
  folderFor,
  words: {
    isReady: (metadata, isVideo) => metadataIssue(metadata, { isVideo }) === '',
    issue: (metadata, isVideo) => metadataIssue(metadata, { isVideo }),
    missing(metadata, isVideo) {
      const { descriptionCharacters, imageKeywordMinimum, keywords: maximum } = limits;
      const minimum = isVideo ? 1 : imageKeywordMinimum;
      const { description } = metadata;
      return labelsOf([
        descriptionFinding(description, trimmedText(description).length > descriptionCharacters),
        keywordCount(metadata) < minimum && `Keywords (at least ${minimum})`,
        keywordCount(metadata) > maximum && `Keywords (at most ${maximum})`,
      ]);
    },
  },
  csv: {
    parts: () => [
      { suffix: '-photos', columns, takes: (asset) => isImageRow(asset) && /\.(?:jpe?g|eps)$/i.test(asset.name) },
      { suffix: '-videos', columns, takes: isVideoRow },
    ],
    nothing: ui('There are no JPG images, EPS vectors or videos in this scope to export for 123RF.'),
    notices(taken, omitted) {
      const isLong = ({ metadata }: CsvAsset) => textOf(metadata?.description).length > limits.descriptionCharacters;
      const long = taken.filter(isLong).length;
      return [
        ...omittedFiles(omitted),
        ...counted(
          long,
          ui`${long} description exceeds 180 characters`,
          ui`${long} descriptions exceed 180 characters`,
        ),
      ];
    },
  },
  reference: {
    ai: [ui('Accepted as its own content type.')],
    image: [
      [ui('Formats:'), ui('JPEG; PNG only beside a JPEG with the same name.')],
      ui('At least 6 MP; maximum 60 MB.'),
    ],
    vector: [
      [ui('Formats:'), ui('EPS with a JPG of the same name; SVG only beside an EPS.')],
      [ui('EPS:'), ui('Illustrator 8 compatible, not flattened; maximum 20 MB.')],
      [ui('JPG:'), ui('at least 1600 × 1600 px, saved at 80% quality or more.')],
    ],
    encoding: [ui('MOV, WMV, MP4 or AVI.')],
    resolution: [ui('At least 720p.')],
    duration: [ui('Up to 120 seconds; maximum 4 GB.')],
    videoColor: ['—'],
  },
};

const columns: readonly CsvColumn[] = [
  ['oldfilename', (asset) => asset.name, 'filename'],
  // Empty: the file keeps the name it was uploaded with.
  emptyColumn('123rf_filename'),
  ['description', (asset) => asset.metadata?.description, 'description'],
  ['keywords', (asset) => itemsOf(asset.metadata?.keywords).slice(0, limits.keywords).join(','), 'keywords'],
  ['country', (asset) => countryFromLocation(asset.metadata?.location)],
];

/** The login's saved folder, or the server's root, for all that has none of its own. */
function folderFor({ filename, mediaKind, metadata: { editorial, aiGenerated } }: SentFile): string | null {
  if (mediaKind === 'video') return aiGenerated ? 'ai_video' : editorial ? 'editorial' : null;
  if (/\.eps$/i.test(filename)) return editorial ? 'vector/editorial' : 'vector';
  return aiGenerated ? 'ai_image' : editorial ? 'editorial' : null;
}

/** Why 123RF would refuse the file, or the empty text. */
export function mediaIssue(asset: RequirementAsset): string {
  if (isVideo(asset)) return videoIssue(asset);
  if (fileType(asset) === 'EPS' && asset.hasJpegCompanion === null) {
    return ui('Could not verify the matching JPG required for a 123RF vector upload.');
  }
  return fileType(asset) === 'EPS' ? vectorIssue(asset) : imageIssue(asset);
}

/** Why 123RF would refuse the texts, or the empty text. It has no title. */
export function metadataIssue(metadata: AssetMetadata | null | undefined, options?: { isVideo?: boolean }): string {
  const description = trimmedText(metadata?.description);
  const keywords = keywordCount(metadata);
  return firstFailure([
    [description === '', '123RF requires a description.'],
    [description.length > limits.descriptionCharacters, '123RF descriptions are limited to 180 characters.'],
    options?.isVideo
      ? [keywords < 1, '123RF requires at least one keyword.']
      : [keywords < limits.imageKeywordMinimum, '123RF requires at least 7 keywords.'],
    [keywords > limits.keywords, '123RF allows at most 50 keywords.'],
  ]);
}

function vectorIssue(asset: RequirementAsset): string {
  const companion = measuresOf(asset.epsJpegTechnical);
  return firstFailure([
    [fileSize(asset) > limits.vectorMegabytes * MEGA, '123RF allows at most 20 MB per EPS.'],
    [
      !asset.epsJpegCompanionPath && !asset.hasJpegCompanion,
      '123RF vectors require a JPG with the same filename next to the EPS.',
    ],
    [
      companion.hasDimensions && companion.shortSide < limits.vectorPreviewSide,
      '123RF vector JPG previews must be at least 1600 × 1600 px.',
    ],
  ]);
}

function imageIssue(asset: RequirementAsset): string {
  const type = fileType(asset);
  const { hasDimensions, pixels } = measuresOf(asset.technical);
  return firstFailure([
    [
      type === 'AI' || type === 'SVG',
      `123RF vectors are delivered as EPS plus a same-name JPG; ${type} is not accepted on its own.`,
    ],
    [type === 'PNG', '123RF accepts PNG only as a secondary file next to a JPG with the same name.'],
    [type !== 'JPG' && type !== 'JPEG', '123RF requires JPG images.'],
    [fileSize(asset) > limits.imageMegabytes * MEGA, '123RF allows at most 60 MB per image.'],
    [!hasDimensions, '123RF requires known image dimensions.'],
    [pixels < limits.imageMegapixels * MEGA, '123RF images require at least 6 MP.'],
  ]);
}

function videoIssue(asset: RequirementAsset): string {
  const { hasDimensions, shortSide, durationSeconds } = measuresOf(asset.technical);
  return firstFailure([
    [!['MOV', 'WMV', 'MP4', 'AVI'].includes(fileType(asset)), '123RF requires MOV, WMV, MP4, or AVI.'],
    [fileSize(asset) > limits.videoMegabytes * MEGA, '123RF allows at most 4 GB per video.'],
    [!hasDimensions, '123RF requires known video dimensions.'],
    [shortSide < limits.videoShortSide, '123RF requires at least 720p.'],
    [durationSeconds > limits.videoSeconds, '123RF videos must be at most 120 seconds long.'],
  ]);
}
