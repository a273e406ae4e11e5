/*
 * Checks that edits survive a newer copy of the record and can be taken back without harm to what
 * came later. Changes are built from two states or from a patch, run through applyChange, and
 * compared with the metadata that results. Lists are merged item by item, other fields as a whole.
 */
import { describe, expect, it } from 'vitest';
import type { AssetMetadata, AssetRecord } from '../../../shared/records/asset.ts';
import { sameValue } from '../../../shared/rules/field-values.ts';
import { applyChange, changeBetween, reverted, valuesBefore } from './metadata-changes.ts';

const withMetadata = (metadata?: AssetMetadata) => ({ metadata }) as AssetRecord;

describe('a change laid over a newer copy of the record', () => {
  const cases: [string, AssetMetadata, AssetMetadata, AssetMetadata, AssetMetadata][] = [
    [
      'an added keyword joins those that arrived',
      {},
      { keywords: ['fog'] },
      { keywords: ['sea', 'sky'] },
      { keywords: ['sea', 'sky', 'fog'] },
    ],
    [
      'a removed keyword stays removed',
      { keywords: ['a', 'b'] },
      { keywords: ['b'] },
      { keywords: ['a', 'b', 'c'] },
      { keywords: ['b', 'c'] },
    ],
    [
      'an emptied text stays empty',
      { title: 'Old' },
      { title: '' },
      { title: 'Old', location: 'Rome' },
      { title: '', location: 'Rome' },
    ],
    [
      'untouched fields take what arrived',
      { title: '' },
      { title: '', price: 0 },
      { title: 'Stored' },
      { title: 'Stored', price: 0 },
    ],
  ];
  it.each(cases)('%s', (_, before, after, arrived, expected) => {
    const asset = withMetadata(arrived);
    // The change is worked out without the arrived copy: from a, b to b it only knows that a went,
    // so a, b, c becomes b, c.
    const change = changeBetween(before, after);
    if (change) applyChange(asset, change);
    expect(asset.metadata).toEqual(expected);
  });
});

it('counts absent and empty as one, false and 0 as values', () => {
  expect(sameValue(undefined, '')).toBe(true);
  expect(sameValue(0, '')).toBe(false);
  expect(sameValue(false, undefined)).toBe(false);
  expect(sameValue(['a'], ['a'])).toBe(true);
});

it('takes a change back only where its own value still stands, and removes what had not existed', () => {
  const asset = withMetadata({ title: 'Old' });
  // Must be read before the change is applied; location is noted as undefined here.
  const before = valuesBefore(asset.metadata, { title: 'New', location: 'Rome' });
  const after = applyChange(asset, () => ({ title: 'New', location: 'Rome' })) ?? {};
  asset.metadata = { ...asset.metadata, title: 'Typed since' };
  // The title no longer equals 'New', so it stays as typed. Location still equals 'Rome', gets its
  // old undefined back and is thereby deleted.
  applyChange(asset, () => reverted(asset, { before, after }));
  expect(asset.metadata).toEqual({ title: 'Typed since' });
});

it.each([
  ['what was typed since stays', ['sea'], ['sea', 'sky'], ['sea', 'sky', 'fog'], ['sea', 'fog']],
  ['what was removed comes back', ['sea', 'sky'], ['sea'], ['sea', 'fog'], ['sea', 'fog', 'sky']],
  ['the first keywords go again', undefined, ['sky'], ['sky', 'fog'], ['fog']],
  ['the old order comes back', ['a', 'b'], ['b', 'a'], ['b', 'a'], ['a', 'b']],
])('takes back just its own keywords: %s', (_, before, after, current, expected) => {
  const asset = withMetadata({ keywords: current });
  applyChange(asset, () => reverted(asset, { before: { keywords: before }, after: { keywords: after } }));
  expect(asset.metadata?.keywords).toEqual(expected);
});
