/*
 * Pins down the arithmetic of a credit estimate and the refusal of price lists that cannot be
 * used. Each charge case hands one settings object to all its assets, and toMatchObject compares
 * just the fields the case names, so a new field in the estimate breaks no case.
 */
import { expect, test } from 'vitest';
import { assetAt } from '../../../../shared/records/asset.fixture.ts';
import { calculateCreditEstimate, validateGenerationPricing } from './credit-estimate.ts';

const videos = { 3: 1500, 6: 2000, 9: 3000, 12: 4000, 16: 5000 };
const pricing = { units_per_credit: 1000, image_units: 1500, getty_units: 500, video_units: videos };
const photo = assetAt('/a.jpg');
const video = assetAt('/a.mp4');
const written = { ...photo, metadata: { title: 'Sea', description: 'Sea', keywords: ['sea'] } };
const getty = { generateGetty: true, generationMode: 'getty' } as const;

// An unknown number of stills is charged as six, hence 2000 for seven. Getty keywords come on top:
// 1500 for the photo, 1500 for three stills and 2 × 500 make 4000.
test.each([
  ['a photo', [photo], {}, { total: 1500, count: 1, gettyCount: 0 }],
  [
    'videos',
    [video, video, video],
    { videoStills: 6 },
    { total: 6000, groups: [{ key: 'video:6', count: 3, price: 2000 }] },
  ],
  ['an unknown number of stills', [video], { videoStills: 7 }, { total: 2000 }],
  ['one that cannot be read', [photo, { ...video, unavailable: true }], {}, { total: 1500, count: 1, excluded: 1 }],
  ['Getty keywords too', [photo, video], { generateGetty: true, videoStills: 3 }, { total: 4000, gettyCount: 2 }],
  ['Getty keywords alone', [written], getty, { total: 500, groups: [], gettyCount: 1 }],
  ['Getty keywords for a photo without words', [photo], getty, { total: 2000, gettyCount: 1 }],
])('the charge for %s', (_, assets, settings, expected) => {
  expect(calculateCreditEstimate(assets, () => settings, pricing)).toMatchObject(expected);
});

// Apart from null, each case spoils one price of a valid list.
test.each([
  null,
  { ...pricing, units_per_credit: 100 },
  { ...pricing, image_units: 0 },
  { ...pricing, video_units: { ...videos, 16: undefined } },
  { ...pricing, getty_units: 1.5 },
])('prices that cannot be used are refused: %j', (prices) => {
  expect(() => validateGenerationPricing(prices)).toThrow('Generation pricing is unavailable.');
});
