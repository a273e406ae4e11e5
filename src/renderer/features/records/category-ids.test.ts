/*
 * Checks which stored categories are repaired, and which numbers a newly chosen one brings along.
 * A null in the table means that nothing needs saving; otherwise the object holds just the fields
 * to change.
 */
import { expect, test } from 'vitest';
import { assetAt } from '../../../shared/records/asset.fixture.ts';
import { repairedCategories, withCategoryIds } from './category-ids.ts';

const none = { adobeCategory1Id: '', dreamstimeCategory1Id: '' };
/**
 * 'Art' becomes 'Arts', which the first category has already, so the second loses its name and
 * both numbers.
 */
const second = { category2: '', adobeCategory2Id: '', dreamstimeCategory2Id: '' };

test.each<[string, string, Record<string, string>, Record<string, string> | null]>([
  ['no categories', 'a.jpg', {}, null],
  ['a name without its numbers', 'a.jpg', { category: 'Nature' }, null],
  [
    'a former name',
    'a.jpg',
    { category: 'Art' },
    { category: 'Arts', adobeCategory1Id: '8', dreamstimeCategory1Id: '163' },
  ],
  ['a category for photos', 'a.mov', { category: 'Vintage', adobeCategory1Id: '8' }, { category: '', ...none }],
  ['the same one twice', 'a.jpg', { category: 'Arts', category2: 'Art' }, second],
  ['the number of another one', 'a.jpg', { category: 'Nature', adobeCategory1Id: '1' }, { adobeCategory1Id: '5' }],
  ['a number without a name', 'a.jpg', { dreamstimeCategory1Id: '146' }, { dreamstimeCategory1Id: '' }],
])('%s of %s', (_, name, metadata, repairs) => {
  // The file extension alone makes the asset a photo or a video: that is why 'Vintage' goes at
  // a.mov.
  expect(repairedCategories(assetAt(`/${name}`, { metadata }))).toEqual(repairs);
});

test('a chosen category brings the agencies’ numbers', () => {
  expect(withCategoryIds({ title: 'Sea', category2: 'Objects' })).toEqual({
    title: 'Sea',
    category2: 'Objects',
    adobeCategory2Id: '8',
    dreamstimeCategory2Id: '145',
  });
});
