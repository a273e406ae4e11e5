import type { AssetMetadata } from '../../records/asset.ts';
import { trimmedText } from '../text.ts';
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

export const limits = Object.freeze({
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
