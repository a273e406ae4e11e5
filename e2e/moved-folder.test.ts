import { mkdirSync, renameSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import sharp from 'sharp';
import { afterEach, expect, test } from 'vitest';
import { type Computer, openComputer } from './support/signed-in.ts';

const PHOTOS = 12;
let computer: Computer | undefined;
afterEach(() => computer?.close());

/** Photos that no comparison takes for each other. */
async function takePhotos(folder: string): Promise<string[]> {
  mkdirSync(folder);
  const size = { width: 48, height: 32, channels: 3 as const };
  return Promise.all(
    Array.from({ length: PHOTOS }, async (_, index) => {
      const file = join(folder, `photo_${index}.jpg`);
      const picture = sharp({
        create: { ...size, background: '#888', noise: { type: 'gaussian', mean: 128, sigma: 60 } },
      });
      await picture.resize(1800, 1200).toFile(file);
      return file;
    }),
  );
}

async function openFolder(page: Page, name: string): Promise<void> {
  await page.locator('.folder-button', { hasText: name }).click();
  await page.getByText(`${PHOTOS} assets · ${PHOTOS} images`).waitFor();
}

test('a folder that was renamed outside the program keeps its photos’ uploads and words, whatever the page fills in', async () => {
  computer = await openComputer();
  const [before, after] = ['Before', 'After'].map((name) => join(computer?.home ?? '', name)) as [string, string];
  const photos = await takePhotos(before);
  const { page } = await computer.openWorkspace();
  await page.evaluate(
    async (folders) => {
      const choice = { enabled: true, photos: true, videos: true, exclusive: false };
      await window.ferlane.saveAgencyInclusion({ Shutterstock: choice });
      await window.ferlane.saveAppPreference('standardPrices', { image: 5, video: '', videoMultiUse: '' });
      await window.ferlane.setAddedFolders(folders);
    },
    [before, after].map((path) => ({ name: path.split('/').at(-1) ?? '', path })),
  );
  await page.reload();
  await openFolder(page, 'Before');
  await page.evaluate(async (paths) => {
    for (const path of paths) {
      const asset = await window.ferlane.inspectAsset(path);
      const metadata = { ...asset?.metadata, category: 'Nature' };
      if (asset) await window.ferlane.saveAssetState({ ...asset, metadata });
      await window.ferlane.changeAssetStatuses(path, { Shutterstock: { status: 'Online', before: null } });
    }
  }, photos);

  renameSync(before, after);
  await openFolder(page, 'After');
  await expect.poll(() => page.locator('.asset-card [title="Shutterstock: Online"]').count()).toBe(PHOTOS);
  const stored = await page.evaluate(
    (paths) => Promise.all(paths.map((path) => window.ferlane.getAssetState(path))),
    photos.map((path) => path.replace(before, after)),
  );
  const kept = { metadata: { category: 'Nature', price: 5 }, delivery: { agencies: { Shutterstock: 'Online' } } };
  expect(stored).toMatchObject(photos.map(() => kept));
});
