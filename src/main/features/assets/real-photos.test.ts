import { readFileSync, renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, expect, test, vi } from 'vitest';
import { makePhotos } from '../../../../tools/sample-library.ts';
import type { AssetMetadata, AssetRecord } from '../../../shared/records/asset.ts';
import { exiftool } from '../../integrations/media-tools/exiftool.ts';
import { createEmbeddedMetadata } from '../metadata/embedded.ts';
import { readTechnicalMetadata } from '../metadata/technical.ts';
import { createAssetFixture } from './asset-service.fixture.ts';

const fixture = createAssetFixture({
  embedded: createEmbeddedMetadata({
    dialogs: { messageBox: vi.fn() },
    windows: { focused: () => null },
    translate: (text) => text,
    preserveMetadataPreviews: async () => {},
  }),
  readers: {
    readTechnicalMetadata,
    readVideoTechnicalMetadata: vi.fn(),
    reverseGeocode: async (coordinates) => `near ${coordinates}`,
  },
});
afterAll(async () => {
  await exiftool.close();
  fixture.remove();
});

test('photos tell what they hold, and take what the user writes', async () => {
  await makePhotos(fixture.folder, 8, [[720, 480]]);
  const [first, second, , fourth] = (await fixture.scan())?.assets ?? [];
  expect(first).toMatchObject({
    metadata: { title: 'Hills in the evening haze 1', location: 'Porto, Portugal', creator: 'Mara Lindqvist' },
    technical: { width: 720, height: 480, camera: 'Norden N6', captured: '2024-01-01 06:00:00 UTC+01:00' },
  });
  expect(second?.metadata).toMatchObject({ title: '', location: '' });
  expect(fourth?.metadata?.location).toMatch(/^near 35\.011/);

  const metadata = { ...second?.metadata, title: '夕暮れの丘', keywords: ['туман', 'a, b'] };
  const saved = await fixture.metadata.saveAssetMetadata(fixture.caller, { ...(second as AssetRecord), metadata });
  expect(saved).toMatchObject({ ok: true, embeddedMetadata: true });
  const tags = await exiftool.readTags(join(fixture.folder, 'photo_00002.jpg'), ['XMP-dc:Title', 'IPTC:Keywords']);
  expect(tags).toMatchObject({ Title: '夕暮れの丘', Keywords: ['туман', 'a, b'] });

  fixture.events();
  await fixture.scan();
  expect(fixture.events().filter((event) => event.startsWith('metadata'))).toEqual([]);
}, 60_000);

test('a photo with damaged camera data is not ready, keeps its words, and takes them once it is repaired', async () => {
  const path = join(fixture.folder, 'photo_00001.jpg');
  const photo = readFileSync(path);
  // The pointer to the camera's settings becomes a text.
  photo.writeUInt16BE(2, photo.indexOf(Buffer.from([0x87, 0x69, 0, 4])) + 2);
  writeFileSync(path, photo);
  const scanned = (await fixture.scan())?.assets.find((asset) => asset.path === path) as AssetRecord;
  expect(scanned.technical?.isDamaged).toBe(true);
  const ready = { title: 'Evening', description: 'Hills', keywords: ['hills'] };
  const metadata = { ...scanned.metadata, ...ready };
  const saved = await fixture.metadata.saveAssetMetadata(fixture.caller, { ...scanned, metadata });
  expect(saved).toMatchObject({
    ok: false,
    databaseSaved: true,
    error: expect.stringMatching(/^Its camera data is damaged/),
  });
  const issue = () => fixture.library.getUploadPreflightInfo(path, 'Adobe Stock')?.mediaEligibilityIssue;
  expect(issue()).toMatch('Its camera data is damaged.');

  expect(await fixture.assets.repairPhoto(fixture.caller, path)).toEqual({ ok: true });
  expect(issue()).toBe('');
  expect(fixture.library.isUnwritten(path)).toBe(false);
  expect(await exiftool.readTags(path, ['XMP-dc:Title', 'Model'])).toMatchObject({
    Title: 'Evening',
    Model: 'Norden N6',
  });
}, 60_000);

test('a photo whose end is missing goes to no agency until it is whole, also when it has been described meanwhile', async () => {
  const path = join(fixture.folder, 'photo_00003.jpg');
  const photo = readFileSync(path);
  const scanned = async () => (await fixture.scan())?.assets.find((asset) => asset.path === path) as AssetRecord;
  const issue = () => fixture.library.getUploadPreflightInfo(path, 'Adobe Stock')?.mediaEligibilityIssue;
  writeFileSync(path, photo.subarray(0, photo.length * 0.6));
  const cut = await scanned();
  expect(cut.technical).toMatchObject({ isCut: true, width: 720 });
  await fixture.metadata.saveAssetMetadata(fixture.caller, { ...cut, metadata: { ...cut.metadata, title: 'Evening' } });
  expect((await scanned()).technical?.isCut).toBe(true);
  expect(issue()).toMatch('A part of the picture is missing.');

  writeFileSync(path, photo);
  expect((await scanned()).technical).not.toHaveProperty('isCut');
  expect(issue()).toBe('');
}, 60_000);

test('a picture that comes to lie beside a known drawing keeps the words that only it has', async () => {
  const [drawing, picture] = ['logo.eps', 'logo.jpg'].map((name) => join(fixture.folder, name)) as [string, string];
  writeFileSync(drawing, '%!PS-Adobe-3.0 EPSF-3.0\n%%BoundingBox: 0 0 9 9\n%%Title: logo.ai\n%%EndComments\n%%EOF\n');
  const scanned = async () => (await fixture.scan())?.assets.find(({ path }) => path === drawing) as AssetRecord;
  const save = async (asset: AssetRecord, words: AssetMetadata) => {
    const before = Object.fromEntries(Object.keys(words).map((field) => [field, asset.metadata?.[field] ?? null]));
    const metadata = { ...asset.metadata, ...words };
    await fixture.metadata.saveAssetMetadata(fixture.caller, { ...asset, metadata }, { before });
  };
  await save(await scanned(), { title: 'Badge' });
  renameSync(await fixture.photo('new.jpg'), picture);
  await exiftool.writeTags(picture, { 'XMP-dc:Subject': ['club', 'badge'], 'XMP-dc:Title': 'A badge' });

  await save(await scanned(), { title: 'Badge of a club' });
  const words = { title: 'Badge of a club', keywords: ['club', 'badge'] };
  expect(fixture.library.readAsset(drawing)?.metadata).toMatchObject(words);
  const tags = await exiftool.readTags(picture, ['XMP-dc:Title', 'XMP-dc:Subject']);
  expect(tags).toMatchObject({ Title: words.title, Subject: words.keywords });
}, 60_000);
