import { join } from 'node:path';
import { afterAll, expect, test, vi } from 'vitest';
import { makePhotos } from '../../../../tools/sample-library.ts';
import type { AssetRecord } from '../../../shared/records/asset.ts';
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
