import { link, mkdir, readdir, stat } from 'node:fs/promises';
import { basename, join, resolve } from 'node:path';
import type { Page } from 'playwright-core';
import sharp from 'sharp';
import { FINGERPRINT_VERSION } from '../src/main/features/assets/duplicates/picture-fingerprint.ts';
import { groupsOf } from '../src/main/features/assets/scan/groups.ts';
import { AssetDatabase } from '../src/main/persistence/asset-database.ts';
import type { AssetRecord, DeliveryStatus } from '../src/shared/records/asset.ts';
import type { Size } from '../tools/drawn-photo.ts';
import { makePhotos } from '../tools/sample-library.ts';

const SHAPES: readonly Size[] = [
  [900, 600],
  [600, 900],
  [960, 540],
  [800, 800],
  [900, 600],
];
const PICTURES = 60;
const AGENCIES = ['Shutterstock', 'Adobe Stock', 'Getty Images / iStock', 'Dreamstime'];
const MORE_AGENCIES = ['Pond5', 'Depositphotos', 'VideoHive', 'AmazingAerials', '123RF', 'Storyblocks'];
const STATUSES: readonly DeliveryStatus[] = ['Online', 'Uploaded', 'In review', 'Online', 'Rejected', 'To upload'];
const COMMIT = 1000;

const inclusion = { enabled: true, photos: true, videos: true, exclusive: false };
const tenAgencies = Object.fromEntries([...AGENCIES, ...MORE_AGENCIES].map((name) => [name, inclusion]));

/** A user who sells at ten agencies adds folders. */
export async function prepareUser(page: Page, folders: readonly string[]): Promise<void> {
  await page.evaluate(
    async ([added, agencies]) => {
      await window.ferlane.setAddedFolders(added);
      await window.ferlane.saveAgencyInclusion(agencies);
      localStorage.setItem('ferlane.agencyInclusion', JSON.stringify(agencies));
    },
    [folders.map((path) => ({ path, name: basename(path) })), tenAgencies] as const,
  );
}

/** Photographs drawn once for all runs. */
export async function cachedPhotos(name: string, count: number, sizes: readonly Size[]): Promise<string[]> {
  const folder = resolve('.cache', 'bench', name);
  const present = await readdir(folder).catch(() => []);
  if (present.length !== count) return makePhotos(folder, count, sizes);
  return present.map((file) => join(folder, file));
}

export const smallPhotos = (): Promise<string[]> => cachedPhotos('small', PICTURES, SHAPES);

/** Fills a folder with many real files that the library knows, as after years of work. */
export async function growLibrary(databasePath: string, folder: string, count: number): Promise<void> {
  const photos = await smallPhotos();
  await mkdir(folder, { recursive: true });
  const records = await Promise.all(photos.map(recordOf));
  const assets: AssetRecord[] = [];
  for (let n = 0; n < count; n++) {
    const record = records[n % records.length] as AssetRecord;
    const path = join(folder, `street_${n}.jpg`);
    await link(photos[n % photos.length] ?? '', path);
    assets.push({ ...record, id: path, path, name: basename(path), metadata: metadataOf(n) });
  }
  const library = new AssetDatabase(databasePath);
  for (const batch of groupsOf(COMMIT, assets)) {
    library.inOneCommit(() => {
      library.registerAssets(batch);
      for (const asset of batch) {
        library.saveAssetState(asset);
        for (const [agency, status] of statusesOf(asset))
          library.changeStatuses(asset.path, { [agency]: { status, before: null } });
        library.saveFingerprint(asset.path, '0'.repeat(64), FINGERPRINT_VERSION);
      }
    });
  }
  library.close();
}

async function recordOf(path: string): Promise<AssetRecord> {
  const { size, mtime, birthtime } = await stat(path);
  const { width, height } = await sharp(path).metadata();
  return {
    id: path,
    path,
    name: basename(path),
    url: '',
    type: 'JPG',
    isVideo: false,
    size,
    modified: mtime.toISOString(),
    created: birthtime.toISOString(),
    technical: { width, height, camera: 'Norden N6', colorSpace: 'sRGB' },
  };
}

function metadataOf(n: number) {
  return {
    title: `A quiet street with trees in the morning light, number ${n}`,
    description: `Quiet street in the morning ${n}`,
    location: 'Amsterdam, Netherlands',
    category: 'Buildings/Landmarks',
    keywords: Array.from({ length: 25 }, (_, keyword) => `keyword ${(n + keyword) % 500}`),
  };
}

function statusesOf({ size }: AssetRecord): [agency: string, status: DeliveryStatus][] {
  return AGENCIES.map((name, place) => [name, STATUSES[(size + place) % STATUSES.length] ?? 'Online']);
}
