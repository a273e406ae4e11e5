import { describe, expect, it } from 'vitest';
import type { AssetRecord } from '../../../../shared/records/asset.ts';
import { editorialPrefixForTitle, editorialTitle, withEditorialTitle } from './editorial-prefix.ts';

const takenOn = (captured: string, metadata = {}) => ({ technical: { captured }, metadata }) as AssetRecord;

describe('the caption in front of an editorial title', () => {
  it.each([
    ['2023:07:14 10:22:01', 'Lyon, France', 'Old town at dusk', '14-07-2023 - Lyon, France: '],
    ['2023:07:14', 'Lyon, France', '14-07-2023 – Lyon:  Old town', '14-07-2023 – Lyon:  '],
    ['2021-12-03', 'Paris; Île-de-France', '03-12-2021 — ile de france: Fair', '03-12-2021 — ile de france: '],
    ['2021-12-03', 'Paris', '03-12-2021 - Rome: Fair', '03-12-2021 - Paris: '],
    ['2021-12-03', ' ', 'Fair', ''],
    ['', 'Paris', 'Fair', ''],
  ])('captured %s in "%s", titled "%s"', (captured, location, title, prefix) => {
    expect(editorialPrefixForTitle(title, takenOn(captured), location)).toBe(prefix);
  });

  it('names no day for a file that only has a date of modification', () => {
    const technical = { captured: '2027-01-01T09:00:00Z', captureDateSource: 'modified_fallback' };
    expect(editorialPrefixForTitle('Fair', { technical } as AssetRecord, 'Paris')).toBe('');
  });

  it('goes when editorial use is switched off, also from a title that holds nothing else', () => {
    const recorded = '14-07-2023 - Lyon: ';
    const off = { recorded, editorial: false, location: 'Lyon' };
    const asset = takenOn('2023:07:14');
    expect(editorialTitle(asset, { ...off, title: `${recorded}Old town` }).title).toBe('Old town');
    expect(editorialTitle(asset, { ...off, title: '14-07-2023 - Lyon:' }).title).toBe('');
  });

  it('follows a new location, and leaves other titles alone', () => {
    const asset = takenOn('2023:07:14', {
      editorial: true,
      title: '14-07-2023 - Lyon: Fair',
      editorialPrefix: '14-07-2023 - Lyon: ',
    });
    expect(withEditorialTitle(asset, { location: 'Paris' }).title).toBe('14-07-2023 - Paris: Fair');
    expect(withEditorialTitle(takenOn('2023:07:14', { title: 'Fair' }), { location: 'Paris' })).toEqual({
      location: 'Paris',
    });
  });
});
