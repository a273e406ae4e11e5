import { join } from 'node:path';
import sharp, { type Sharp } from 'sharp';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { AssetRecord } from '../../../../shared/records/asset.ts';
import { type AssetFixture, createAssetFixture } from '../asset-service.fixture.ts';

let fixture: AssetFixture;
beforeEach(() => {
  fixture = createAssetFixture();
});
afterEach(() => fixture.remove());

const scene = (name: string) => sharp(join('e2e/support/photos', `${name}.jpg`));
const crop = (picture: Sharp, left: number, top: number, width: number, height: number) =>
  picture.extract({ left, top, width, height });

test.each<[string, Sharp, boolean]>([
  ['brighter', scene('lake_mirror_0735').modulate({ brightness: 1.25 }), true],
  ['black and white', scene('lake_mirror_0735').greyscale().linear(1.2, -10), true],
  ['smaller', scene('lake_mirror_0735').resize(400), true],
  ['cropped and darker', crop(scene('lake_mirror_0735'), 120, 90, 760, 500).modulate({ brightness: 0.7 }), true],
  ['of another lake', scene('open_sea_noon'), false],
  ['of a forest', scene('fir_forest_fog_0291'), false],
])(
  'a photo exported again without its words, %s, keeps its record if it shows the same scene',
  async (_, next, isSame) => {
    const path = join(fixture.folder, 'a.jpg');
    await scene('lake_mirror_0735').toFile(path);
    vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 60_000);
    await fixture.scan();
    const [record] = fixture.shown() as [AssetRecord];
    await fixture.metadata.saveAssetState(fixture.caller, { ...record, metadata: { title: 'Still lake' } });
    fixture.library.changeStatuses(path, { Shutterstock: { status: 'Online', before: null } });

    await next.toFile(path);
    const [scanned] = (await fixture.scan())?.assets ?? [];
    expect(scanned?.replaced ?? false).toBe(!isSame);
    const { metadata, delivery } = fixture.library.readAsset(path) ?? {};
    expect([metadata?.title, delivery?.agencies?.Shutterstock]).toEqual(
      isSame ? ['Still lake', 'Online'] : ['', undefined],
    );
    // It can be sent again on purpose.
    const again = { Shutterstock: { status: 'To upload', before: 'Online' } } as const;
    if (isSame) expect(fixture.library.changeStatuses(path, again)).toBe(true);
  },
);

test('the words of a photo whose name another one has taken are offered to that one, and wait for their own', async () => {
  const path = await fixture.photo('a.jpg', 'red');
  fixture.tags.set(path, { title: 'Beach' });
  await fixture.scan();
  const [record] = fixture.shown() as [AssetRecord];
  await fixture.metadata.saveAssetState(fixture.caller, { ...record, metadata: { title: 'Beach at dusk' } });

  await fixture.photo('a.jpg', 'blue', 80);
  fixture.tags.set(path, { title: 'Wedding' });
  await fixture.scan();
  const told = fixture.told.flatMap(([name, payload]) => (name === 'onScanAssets' ? payload.assets : []));
  const former = { title: 'Beach at dusk' };
  expect(told.find(({ replaced }) => replaced)).toMatchObject({ metadata: { title: 'Wedding' }, former });

  await fixture.photo('a.jpg', 'red');
  fixture.tags.set(path, { title: 'Beach' });
  await fixture.scan();
  expect(fixture.library.readAsset(path)?.metadata).toMatchObject(former);
  expect(fixture.library.getWordsInside(path)).toMatchObject({ title: 'Beach' });
});
