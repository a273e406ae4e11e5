import { expect, test } from 'vitest';
import type { TechnicalMetadata } from '../records/asset.ts';
import type { RequirementAsset } from './requirement-asset.ts';
import { categoryFor, mediaIssue, metadataIssue } from './video-hive.ts';

const footage: TechnicalMetadata = {
  width: 1080,
  height: 1920,
  duration: 5,
  frameRate: 25,
  codec: 'Apple ProRes 422 LT',
};
const video: RequirementAsset = { type: 'MOV', isVideo: true, size: 3_000_000_000, technical: footage };

const mediaCases: [asset: RequirementAsset, message: string][] = [
  [video, ''],
  [{ type: 'JPG', metadata: { editorial: true } }, 'VideoHive does not accept editorial assets.'],
  [{ type: 'JPG' }, 'VideoHive accepts video assets only.'],
  [{ ...video, type: 'AVI', extension: 'MOV', technical: {} }, 'VideoHive requires a MOV or MP4 video.'],
  [{ ...video, technical: { ...footage, codec: ' ' } }, 'VideoHive video codec is unavailable.'],
  [{ ...video, technical: { codec: 'Motion JPEG' } }, 'VideoHive does not accept Motion JPEG.'],
  [
    { ...video, technical: { codec: 'H.265/HEVC' } },
    'VideoHive requires Photo JPEG, Photo PNG + Alpha, H.264, or supported ProRes encoding.',
  ],
  [{ ...video, technical: { codec: 'jpeg' } }, 'VideoHive video resolution is unavailable.'],
  [{ ...video, technical: { ...footage, height: 1919 } }, 'VideoHive requires at least 1920×1080 resolution.'],
  [{ ...video, technical: { ...footage, duration: 4.9 } }, 'VideoHive requires at least 5 seconds of usable footage.'],
  [{ ...video, technical: { ...footage, frameRate: 0 } }, 'VideoHive requires the actual frame rate.'],
  [
    { ...video, size: 3_000_000_001 },
    'VideoHive requires the final ZIP to be no larger than 3 GB; this source file already exceeds that limit.',
  ],
];

test.each(mediaCases)('%j: "%s"', (asset, message) => {
  expect(mediaIssue(asset)).toBe(message);
});

test.each([
  ['Nature', [...Array(50).fill('sea'), ' '], ''],
  ['Abstract', [], 'VideoHive requires a mapped stock footage category in Category 1.'],
  ['Nature', [' '], 'VideoHive requires descriptive keywords.'],
  ['Nature', Array(51).fill('sea'), 'VideoHive allows no more than 50 keywords.'],
])('texts in %s with keywords %j: "%s"', (category, keywords, message) => {
  expect(metadataIssue({ category, keywords })).toBe(message);
});

test('a category is matched exactly after trimming', () => {
  expect([' Food and Drink ', 'Food and drink', 'food and drink'].map(categoryFor)).toEqual(['Food', 'Food', '']);
});
