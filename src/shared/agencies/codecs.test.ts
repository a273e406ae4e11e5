import { expect, test } from 'vitest';
import type { TechnicalMetadata } from '../records/asset.ts';
import * as amazingAerials from './amazing-aerials.ts';
import * as depositphotos from './depositphotos.ts';
import * as storyblocks from './storyblocks.ts';
import * as videoHive from './video-hive.ts';

const footage: TechnicalMetadata = { width: 3840, height: 2160, duration: 10, frameRate: 25 };

/** Which agencies take a 4K clip with this codec, as the video reader names it. */
test.each([
  ['H.264/AVC', 'AmazingAerials Depositphotos Storyblocks VideoHive'],
  ['H.265/HEVC', 'Storyblocks'],
  ['MPEG-4 Part 2', 'Depositphotos'],
  ['Motion JPEG', 'Depositphotos Storyblocks'],
  ['Apple ProRes 422 HQ', 'Storyblocks VideoHive'],
  ['Apple ProRes 422', 'Storyblocks VideoHive'],
  ['Apple ProRes 422 Proxy', 'Storyblocks VideoHive'],
  ['Apple ProRes 4444 XQ', 'Storyblocks VideoHive'],
  ['png', 'VideoHive'],
  ['vp09', ''],
  ['', 'AmazingAerials Storyblocks'],
])('%s is taken by %s', (codec, takers) => {
  const clip = { type: 'MP4', isVideo: true, technical: { ...footage, codec } };
  const agencies = {
    AmazingAerials: amazingAerials,
    Depositphotos: depositphotos,
    Storyblocks: storyblocks,
    VideoHive: videoHive,
  };
  const accepting = Object.entries(agencies).filter(([, agency]) => agency.mediaIssue(clip) === '');
  expect(accepting.map(([name]) => name).join(' ')).toBe(takers);
});
