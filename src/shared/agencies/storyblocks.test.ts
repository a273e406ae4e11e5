import { expect, test } from 'vitest';
import type { TechnicalMetadata } from '../records/asset.ts';
import type { RequirementAsset } from './requirement-asset.ts';
import { mediaIssue, metadataIssue } from './storyblocks.ts';

const hd: TechnicalMetadata = {
  width: 1080,
  height: 1920,
  duration: 180,
  frameRate: 24000 / 1001,
  codec: 'H.265/HEVC',
};
const video: RequirementAsset = { type: 'MOV', isVideo: true, size: 4_000_000_000, technical: hd };
const sized = (width: number, height: number): TechnicalMetadata => ({ ...hd, width, height });

const mediaCases: [asset: RequirementAsset, message: string][] = [
  [video, ''],
  [{ ...video, type: 'R3D', size: 6_000_000_000, technical: sized(4096, 2304) }, ''],
  [{ ...video, type: 'MP4', size: 9e9, technical: sized(7680, 4320) }, ''],
  [{ ...video, type: 'JPG', isVideo: false }, 'Storyblocks accepts video footage only.'],
  [{ ...video, type: 'AVI', technical: {} }, 'Storyblocks requires MOV, MP4, or R3D footage.'],
  [{ ...video, technical: {} }, 'Storyblocks requires known video dimensions.'],
  [
    { ...video, technical: sized(4320, 7680) },
    'Storyblocks requires an accepted HD, 4K, or 8K resolution (for example 1920 × 1080 or 3840 × 2160).',
  ],
  [{ ...video, type: 'MP4', size: 9e9 }, 'Storyblocks requires HD footage as MOV.'],
  [{ ...video, technical: sized(7680, 4320) }, 'Storyblocks requires 8K footage as MP4.'],
  [{ ...video, size: 4_000_000_001 }, 'Storyblocks allows HD footage up to 4 GB.'],
  [{ ...video, size: 6_000_000_001, technical: sized(3840, 2160) }, 'Storyblocks allows 4K footage up to 6 GB.'],
  [{ ...video, technical: { ...hd, duration: 0 } }, 'Storyblocks requires a known footage duration.'],
  [{ ...video, technical: { ...hd, duration: 180.5 } }, 'Storyblocks footage must be at most 3 minutes long.'],
  [
    { ...video, technical: { ...hd, frameRate: null } },
    'Storyblocks requires 23.98, 24, 25, 29.97, 30, 48, 50, 59.94, or 60 fps.',
  ],
  [{ ...video, technical: { ...hd, codec: 'MPEG-4 Part 2' } }, 'Storyblocks video codec is unsupported.'],
];

test.each(mediaCases)('%j: "%s"', (asset, message) => {
  expect(mediaIssue(asset)).toBe(message);
});

test.each([
  [16, 100, ''],
  [140, 6, ''],
  [15, 0, 'Storyblocks titles must be 16–140 characters.'],
  [141, 6, 'Storyblocks titles must be 16–140 characters.'],
  [16, 5, 'Storyblocks requires 6–100 keywords.'],
  [16, 101, 'Storyblocks requires 6–100 keywords.'],
])('a title of %i letters with %i keywords: "%s"', (letters, keywords, message) => {
  expect(metadataIssue({ title: ` ${'x'.repeat(letters)} `, keywords: Array(keywords).fill('sea') })).toBe(message);
});
