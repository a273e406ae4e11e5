import { expect, test } from 'vitest';
import type { AgencyInclusion } from '../../../../shared/records/agency.ts';
import { assetAt } from '../../../../shared/records/asset.fixture.ts';
import type { AssetRecord, TechnicalMetadata } from '../../../../shared/records/asset.ts';
import { createRequirementChecks, requirementFieldFor } from './requirement-issues.ts';

const ALL = [
  'Shutterstock',
  'Adobe Stock',
  'Pond5',
  'Getty Images / iStock',
  'VideoHive',
  'Dreamstime',
  'Depositphotos',
  '123RF',
  'Storyblocks',
  'AmazingAerials',
];

function checksWith(switchedOn: readonly string[], listed: Record<string, TechnicalMetadata> = {}) {
  const flags = (agency: string) => {
    const isOn = switchedOn.includes(agency);
    return { enabled: isOn, photos: true, videos: true, exclusive: false };
  };
  const inclusion: AgencyInclusion = Object.fromEntries(ALL.map((agency) => [agency, flags(agency)]));
  return createRequirementChecks({ agencyInclusion: () => inclusion, technicalOf: (path) => listed[path] });
}

const megabytes = (size: number): Partial<AssetRecord> => ({ size: size * 1_000_000 });
const sized = (width: number, height: number, more: TechnicalMetadata = {}): TechnicalMetadata => ({
  width,
  height,
  colorSpace: 'sRGB',
  ...more,
});
const film = (more: TechnicalMetadata = {}) =>
  sized(3840, 2160, { duration: 12, frameRate: 25, codec: 'H.264/AVC', ...more });

test.each<
  [agency: string, file: string, technical: TechnicalMetadata, messages: string[], fields?: Partial<AssetRecord>]
