import { expect, test } from 'vitest';
import { isMetadataReady } from './metadata-readiness.ts';

const complete = { title: 'Harbour at dawn', description: 'Harbour', keywords: ['harbour'] };

test.each([
  ['complete', {}, true],
  ['a title of 200 characters', { title: 'x'.repeat(200) }, true],
  ['a title of 201 characters', { title: 'x'.repeat(201) }, false],
  ['150 emoji, which are 300 UTF-16 units', { title: '🌊'.repeat(150) }, true],
  ['trailing blanks beyond the limit', { title: `${'x'.repeat(199)}  ` }, false],
  ['a title of blanks', { title: '  ' }, false],
  ['a description of 71 characters', { description: 'x'.repeat(71) }, false],
  ['no keywords', { keywords: [] }, false],
  ['keywords that are one text', { keywords: 'harbour' }, false],
])('metadata with %s', (_case, change, ready) => {
  const metadata = { ...complete, ...change } as typeof complete;
  expect(isMetadataReady(metadata)).toBe(ready);
  expect(isMetadataReady({ metadata })).toBe(ready);
});

test('an asset without metadata is not ready', () => {
  expect(isMetadataReady({})).toBe(false);
  expect(isMetadataReady(undefined)).toBe(false);
});
