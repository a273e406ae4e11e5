import { describe, expect, it } from 'vitest';
import type { AssetMetadata, AssetRecord } from '../../../../shared/records/asset.ts';
import { missingAttribution } from './attribution.ts';
import { missingPrices, normalizePrice } from './standard-prices.ts';

const asset = (isVideo: boolean, metadata: AssetMetadata) => ({ isVideo, metadata }) as AssetRecord;

it.each([
  [2.345, 2.35],
  ['49', 49],
  [0, 0],
  [-1, ''],
  ['x', ''],
  [null, ''],
])('takes %j as the price %j', (value, price) => {
  expect(normalizePrice(value)).toBe(price);
});

describe('standard prices', () => {
  const prices = { image: 2.5, video: 60, videoMultiUse: 90 } as const;
  it.each([
    ['a photo without one', false, {}, { price: 2.5, priceCurrency: 'USD' }],
    ['a free photo', false, { price: 0 }, null],
    ['a photo sold in another currency', false, { priceCurrency: 'EUR' }, null],
    ['a video', true, { price: '' }, { price: 60, priceCurrency: 'USD', priceMultiUse: 90 }],
    ['a priced video', true, { price: 7 }, { priceMultiUse: 90 }],
  ])('for %s', (_, isVideo, metadata, patch) => {
    expect(missingPrices(asset(isVideo, metadata), prices)).toEqual(patch);
  });
});

it('gives attribution to images only, field by field', () => {
  const own = { copyright: '© Me', creator: 'Me' };
  expect(missingAttribution(asset(false, { copyright: ' ' }), own)).toEqual(own);
  expect(missingAttribution(asset(false, { copyright: '© You' }), own)).toEqual({ creator: 'Me' });
  expect(missingAttribution(asset(true, {}), own)).toBeNull();
});
