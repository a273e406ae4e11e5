import type { AssetMetadata } from '../../records/asset.ts';
import { trimmedText } from '../text.ts';
import {
  fileSize,
  fileType,
  firstFailure,
  isVideo,
  keywordCount,
  measuresOf,
  type RequirementAsset,
} from './requirement-asset.ts';

const MEGA = 1_000_000;

export const limits = Object.freeze({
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

/** Why 123RF would refuse the file, or the empty text. */
export function mediaIssue(asset: RequirementAsset): string {
  if (isVideo(asset)) return videoIssue(asset);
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
