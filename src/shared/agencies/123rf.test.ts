import { expect, test } from 'vitest';
import { mediaIssue, metadataIssue } from './123rf.ts';
import type { RequirementAsset } from './requirement-asset.ts';

const image: RequirementAsset = { type: 'JPG', size: 60_000_000, technical: { width: 2450, height: 2450 } };
const eps: RequirementAsset = { name: 'logo.eps', size: 20_000_000, epsJpegCompanionPath: '/art/logo.jpg' };
const video: RequirementAsset = {
  extension: '.avi',
  mediaKind: 'video',
  fileSizeBytes: 4_096_000_000,
  technical: { width: 720, height: 1280 },
};

const mediaCases: [asset: RequirementAsset, message: string][] = [
  [image, ''],
  [{ ...image, type: 'AI' }, '123RF vectors are delivered as EPS plus a same-name JPG; AI is not accepted on its own.'],
  [
    { ...image, type: 'SVG' },
    '123RF vectors are delivered as EPS plus a same-name JPG; SVG is not accepted on its own.',
  ],
  [
    { ...image, type: 'PNG', size: 9e9 },
    '123RF accepts PNG only as a secondary file next to a JPG with the same name.',
  ],
  [{ ...image, type: 'TIFF' }, '123RF requires JPG images.'],
  [{ ...image, size: 60_000_001, technical: null }, '123RF allows at most 60 MB per image.'],
  [{ ...image, technical: { width: 2450 } }, '123RF requires known image dimensions.'],
  [{ ...image, technical: { width: 2449, height: 2449 } }, '123RF images require at least 6 MP.'],

  [eps, ''],
  [{ ...eps, epsJpegCompanionPath: null, hasJpegCompanion: true }, ''],
  [{ ...eps, epsJpegTechnical: { width: 1600, height: 1600 } }, ''],
  [{ ...eps, size: 20_000_001, epsJpegCompanionPath: null }, '123RF allows at most 20 MB per EPS.'],
  [{ ...eps, epsJpegCompanionPath: null }, '123RF vectors require a JPG with the same filename next to the EPS.'],
  [
    { ...eps, epsJpegTechnical: { width: 1600, height: 1599 } },
    '123RF vector JPG previews must be at least 1600 × 1600 px.',
  ],

  [video, ''],
  [{ ...video, extension: 'M4V' }, '123RF requires MOV, WMV, MP4, or AVI.'],
  [{ ...video, fileSizeBytes: 4_096_000_001 }, '123RF allows at most 4 GB per video.'],
  [{ ...video, technical: {} }, '123RF requires known video dimensions.'],
  [{ ...video, technical: { width: 1280, height: 719 } }, '123RF requires at least 720p.'],
  [
    { ...video, technical: { width: 1280, height: 720, duration: 120.1 } },
    '123RF videos must be at most 120 seconds long.',
  ],
];

test.each(mediaCases)('%j: "%s"', (asset, message) => {
  expect(mediaIssue(asset)).toBe(message);
});

test.each([
  ['Harbour', 7, false, ''],
  [` ${'x'.repeat(180)} `, 50, false, ''],
  ['🌊'.repeat(90), 7, false, ''],
  ['Harbour', 1, true, ''],
  [' ', 0, false, '123RF requires a description.'],
  ['🌊'.repeat(91), 0, false, '123RF descriptions are limited to 180 characters.'],
  ['Harbour', 0, true, '123RF requires at least one keyword.'],
  ['Harbour', 6, false, '123RF requires at least 7 keywords.'],
  ['Harbour', 51, true, '123RF allows at most 50 keywords.'],
])('description "%s" with %i keywords (video: %s): "%s"', (description, keywords, isVideo, message) => {
  expect(metadataIssue({ description, keywords: Array(keywords).fill('sea') }, { isVideo })).toBe(message);
});
