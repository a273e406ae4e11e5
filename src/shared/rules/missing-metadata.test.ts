import { expect, test } from 'vitest';
import type { AssetMetadata } from '../records/asset.ts';
import { missingMetadata, summarizeMissing } from './missing-metadata.ts';

const words = (count: number) => Array.from({ length: count }, (_, index) => `word${index}`);
const complete: AssetMetadata = { title: 'Harbour at dawn in winter', description: 'Harbour', keywords: words(10) };

const cases: [agency: string, change: AssetMetadata, isVideo: boolean, labels: string[]][] = [
  ['AmazingAerials', { title: '', keywords: [] }, true, []],
  ['Shutterstock', {}, false, []],
  [
    'Shutterstock',
    { title: '  ', description: 'x'.repeat(71), keywords: [] },
    false,
    ['Title', 'Description is too long', 'Keywords'],
  ],
  ['Shutterstock', { title: 'x'.repeat(201) }, false, ['Title is too long']],
  [
    'Getty Images / iStock',
    { location: 'Paris', gettyKeywords: [' '] },
    false,
    ['Getty keywords', 'Location (country)'],
  ],
  ['Getty Images / iStock', { location: 'Paris, France', gettyKeywords: ['sea'], keywords: [] }, false, []],
  ['123RF', { title: '', keywords: [] }, true, ['Keywords (at least 1)']],
  [
    '123RF',
    { description: 'x'.repeat(181), keywords: words(6) },
    false,
    ['Description is too long', 'Keywords (at least 7)'],
  ],
  ['123RF', { description: ' ', keywords: words(51) }, false, ['Description', 'Keywords (at most 50)']],
  [
    'Storyblocks',
    { title: 'Sunset', description: '', keywords: words(3) },
    true,
    ['Title (16–140 characters)', 'Keywords (6–100)'],
  ],
  [
    'VideoHive',
    { price: 0, priceMultiUse: '', category: 'Abstract' },
    true,
    ['Price (USD)', 'Price (multi-use)', 'Category'],
  ],
  [
    'VideoHive',
    { price: '$5', priceMultiUse: '12.5', category: 'Nature', keywords: words(51) },
    true,
    ['Price (USD)', 'Keywords (at most 50)'],
  ],
];

test.each(cases)('%s misses of %j (video: %s): %j', (agency, change, isVideo, labels) => {
  expect(missingMetadata({ metadata: { ...complete, ...change }, isVideo }, agency)).toEqual(labels);
});

test('a selection is summed up in order of first appearance', () => {
  const assets = [
    { metadata: { ...complete, title: '', keywords: [] } },
    { metadata: { ...complete, keywords: [], description: '' } },
  ];
  expect(summarizeMissing(assets, 'Pond5')).toEqual({
    total: 2,
    items: [
      { label: 'Title', count: 1 },
      { label: 'Keywords', count: 2 },
      { label: 'Description', count: 1 },
    ],
  });
  expect(summarizeMissing(undefined, 'Pond5')).toEqual({ total: 0, items: [] });
});