>([
  ['Adobe Stock', 'a.jpg', sized(2000, 2000), []],
  ['Adobe Stock', 'a.jpg', sized(1999, 2001), ['Photo must be at least 4 MP.']],
  ['Adobe Stock', 'a.jpg', sized(10_001, 10_000), ['Photo maximum is 100 MP.']],
  ['Adobe Stock', 'a.jpg', {}, ['Resolution cannot be verified because pixel dimensions are unavailable.']],
  ['Adobe Stock', 'a.ai', sized(4000, 3000), ['AI artboard must be 15–65 MP.']],
  ['Adobe Stock', 'a.svg', sized(5000, 3000, { colorSpace: 'CMYK' }), ['SVG vector artwork must use RGB color mode.']],
  ['Shutterstock', 'a.tif', sized(4000, 3000), [], megabytes(60)],
  ['Shutterstock', 'a.jpg', sized(4000, 3000), ['Photo exceeds the 50 MB JPEG upload limit.'], megabytes(60)],
  ['Shutterstock', 'a.eps', sized(6000, 5000), ['EPS artwork bounds must be 4–25 MP.']],
  ['Pond5', 'a.jpg', sized(1199, 4000), ['Both dimensions must be at least 1200 px.']],
  ['Pond5', 'a.png', sized(4000, 3000, { colorSpace: 'Display P3' }), ['Use sRGB or Adobe RGB (1998).']],
  [
    'Pond5',
    'a.jpg',
    sized(4000, 3000, { colorSpace: 'Grayscale' }),
    ['CMYK and grayscale are not accepted; use sRGB or Adobe RGB (1998).'],
  ],
  ['Dreamstime', 'a.svg', {}, [], { svgPreviewPath: '/a.JPG' }],
  [
    'Dreamstime',
    'a.svg',
    {},
    ['A matching JPG/JPEG with the same filename stem is required.'],
    { svgPreviewPath: '/a.png' },
  ],
  ['Depositphotos', 'a.jpg', sized(4000, 3000), ['allows at most 50 MB per image or vector ZIP.'], megabytes(51)],
  [
    'Getty Images / iStock',
    'a.eps',
    {},
    [
      'The matching JPEG dimensions are unavailable; verify it is at least 1900 × 2800 px.',
      'The matching JPEG color mode is unavailable; verify it is RGB.',
    ],
    { epsJpegCompanionPath: '/unknown.jpg' },
  ],
  ['Getty Images / iStock', 'a.eps', {}, [], { epsJpegCompanionPath: '/listed.jpg' }],
  ['Getty Images / iStock', 'a.mov', film({ frameRate: 60 }), []],
  ['Getty Images / iStock', 'a.mov', film({ frameRate: 60.01 }), ['Getty/iStock video must be 60 fps or lower.']],
  ['Getty Images / iStock', 'a.mov', film({ codec: 'Apple ProRes 422 LT' }), []],
  [
    'Getty Images / iStock',
    'a.mov',
    film({ codec: 'Apple ProRes 422 Proxy' }),
    ['Use H.264/H.265 or a supported ProRes variant.'],
  ],
  ['VideoHive', 'a.mov', film({ codec: 'Apple ProRes 422 Proxy' }), []],
  ['VideoHive', 'a.mov', film({ codec: 'Motion JPEG' }), ['VideoHive does not accept Motion JPEG.']],
  ['Shutterstock', 'a.mov', film({ codec: 'Motion JPEG', duration: 60 }), []],
  ['Dreamstime', 'a.mov', film({ duration: 60.5 }), ['Video must be 5–60 seconds.']],
  ['Pond5', 'a.mov', film(), ['This resolution/orientation has a 5 GB maximum.'], megabytes(5500)],
  ['Pond5', 'a.mov', film(sized(2160, 3840)), ['This resolution/orientation has a 3 GB maximum.'], megabytes(5500)],
  ['Pond5', 'a.mov', film(sized(7680, 4320)), [], megabytes(5500)],
  [
    'Shutterstock',
    'a.mp4',
    film(sized(1440, 1080)),
    [
      'This frame size is accepted only at a 1.778 aspect ratio; the asset details do not expose pixel aspect ratio to verify that condition.',
    ],
  ],
  ['Adobe Stock', 'a.mpg', film(), []],
  ['Adobe Stock', 'a.avi', film(), ['Accepted containers are MOV, MPG, or MP4.']],
  ['123RF Video', 'a.avi', {}, []],
  ['Stock', 'a.avi', {}, []],
])('%s about %s %o', (agency, file, technical, messages, fields = {}) => {
  const checks = checksWith(ALL, { '/listed.jpg': sized(2800, 1900) });
  expect(checks.agencyIssues(assetAt(`/${file}`, { technical, ...fields }), agency)).toEqual(messages);
});

test('a shared message names the agencies that are switched on for such files, in their order', () => {
  const checks = checksWith(['Getty Images / iStock', 'Shutterstock', 'Pond5']);
  const unknown = assetAt('/a.jpg', { type: '', technical: sized(4000, 3000) });
  expect([...checks.requirementIssues(unknown, unknown.technical ?? {})]).toEqual([
    [
      'fileType',
      ['Shutterstock / Pond5 / Getty/iStock: Image format is unavailable, so compatibility cannot be verified.'],
    ],
  ]);
  expect(checksWith([]).hasIssues(unknown)).toBe(false);
  expect(checks.hasIssues(unknown)).toBe(true);
});

test('a file that has changed is judged anew', () => {
  const checks = checksWith(ALL);
  const asset = assetAt('/a.jpg', { technical: sized(1000, 1000) });
  expect(checks.agencyIssues(asset, 'Shutterstock')).toEqual(['Photo must be at least 4 MP.']);
  asset.technical = sized(4000, 3000);
  expect(checks.agencyIssues(asset, 'Shutterstock')).toEqual([]);
});

test.each([
  ['123RF allows at most 20 MB per EPS.', 'fileSize'],
  ['Depositphotos matching JPEG/PNG preview is 900 × 600 (0.54 MP); at least 3.8 MP is required.', 'resolution'],
  ['AmazingAerials requires H.264 MP4 videos.', 'fileType'],
  ['Depositphotos requires 23.976, 24, 25, 29.97, 30, 50, 59.93, or 60 FPS.', 'frameRate'],
])('"%s" is about %s', (message, field) => {
  expect(requirementFieldFor(message)).toBe(field);
});
