import { expect, test } from 'vitest';
import { assetDisplayRatio, assetTagText, formatListDuration } from './asset-texts.ts';
import { groupIntoRows, rowHeight } from './cards/justified-rows.ts';
import { assetNamed } from './gallery.fixture.ts';

const metrics = { clientWidth: 1254, innerWidth: 1200, thumbnailSize: 200, gap: 11 };

test.each([
  { ratios: Array(10).fill(1.5), rows: [4, 4, 2], filled: [true, true, false] },
  { ratios: [1.5, 1.5, 1.5, 5], rows: [3, 1], filled: [true, false] },
  { ratios: [6.5, 1], rows: [1, 1], filled: [true, false] },
  { ratios: [], rows: [], filled: [] },
])('Shapes $ratios make rows of $rows', ({ ratios, rows, filled }) => {
  const grouped = groupIntoRows(ratios, (ratio: number) => ratio, metrics);
  expect(grouped.map(({ items }) => items.length)).toEqual(rows);
  expect(grouped.map(({ isFilled }) => isFilled)).toEqual(filled);
});

test.each([
  { ratios: [1.5, 1.5, 1.5, 1.5], isFilled: true, height: 194.5 },
  { ratios: [1.5, 1.5], isFilled: false, height: 200 },
  { ratios: [1], isFilled: true, height: 280 },
  // The gaps of many narrow pictures would push the last one out of the gallery.
  { ratios: Array(11).fill(0.54), isFilled: false, height: 183.5 },
])('A row of $ratios is $height px high', ({ ratios, isFilled, height }) => {
  expect(rowHeight(ratios, isFilled, metrics)).toBeCloseTo(height, 1);
});

test.each([
  [5.9, '00:05'],
  [6005, '100:05'],
  [0, ''],
  [Number.NaN, ''],
  ['12', ''],
])('%s seconds read "%s"', (seconds, text) => {
  expect(formatListDuration(seconds)).toBe(text);
});

test.each([
  [{ hasAudio: true }, 'VIDEO\nAUDIO'],
  [{ hasAudio: true, audioSilent: true }, 'VIDEO'],
  [{}, 'VIDEO'],
])('A video with %j is tagged %j', (technical, tag) => {
  expect(assetTagText(assetNamed('film.mp4', { technical }))).toBe(tag);
});

test.each([
  [{ width: 6000, height: 4000 }, 1.5],
  [{ width: 9000, height: 1000 }, 5],
  [{ width: 1920, height: 1080, displayWidth: 1080, displayHeight: 1920 }, 0.5625],
  [{ width: 0, height: 10 }, 1.5],
])('Technical details %j give the shape %d', (technical, ratio) => {
  expect(assetDisplayRatio(assetNamed('a.jpg', { technical }))).toBe(ratio);
});
