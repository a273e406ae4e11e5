/*
 * Checks how the library recognises files by size, name, dimensions, length and fingerprint. Each
 * test works on a test library of its own, opened before it and closed after it. The cases cover
 * the search for a second record, pairs marked as distinct, and replaced files.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import type { AssetRecord } from '../../../shared/records/asset.ts';
import { openTestLibrary, sampleAsset, type TestLibrary } from '../library.fixture.ts';

let test: TestLibrary;

beforeEach(() => {
  test = openTestLibrary();
});

afterEach(() => test.close());

const film = (duration: number) => ({ isVideo: true, technical: { width: 1920, height: 1080, duration } });

it.each<[string, Partial<AssetRecord>, Partial<AssetRecord>, boolean]>([
  ['the same name in other letters', {}, { path: '/new/HARBOUR.jpg' }, true],
  ['another name', {}, { path: '/new/sea.jpg' }, false],
  ['another size', {}, { size: 1 }, false],
  ['another width', {}, { technical: { width: 1, height: 4000 } }, false],
  ['unknown dimensions', {}, { technical: { width: 0, height: 4000 } }, false],
  ['the same folder', {}, { path: '/photos/Harbour.jpg' }, false],
  ['a film of the same length', film(10), film(10.04), true],
  ['a film of another length', film(10), film(10.06), false],
  ['a film whose stored length is unknown', film(0), film(10), true],
  ['a film of unknown length', film(10), film(0), false],
])('looks for a second record of a file: %s', (_, stored, scanned, isFound) => {
  test.library.registerAssets([sampleAsset(stored)]);
  const candidates = test.library.findFingerprintCandidates(sampleAsset({ path: '/new/harbour.jpg', ...scanned }));
  expect(candidates.map(({ path }) => path)).toEqual(isFound ? ['/photos/harbour.jpg'] : []);
});

it('remembers two files as different for one fingerprint, in either order', () => {
  // Code units put the second path first, code points the first.
  const [a, b] = ['/\uff21.jpg', '/\u{1f600}.jpg'];
  // The second path begins with the surrogate 0xD83D, which is below 0xFF21, so b is stored as
  // path_a.
  test.library.markFingerprintPairDistinct(a, b, 'f');
  expect(test.library.isFingerprintPairDistinct(b, a, 'f')).toBe(true);
  expect(test.library.isFingerprintPairDistinct(a, b, 'g')).toBe(false);
  expect(test.db.prepare('SELECT path_a FROM asset_fingerprint_exclusions').pluck().get()).toBe(b);
});

it('takes no unchanged film for another one, though a new decoder draws it differently', () => {
  const asset = sampleAsset(film(10));
  test.library.registerAssets([asset]);
  test.library.saveFingerprint(asset.path, 'drawn by the old one');
  // The asset still equals its record, so the differing fingerprint is not even compared. With
  // size 1 it is.
  expect(test.library.isAssetReplacement(asset, 'drawn by the new one')).toBe(false);
  expect(test.library.isAssetReplacement({ ...asset, size: 1 }, 'another film')).toBe(true);
});
