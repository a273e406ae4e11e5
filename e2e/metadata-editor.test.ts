import { afterEach, expect, test } from 'vitest';
import type { AssetMetadata, AssetRecord } from '../src/shared/records/asset.ts';
import { openStage, type Stage } from './support/stage.ts';

const PHOTOS = 30;

let stage: Stage | undefined;
afterEach(() => stage?.close());

const pause = (milliseconds: number) => new Promise((resolve) => setTimeout(resolve, milliseconds));

/** A slow library: the page knows nothing of a photo but its name until its details are asked for. */
function slowLibrary(random: () => number) {
  const stored = new Map<string, AssetMetadata>();
  const bare = Array.from({ length: PHOTOS }, (_, place): AssetRecord => {
    const name = `photo_${String(place).padStart(2, '0')}.jpg`;
    const path = `/Photos/2024/Typing/${name}`;
    const dates = { modified: '2024-09-01T10:00:00Z', created: '2024-09-01T10:00:00Z' };
    stored.set(path, { title: `Old ${place}`, location: `Place ${place}`, keywords: [`old ${place}`] });
    return { id: path, path, name, url: '', type: 'JPG', size: 1, ...dates, isVideo: false, detailsLoaded: false };
  });
  const record = (path: string) => bare.find((asset) => asset.path === path) as AssetRecord;
  return {
    stored,
    answers: {
      loadDirectory: (directory: string) => ({ directory, folders: [], assets: bare }),
      async inspectAsset(path: string) {
        await pause(random() * 250);
        return { ...record(path), metadata: { ...stored.get(path) }, technical: {}, detailsLoaded: true };
      },
      async saveAssetMetadata(asset: AssetRecord) {
        const metadata = structuredClone(asset.metadata ?? {});
        stored.set(asset.path, metadata);
        await pause(random() * 300);
        return { ok: true, size: 2, modified: '2024-09-02T10:00:00Z' };
      },
    },
  };
}

test('every word is in the photo it was typed for, and nothing else changes', async () => {
  const library = slowLibrary(Math.random);
  stage = await openStage({ answers: library.answers });
  const { page } = stage;
  await page.locator('.asset-card').first().waitFor();
  const names = await page
    .locator('.asset-card')
    .evaluateAll((cards) => cards.map((card) => (card as HTMLElement).dataset.assetName ?? ''));

  await page.locator('#title-input').focus();
  for (const [place] of names.entries()) {
    await page.locator('#title-input').press('Control+a');
    await page.keyboard.type(`Title ${place}`);
    await page.keyboard.press('Tab');
    await page.keyboard.press('Control+a');
    await page.keyboard.type(`Text ${place}`);
    await page.locator('#keyword-entry-input').focus();
    await page.keyboard.type(`word ${place}, typed ${place}`);
    await page.keyboard.press('Control+ArrowRight');
    if (place < names.length - 1) await page.locator('#asset-name', { hasText: names[place + 1] ?? '' }).waitFor();
  }
  const expected = names.map((name, place) => {
    const old = Number(name.slice(6, 8));
    const keywords = [`old ${old}`, `word ${place}`, `typed ${place}`];
    return { title: `Title ${place}`, description: `Text ${place}`, location: `Place ${old}`, keywords };
  });
  const found = () => names.map((name) => library.stored.get(`/Photos/2024/Typing/${name}`));
  await expect.poll(found, { timeout: 10_000 }).toEqual(expected);
  expect(stage.complaints).toEqual([]);
});
