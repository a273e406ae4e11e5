import { expect, test } from 'vitest';
import type { TechnicalMetadata } from '../records/asset.ts';
import { mediaIssue } from './depositphotos.ts';
import type { RequirementAsset } from './requirement-asset.ts';

const picture: TechnicalMetadata = { width: 2000, height: 1900, colorSpace: 'sRGB' };
const image: RequirementAsset = { type: 'PNG', size: 50_000_000, technical: picture };
const eps: RequirementAsset = {
  type: 'EPS',
  size: 1000,
  epsPreviewPath: '/art/logo.png',
  depositphotosPreviewTechnical: picture,
};
const footage: TechnicalMetadata = {
  width: 240,
  height: 320,
  duration: 60,
  frameRate: 60000 / 1001,
  codec: 'MPEG-4 Part 2',
};
const video: RequirementAsset = { type: 'MPG', isVideo: true, size: 4_096_000_000, technical: footage };

const cases: [asset: RequirementAsset, message: string][] = [
  [image, ''],
  [{ ...image, size: 9e9, metadata: { aiGenerated: true } }, 'Depositphotos does not accept AI-generated content.'],
  [{ ...image, type: 'SVG', size: 50_000_001 }, 'Depositphotos allows at most 50 MB per image or vector ZIP.'],
  [
    { ...image, type: 'SVG', technical: {} },
    'Depositphotos requires JPEG/PNG images or AI/EPS vectors packaged with a preview.',
  ],
  [{ ...image, technical: {} }, 'Depositphotos requires known image or video dimensions.'],
  [{ ...image, technical: { width: 1999, height: 1900 } }, 'Depositphotos images require at least 3.8 MP.'],
  [
    { ...image, technical: { ...picture, colorSpace: 'Gray Gamma 2.2' } },
    'Depositphotos images and vector previews require RGB color space.',
  ],

  [eps, ''],
  [{ ...eps, depositphotosPreviewTechnical: null, epsJpegTechnical: picture }, ''],
  [{ ...eps, epsPreviewPath: null }, 'Depositphotos vectors require a matching JPEG or PNG preview.'],
  [
    { ...eps, depositphotosPreviewTechnical: null },
    'Depositphotos matching JPEG/PNG preview dimensions are unavailable; inspect the asset before uploading.',
  ],
  [
    { ...eps, depositphotosPreviewTechnical: { width: 1600, height: 1200 } },
    'Depositphotos matching JPEG/PNG preview is 1600 × 1200 (1.92 MP); at least 3.8 MP is required.',
  ],
  [
    { ...eps, depositphotosPreviewTechnical: { width: 1500, height: 670 } },
    'Depositphotos matching JPEG/PNG preview is 1500 × 670 (1.01 MP); at least 3.8 MP is required.',
  ],
  [
    { ...eps, depositphotosPreviewTechnical: { ...picture, colorSpace: 'CMYK' } },
    'Depositphotos images and vector previews require RGB color space.',
  ],

  [video, ''],
  [{ ...video, metadata: { aiGenerated: true } }, 'Depositphotos does not accept AI-generated content.'],
  [{ ...video, type: 'M4V', size: 4_096_000_001 }, 'Depositphotos allows at most 4096 MB per video.'],
  [{ ...video, type: 'M4V' }, 'Depositphotos requires ASF, AVI, DV, FLV, MOV, MPEG/MPG, WMV, or MP4.'],
  [{ ...video, technical: {} }, 'Depositphotos requires known image or video dimensions.'],
  [{ ...video, technical: { width: 319, height: 300 } }, 'Depositphotos requires at least 320 × 240 pixels.'],
  [{ ...video, technical: { ...footage, duration: null } }, 'Depositphotos videos must be 3–60 seconds long.'],
  [
    { ...video, technical: { ...footage, frameRate: 48 } },
    'Depositphotos requires 23.976, 24, 25, 29.97, 30, 50, 59.93, or 60 FPS.',
  ],
  [{ ...video, technical: { ...footage, codec: '' } }, 'Depositphotos video codec is missing or unsupported.'],
];

test.each(cases)('%j: "%s"', (asset, message) => {
  expect(mediaIssue(asset)).toBe(message);
});
