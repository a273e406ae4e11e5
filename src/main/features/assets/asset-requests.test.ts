import { appendFileSync, mkdirSync, rmSync, symlinkSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import type { AssetRecord } from '../../../shared/records/asset.ts';
import { type AssetFixture, createAssetFixture } from './asset-service.fixture.ts';
import { findVectorPreviewCompanions } from './files/vector-companions.ts';

let fixture: AssetFixture;
let settings: Record<string, unknown>;
beforeEach(() => {
  settings = {};
  fixture = createAssetFixture({
    getSettings: () => settings,
    saveSetting: (key, value) => {
      settings = { ...settings, [key]: value };
    },
  });
});
afterEach(() => fixture.remove());

const write = (...names: string[]) => {
  for (const name of names) writeFileSync(join(fixture.folder, name), name);
};

test('a folder shows its media, but neither hidden files, links nor the companions of vectors', async () => {
  write('Logo.EPS', 'logo.jpg', 'logo.png', 'art.svg', 'art.png', 'art.jpeg', 'photo.jpg', '.hidden.jpg', 'notes.txt');
  symlinkSync(join(fixture.folder, 'photo.jpg'), join(fixture.folder, 'link.jpg'));
  mkdirSync(join(fixture.folder, 'folder.jpg'));
  const listed = await fixture.assets.getFolderMediaFiles(fixture.caller, fixture.folder);
  expect(listed.ok && listed.assets.map(({ name }) => name).toSorted()).toEqual(['Logo.EPS', 'art.svg', 'photo.jpg']);
  const counted = await fixture.folders.countFolderAssets(fixture.caller, [
    { name: 'photos', path: fixture.folder },
    { name: 'no path' } as never,
  ]);
  expect(counted).toEqual([{ path: fixture.folder, count: 3 }, null]);

  const jpeg = join(fixture.folder, 'logo.jpg');
  const companionsOf = (name: string) => findVectorPreviewCompanions(join(fixture.folder, name));
  expect(await companionsOf('Logo.EPS')).toEqual({ previewPath: jpeg, jpegPath: jpeg });
  expect(await companionsOf('art.svg')).toEqual({ previewPath: join(fixture.folder, 'art.jpeg') });
});

test('stored assets tell whether their files are there', async () => {
  for (const name of ['a.jpg', 'b.jpg']) await fixture.photo(name);
  await fixture.scan();
  rmSync(join(fixture.folder, 'b.jpg'));
  const assets = await fixture.assets.getCachedDirectoryAssets(fixture.caller, fixture.root);
  expect(assets.map(({ name, unavailable, url }) => [name, unavailable, url.slice(0, 5)])).toEqual([
    ['a.jpg', false, 'file:'],
    ['b.jpg', true, ''],
  ]);
});

test('an inspection reads a file once, and joins a scan that is reading it', async () => {
  const photo = await fixture.photo('a.jpg');
  fixture.tags.set(photo, { title: 'Sea' });
  const inspect = () => fixture.service.inspectAsset(photo);
  const results = await Promise.all([inspect(), inspect()]);
  expect(results[0]).toMatchObject({ detailsLoaded: true, metadata: { title: 'Sea' }, technical: { width: 64 } });
  expect(results[1]).toBe(results[0]);
  expect(fixture.embedded.readEmbeddedRecords).toHaveBeenCalledOnce();

  const other = await fixture.photo('b.jpg');
  let inspected: ReturnType<typeof inspect> | null = null;
  fixture.readers.readTechnicalMetadata.mockImplementationOnce(async () => {
    await vi.waitFor(() => expect(fixture.events()).toContain('b.jpg? a.jpg:Sea!'));
    inspected = fixture.service.inspectAsset(other);
    return { width: 64, height: 48 };
  });
  const scanned = await fixture.scan(fixture.folder, 24, 'name-desc');
  expect(await inspected).toEqual(scanned?.assets[0]);
  expect(await fixture.service.inspectAsset('')).toBeNull();
  await expect(fixture.service.inspectAsset('/gone.jpg')).rejects.toThrow('ENOENT');
});

test('an inspection waits for no scan that a damaged file holds up, which later takes over nothing older', async () => {
  fixture.writesTags();
  const photo = await fixture.photo('a.jpg');
  let giveUp = () => {};
  const damagedFile = new Promise<void>((resolve) => {
    giveUp = resolve;
  });
  fixture.embedded.readEmbeddedRecords.mockImplementationOnce(async () => {
    await damagedFile;
    return new Map([[photo, { title: 'Sea', description: '', keywords: ['sea'], location: '' }]]);
  });
  fixture.readers.readTechnicalMetadata.mockResolvedValueOnce({ width: 64, height: 48 });
  const scan = fixture.scan();
  await vi.waitFor(() => expect(fixture.readers.readTechnicalMetadata).toHaveBeenCalled());

  await fixture.photo('a.jpg', 'blue', 80);
  fixture.tags.set(photo, { title: 'Bay', keywords: ['bay'] });
  const asset = await fixture.service.inspectAsset(photo);
  expect(asset).toMatchObject({ metadata: { title: 'Bay' }, technical: { width: 80 } });
  const metadata = { ...asset?.metadata, title: '' };
  await fixture.metadata.saveAssetMetadata(fixture.caller, { ...asset, metadata } as AssetRecord);
  fixture.tags.set(photo, metadata);
  await fixture.service.inspectAsset(photo);
  giveUp();
  const kept = { metadata: { title: '', keywords: ['bay'] }, technical: { width: 80 } };
  expect(await scan).toMatchObject({ assets: [kept] });
  expect(fixture.library.readAsset(photo)).toMatchObject(kept);
});

test('an inspection that comes too late for a renamed file reads it at its new name', async () => {
  const photo = await fixture.photo('a.jpg');
  await fixture.scan();
  await fixture.assets.renameAsset(fixture.caller, photo, 'b');
  const renamed = { path: join(fixture.folder, 'b.jpg'), name: 'b.jpg', detailsLoaded: true };
  expect(await fixture.service.inspectAsset(photo)).toMatchObject(renamed);
});

test('an inspection shows the words of a file that has taken the place of another one, and no former words', async () => {
  const photo = await fixture.photo('a.jpg', 'red');
  fixture.tags.set(photo, { title: 'Red' });
  await fixture.scan();
  await fixture.photo('a.jpg', 'blue', 80);
  fixture.tags.set(photo, { title: 'Blue' });
  expect(await fixture.service.inspectAsset(photo)).toMatchObject({ metadata: { title: 'Blue' } });
  expect(await fixture.scan()).toMatchObject({ assets: [{ metadata: { title: 'Blue' } }] });
});

test('a file that another program is still writing is not shown as one without words', async () => {
  const photo = await fixture.photo('a.jpg');
  fixture.tags.set(photo, { title: 'Sea' });
  const writing = async () => {
    appendFileSync(photo, 'more');
    return new Map([[photo, { title: '', description: '', keywords: [], location: '' }]]);
  };
  for (let read = 0; read < 3; read++) fixture.embedded.readEmbeddedRecords.mockImplementationOnce(writing);
  await expect(fixture.service.inspectAsset(photo)).rejects.toThrow('could not be read');
  const scan = fixture.scan();
  await vi.waitFor(() => expect(fixture.embedded.readEmbeddedRecords).toHaveBeenCalledTimes(3));
  expect(await fixture.service.inspectAsset(photo)).toMatchObject({ metadata: { title: 'Sea' } });
  await scan;

  const empty = join(fixture.folder, 'empty.jpg');
  writeFileSync(empty, '');
  await expect(fixture.service.inspectAsset(empty)).rejects.toThrow('could not be read');
  utimesSync(empty, 1_700_000_000, 1_700_000_000);
  expect(await fixture.service.inspectAsset(empty)).toMatchObject({ size: 0, detailsLoaded: true });
});

test('technical details are only read again for files that the library knows', async () => {
  const photo = await fixture.photo('a.jpg');
  const refresh = () => fixture.assets.refreshTechnicalMetadata(fixture.caller, photo);
  expect(await refresh()).toBeNull();
  await fixture.scan();
  await fixture.photo('a.jpg', 'red', 100);
  expect(await refresh()).toMatchObject({ path: photo, technical: { width: 100, height: 48 } });
});

describe('folder lists', () => {
  test('are kept in the settings and in the library', async () => {
    const folders = [{ name: 'photos', path: fixture.folder, children: [] }];
    const given = [...folders, { name: 'no path' }] as never;
    expect(await fixture.folders.setFavorites(fixture.caller, given)).toEqual(folders);
    expect(await fixture.folders.getFavorites(fixture.caller)).toEqual(folders);
    expect(fixture.library.getFolderCollection('favorite')).toMatchObject([{ path: fixture.folder }]);

    await fixture.folders.setLastOpenedFolder(fixture.caller, fixture.folder);
    expect(await fixture.folders.getLastOpenedFolder(fixture.caller)).toBe(fixture.folder);
    expect(await fixture.folders.setLastOpenedFolder(fixture.caller, '')).toBe('');
    expect(await fixture.folders.getLastOpenedFolder(fixture.caller)).toBeNull();
  });

  test('are checked folder by folder, each once', async () => {
    const gone = join(fixture.root, 'gone');
    const tree = { name: 'photos', path: fixture.folder, children: [{ name: 'gone', path: gone }] };
    const results = await fixture.folders.checkAvailability(fixture.caller, [tree, tree, { name: 'x' } as never]);
    expect(results).toEqual([
      { path: fixture.folder, available: true },
      { path: gone, available: false },
    ]);
  });
});
