import { expect, test } from 'vitest';
import type { TechnicalMetadata } from '../records/asset.ts';
import { mediaIssue } from './amazing-aerials.ts';
import type { RequirementAsset } from './requirement-asset.ts';

const photo: RequirementAsset = { type: 'JPEG', size: 45_000_000, technical: { width: 3000, height: 4000 } };
const footage: TechnicalMetadata = { width: 2160, height: 3840, duration: 60, codec: 'H.264/AVC' };
const video: RequirementAsset = { type: 'MP4', isVideo: true, size: 1_000_000_000, technical: footage };

const cases: [asset: RequirementAsset, message: string][] = [
  [video, ''],
  [{ ...video, technical: { ...footage, duration: 5, codec: '' } }, ''],
  [{ ...video, type: 'MOV', size: 9e9 }, 'AmazingAerials requires H.264 MP4 videos.'],
  [{ ...video, size: 1_000_000_001, technical: {} }, 'AmazingAerials allows videos up to 1 GB.'],
  [{ ...video, technical: {} }, 'AmazingAerials requires known video dimensions.'],
  [{ ...video, technical: { width: 4096, height: 2160 } }, 'AmazingAerials videos must be 3840 × 2160 (4K UHD).'],
  [{ ...video, technical: { ...footage, duration: null } }, 'AmazingAerials requires a known video duration.'],
  [{ ...video, technical: { ...footage, duration: 60.5 } }, 'AmazingAerials videos must be 5 to 60 seconds long.'],
  [{ ...video, technical: { ...footage, codec: 'H.265/HEVC' } }, 'AmazingAerials requires the H.264 video codec.'],

  [photo, ''],
  [{ ...photo, type: 'PNG', size: 9e9 }, 'AmazingAerials requires JPEG photos.'],
  [{ ...photo, size: 45_000_001, technical: {} }, 'AmazingAerials allows photos up to 45 MB.'],
  [{ ...photo, technical: {} }, 'AmazingAerials requires known photo dimensions.'],
  [
    { ...photo, technical: { width: 2999, height: 9000 } },
    'AmazingAerials photos must be at least 3000 × 3000 pixels.',
  ],
];

test.each(cases)('%j: "%s"', (asset, message) => {
  expect(mediaIssue(asset)).toBe(message);
});
