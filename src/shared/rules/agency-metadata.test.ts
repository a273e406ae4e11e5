import { expect, test } from 'vitest';
import type { AssetMetadata } from '../records/asset.ts';
import { agencyMetadataIssue, agencyMetadataReady } from './agency-metadata.ts';

const complete: AssetMetadata = {
  title: 'Harbour at dawn in winter',
  description: 'Harbour',
  keywords: ['sea', 'boat', 'pier', 'ice', 'dawn', 'port', 'sky'],
  gettyKeywords: ['Harbor'],
  location: 'Oslo, Norway',
  category: 'Nature',
  price: 5,
  priceMultiUse: '10',
};

const cases: [agency: string, change: AssetMetadata, isReady: boolean][] = [
  ['Shutterstock', { gettyKeywords: [], location: '' }, true],
  ['Shutterstock', { title: '' }, false],
  ['123RF', { title: '' }, true],
  ['123RF', { keywords: ['sea'] }, false],
  ['Storyblocks', { description: '' }, true],
  ['Storyblocks', { title: 'Harbour' }, false],
  ['VideoHive', {}, true],
  ['VideoHive', { price: '0' }, false],
  ['VideoHive', { priceMultiUse: '' }, false],
  ['VideoHive', { category: 'Abstract' }, false],
  ['Getty Images / iStock', { keywords: [] }, true],
  ['Getty Images / iStock', { gettyKeywords: ['', ' '] }, false],
  ['Getty Images / iStock', { location: 'Oslo' }, false],
];

test.each(cases)('%s with %j: %s', (agency, change, isReady) => {
  expect(agencyMetadataReady({ metadata: { ...complete, ...change } }, agency)).toBe(isReady);
});

test('the missing VideoHive price is named', () => {
  expect(agencyMetadataIssue({}, 'VideoHive')).toBe('VideoHive requires Price (USD) before upload.');
  expect(agencyMetadataIssue({ metadata: { price: 5, priceMultiUse: 0 } }, 'VideoHive')).toBe(
    'VideoHive requires Price Multi-use (USD) before upload.',
  );
});
