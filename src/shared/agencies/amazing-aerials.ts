import { ui } from '../ui.ts';
import type { Agency } from './agency.ts';
import { fileSize, fileType, firstFailure, isVideo, measuresOf, type RequirementAsset } from './requirement-asset.ts';

/** Most files that it receives at once. */
export const BATCH_LIMIT = 200;

const H264 = /h\.?264|avc/i;

export const amazingAerials: Agency = {
  name: 'AmazingAerials',
  id: 'amazing-aerials',
  website: { batch: { all: BATCH_LIMIT, photo: BATCH_LIMIT, video: BATCH_LIMIT } },
  hasCard: true,
  exclusive: 'always',
  mediaIssue,
  // Its website writes the texts itself.
  words: { missing: () => [] },
  reference: {
    ai: [ui('Not accepted.')],
    image: [ui('JPEG only; at least 3000 × 3000 px; maximum 45 MB.')],
    encoding: [ui('MP4 container with H.264 video. HEVC is not accepted.')],
    resolution: [ui('4K UHD only: 3840 × 2160 (landscape) or 2160 × 3840 (portrait).')],
    duration: [ui('5–60 seconds; maximum 1 GB.')],
  },
};

export function mediaIssue(asset: RequirementAsset): string {
  return isVideo(asset) ? videoIssue(asset) : photoIssue(asset);
}

function videoIssue(asset: RequirementAsset): string {
  const { hasDimensions, width, height, durationSeconds, codec } = measuresOf(asset.technical);
  return firstFailure([
    [fileType(asset) !== 'MP4', 'AmazingAerials requires H.264 MP4 videos.'],
    [fileSize(asset) > 1_000_000_000, 'AmazingAerials allows videos up to 1 GB.'],
    [!hasDimensions, 'AmazingAerials requires known video dimensions.'],
    [!['3840x2160', '2160x3840'].includes(`${width}x${height}`), 'AmazingAerials videos must be 3840 × 2160 (4K UHD).'],
    [!(durationSeconds > 0), 'AmazingAerials requires a known video duration.'],
    [durationSeconds < 5 || durationSeconds > 60, 'AmazingAerials videos must be 5 to 60 seconds long.'],
    [codec !== '' && !H264.test(codec), 'AmazingAerials requires the H.264 video codec.'],
  ]);
}

function photoIssue(asset: RequirementAsset): string {
  const { hasDimensions, shortSide } = measuresOf(asset.technical);
  return firstFailure([
    [!['JPG', 'JPEG'].includes(fileType(asset)), 'AmazingAerials requires JPEG photos.'],
    [fileSize(asset) > 45_000_000, 'AmazingAerials allows photos up to 45 MB.'],
    [!hasDimensions, 'AmazingAerials requires known photo dimensions.'],
    [shortSide < 3000, 'AmazingAerials photos must be at least 3000 × 3000 pixels.'],
  ]);
}
