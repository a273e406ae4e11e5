// @vitest-environment happy-dom
import { beforeEach, expect, test } from 'vitest';
import type { WorkspaceApi } from '../../../shared/bridge/workspace.ts';
import { assetAt } from '../../../shared/records/asset.fixture.ts';
import type { AssetRecord, DeliveryStatus } from '../../../shared/records/asset.ts';
import { createRendererContext } from '../../runtime/create-context.ts';
import { restoreAgencyInclusion, restoreAgencyNames } from './agency-list.ts';
import { createDeliveryRules } from './delivery-rules.ts';

beforeEach(() => localStorage.clear());

function setUp(choices: Record<string, object> = {}) {
  const context = createRendererContext({} as WorkspaceApi);
  const agencyNames = [...restoreAgencyNames(), '123RF', 'Storyblocks', 'My server'];
  const enabled = Object.fromEntries(agencyNames.map((agency) => [agency, { enabled: true, ...choices[agency] }]));
  localStorage.setItem('ferlane.agencyInclusion', JSON.stringify(enabled));
  context.state.delivery.agencyInclusion = restoreAgencyInclusion(agencyNames);
  const rules = createDeliveryRules(context, agencyNames);
  return { rules, context };
}

function photo(changes: Partial<AssetRecord> = {}, statuses: Record<string, DeliveryStatus> = {}): AssetRecord {
  const metadata = { title: 'Sea', description: 'Calm sea', keywords: ['sea'], ...changes.metadata };
  const delivery = { agencies: statuses };
  return assetAt(`/${changes.name ?? 'sea.jpg'}`, { size: 9_000_000, ...changes, metadata, technical: {}, delivery });
}

test.each<[string, string, AssetRecord, DeliveryStatus]>([
  ['a complete photo', 'Shutterstock', photo(), 'To upload'],
  ['a stored transfer', 'Shutterstock', photo({}, { Shutterstock: 'Uploading' }), 'In queue'],
  ['a refusal', 'Shutterstock', photo({}, { Shutterstock: 'Rejected' }), 'Rejected'],
  ['a photo at a video agency', 'VideoHive', photo(), 'Not eligible'],
  ['a dash in the name', 'Shutterstock', photo({ name: 'DSC-0001.jpg' }), 'Metadata'],
  ['a dash in the name at a custom agency', 'My server', photo({ name: 'DSC-0001.jpg' }), 'To upload'],
  ['no metadata at a custom agency', 'My server', photo({ metadata: { title: '', keywords: [] } }), 'To upload'],
  ['no Getty keywords', 'Getty Images / iStock', photo({ metadata: { location: 'Lisbon, Portugal' } }), 'Metadata'],
  ['an AI image', 'Shutterstock', photo({ metadata: { aiGenerated: true } }), 'Not eligible'],
  ['an AI image where it is taken', 'Adobe Stock', photo({ metadata: { aiGenerated: true } }), 'To upload'],
  [
    'an editorial video',
    'Getty Images / iStock',
    photo({ name: 'a.mov', metadata: { editorial: true, gettyKeywords: ['sea'], location: 'Portugal' } }),
    'Not eligible',
  ],
  ['a vector without its picture', 'Dreamstime', photo({ name: 'art.eps', type: 'EPS' }), 'Not eligible'],
])('%s at %s', (_, agency, asset, status) => {
  expect(setUp().rules.agencyDeliveryStatus(asset, agency)).toBe(status);
});

test.each(['toString', '__proto__'])('an agency named %s takes photos like any other', (agency) => {
  localStorage.setItem('ferlane.customAgencies', JSON.stringify([{ name: agency }]));
  expect(setUp().rules.agencyDeliveryStatus(photo(), agency)).toBe('To upload');
});

test('an agency that is switched off keeps what it holds, and nothing else', () => {
  const { rules } = setUp({ 'Adobe Stock': { enabled: false }, Pond5: { enabled: false } });
  const asset = photo({}, { 'Adobe Stock': 'Uploaded', Pond5: 'To upload' });
  expect(rules.agencyDeliveryStatus(asset, 'Adobe Stock')).toBe('Uploaded');
  expect(rules.agencyDeliveryStatus(asset, 'Pond5')).toBe('Not eligible');
});

test('an exclusive agency and the others bar each other, whoever holds the asset', () => {
  const { rules } = setUp({ 'Getty Images / iStock': { exclusive: true } });
  const elsewhere = photo({}, { Shutterstock: 'Uploaded' });
  expect(rules.agencyDeliveryStatus(elsewhere, 'Getty Images / iStock')).toBe('Exclusive lock');
  expect(rules.agencyDeliveryStatus(elsewhere, 'Shutterstock')).toBe('Uploaded');

  const exclusive = photo({}, { 'Getty Images / iStock': 'In queue' });
  expect(rules.agencyDeliveryStatus(exclusive, 'Shutterstock')).toBe('Exclusive lock');
  expect(rules.agencyDeliveryStatus(exclusive, 'Getty Images / iStock')).toBe('In queue');
});

test('what is derived follows the words, and leaves the record alone', () => {
  const { rules } = setUp();
  const asset = photo({}, { Shutterstock: 'Not eligible' });
  expect(rules.agencyDeliveryStatus(asset, 'Shutterstock')).toBe('To upload');
  asset.metadata = { ...asset.metadata, title: '' };
  expect(rules.agencyDeliveryStatus(asset, 'Shutterstock')).toBe('Metadata');
  expect(rules.getDeliveryState(asset)).toEqual({ metadataReady: false, agencies: { Shutterstock: 'Not eligible' } });
  expect(asset.delivery).toEqual({ agencies: { Shutterstock: 'Not eligible' } });
});

test('a state kept by an earlier version counts until the library has it', () => {
  localStorage.setItem('ferlane.deliveryStates', '{"/sea.jpg":{"agencies":{"Pond5":"Online"}},"/bad.jpg":"?"}');
  const { rules, context } = setUp();
  const asset = photo();
  delete asset.delivery;
  expect(rules.agencyDeliveryStatus(asset, 'Pond5')).toBe('Online');
  expect(Object.keys(context.state.delivery.deliveryStates)).toEqual(['/sea.jpg']);
});
