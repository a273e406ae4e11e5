import { afterEach, beforeEach, expect, test } from 'vitest';
import type { DeliveryStatus } from '../../../../shared/records/asset.ts';
import { type AssetFixture, createAssetFixture } from '../asset-service.fixture.ts';

let fixture: AssetFixture;
beforeEach(() => {
  fixture = createAssetFixture();
});
afterEach(() => fixture.remove());

test('every window hears what an asset’s statuses are, also after a refusal, and nothing about its words', async () => {
  const photo = await fixture.photo('a.jpg');
  await fixture.scan();
  fixture.told.splice(0);
  const change = (status: DeliveryStatus, before: DeliveryStatus | null = null) =>
    fixture.metadata.changeAssetStatuses(fixture.caller, photo, { Pond5: { status, before } });
  expect(await change('Uploaded')).toBe(true);
  // A window that has not heard of it yet.
  expect(await change('In queue')).toBe(false);
  const delivery = { agencies: { Pond5: 'Uploaded' } };
  expect(fixture.told).toMatchObject([
    ['onMetadataUpdated', { path: photo, delivery }],
    ['onMetadataUpdated', { path: photo, delivery }],
  ]);
  expect(fixture.told.flatMap(([, payload]) => Object.keys(payload))).not.toContain('metadata');
});
