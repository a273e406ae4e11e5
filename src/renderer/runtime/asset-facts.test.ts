/*
 * Checks file sizes as text, the escaping of markup, and the recognition of vector files by name.
 */
import { expect, test } from 'vitest';
import { escapeHtml, isVectorIllustrationAsset, readableSize } from './asset-facts.ts';

// Sizes round up: one byte reads 0.01, and 18.415001 becomes 18.42.
test.each([
  [0, '0.00 MB'],
  [undefined, '0.00 MB'],
  ['unknown', '0.00 MB'],
  [1, '0.01 MB'],
  [1_000_000, '1.00 MB'],
  [18_415_001, '18.42 MB'],
])('%s bytes read %s', (bytes, text) => expect(readableSize(bytes)).toBe(text));

test('signs of markup become entities', () => {
  expect(escapeHtml(`<b title="a" id='b'>&`)).toBe('&lt;b title=&quot;a&quot; id=&#39;b&#39;&gt;&amp;');
  expect(escapeHtml(null)).toBe('');
});

// The last ending decides, so `.eps.jpg` is no vector file.
test.each([
  ['logo.SVG', true],
  ['art.ai', true],
  ['shape.eps.jpg', false],
])('%s is a vector illustration: %s', (name, is) => expect(isVectorIllustrationAsset({ name, path: '' })).toBe(is));
