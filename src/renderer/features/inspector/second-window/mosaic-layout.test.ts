import { expect, it } from 'vitest';
import { mosaicLayout } from './mosaic-layout.ts';

const area = { width: 300, height: 210 };

it.each([
  [2, area, { shown: 2, rows: [2] }],
  [3, area, { shown: 3, rows: [2, 1] }],
  [8, area, { shown: 8, rows: [4, 4] }],
  [9, area, { shown: 7, rows: [4, 4] }],
  [5, { width: 50, height: 50 }, { shown: 0, rows: [1] }],
])('%s assets in %o', (assets, size, expected) => expect(mosaicLayout(size, assets)).toEqual(expected));
