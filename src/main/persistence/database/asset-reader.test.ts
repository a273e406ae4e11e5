import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import type { AssetMetadata, AssetRecord } from '../../../shared/records/asset.ts';
import { completeMetadata, openTestLibrary, sampleAsset, type TestLibrary } from '../library.fixture.ts';

const film: Partial<AssetRecord> = {
  path: '/photos/harbour.mov',
  isVideo: true,
  technical: { width: 1920, height: 1080, duration: 20, frameRate: 25, codec: 'H.264/AVC' },
};

let test: TestLibrary;

beforeEach(() => {
  test = openTestLibrary();
});

afterEach(() => test.close());

interface Case {
  agency: string;
  stored: string;
  shown: string;
  when?: string;
  asset?: Partial<AssetRecord>;
  metadata?: AssetMetadata;
}

const GETTY = 'Getty Images / iStock';

describe('the shown status', () => {
  it.each<Case>([
    { agency: 'Shutterstock', stored: 'Queued', shown: 'Queued' },
    {
      agency: 'Shutterstock',
      stored: 'Uploading',
      shown: 'Uploading',
      when: 'the title is gone',
      metadata: { title: '' },
    },
    {
      agency: 'Shutterstock',
      stored: 'Rejected',
      shown: 'Rejected',
      when: 'AI made it',
      metadata: { aiGenerated: true },
    },
    { agency: 'Shutterstock', stored: 'Not submitted', shown: 'Not submitted' },
    { agency: 'Shutterstock', stored: 'Metadata', shown: 'Metadata' },
    { agency: 'Shutterstock', stored: 'To upload', shown: 'To upload' },
    {
      agency: 'Shutterstock',
      stored: 'To upload',
      shown: 'Metadata',
      when: 'the title is blank',
      metadata: { title: ' ' },
    },
    { agency: 'Shutterstock', stored: 'Ready to upload', shown: 'Ready to upload' },
    {
      agency: 'Shutterstock',
      stored: 'Ready to upload',
      shown: 'Metadata',
      when: 'no keywords',
      metadata: { keywords: [] },
    },
    {
      agency: 'Shutterstock',
      stored: 'To upload',
      shown: 'Not eligible',
      when: 'a PNG',
      asset: { path: '/photos/a.png' },
    },
    {
      agency: 'Shutterstock',
      stored: 'To upload',
      shown: 'Not eligible',
      when: 'AI made it',
      metadata: { aiGenerated: true },
    },
    {
      agency: 'Adobe Stock',
      stored: 'To upload',
      shown: 'To upload',
      when: 'AI made it',
      metadata: { aiGenerated: true },
    },
    { agency: 'Shutterstock', stored: 'Not eligible', shown: 'To upload' },
    {
      agency: 'Shutterstock',
      stored: 'Not eligible',
      shown: 'Metadata',
      when: 'the title went',
      metadata: { title: '' },
    },
    {
      agency: 'Shutterstock',
      stored: 'To upload',
      shown: 'Metadata',
      when: 'a dash',
      asset: { path: '/photos/a-b.jpg' },
    },
    { agency: GETTY, stored: 'To upload', shown: 'To upload' },
    { agency: GETTY, stored: 'To upload', shown: 'Metadata', when: 'no country', metadata: { location: 'Harbour' } },
    { agency: GETTY, stored: 'Not eligible', shown: 'To upload' },
    {
      agency: GETTY,
      stored: 'Not eligible',
      shown: 'Metadata',
      when: 'no Getty words',
      metadata: { gettyKeywords: [' '] },
    },
    { agency: 'VideoHive', stored: 'To upload', shown: 'Not eligible', when: 'a photo' },
    { agency: 'VideoHive', stored: 'To upload', shown: 'To upload', when: 'a film', asset: film },
    { agency: 'VideoHive', stored: 'Metadata', shown: 'Metadata', when: 'a film', asset: film },
    { agency: 'VideoHive', stored: 'To upload', shown: 'Metadata', when: 'free', asset: film, metadata: { price: 0 } },
    {
      agency: 'VideoHive',
      stored: 'To upload',
      shown: 'Not eligible',
      when: 'news',
      asset: film,
      metadata: { editorial: true },
    },
    { agency: '123RF', stored: 'To upload', shown: 'To upload', when: 'no title', metadata: { title: '' } },
    { agency: '123RF', stored: 'To upload', shown: 'Metadata', when: 'few keywords', metadata: { keywords: ['a'] } },
    { agency: '123RF', stored: 'To upload', shown: 'Not eligible', when: 'a PNG', asset: { path: '/photos/a.png' } },
    {
      agency: 'Storyblocks',
      stored: 'To upload',
      shown: 'Metadata',
      when: 'short title',
      asset: film,
      metadata: { title: 'Sea' },
    },
    { agency: 'AmazingAerials', stored: 'Metadata', shown: 'Metadata' },
    { agency: 'AmazingAerials', stored: 'Not submitted', shown: 'To upload' },
    { agency: 'My FTP', stored: 'Metadata', shown: 'To upload', when: 'a dash', asset: { path: '/photos/a-b.jpg' } },
    { agency: 'My FTP', stored: 'Needs metadata', shown: 'To upload', when: 'no title', metadata: { title: '' } },
  ])('of $agency for "$stored" is "$shown" ($when)', ({ agency, stored, shown, ...given }) => {
    test.library.addCustomAgency('My FTP');
    const asset = sampleAsset({ ...given.asset, metadata: { ...completeMetadata, ...given.metadata } });
    test.library.saveAssetState(asset);
    test.setStatus(asset.path, agency, stored);

    expect(test.library.readAsset(asset.path)?.delivery?.agencies?.[agency]).toBe(shown);
  });
});

describe('a file name that breaks the rule', () => {
  const path = '/photos/old harbour.jpg';

  it('holds back every standard agency to which nothing was uploaded yet', () => {
    test.library.registerAssets([sampleAsset({ path })]);
    const agencies = test.library.readAsset(path)?.delivery?.agencies;
    const held = ['Shutterstock', 'Adobe Stock', 'Pond5', GETTY, 'Dreamstime', 'Depositphotos'];
    expect(agencies).toEqual(Object.fromEntries(held.map((name) => [name, 'Metadata'])));

    test.setStatus(path, 'Pond5', 'Online');
    test.setStatus(path, 'Shutterstock', 'To upload');
    test.setStatus(path, 'VideoHive', 'To upload');
    test.library.readAsset(path);
    const stored = ['Pond5', 'Shutterstock', 'VideoHive'].map((name) => test.statusOf(path, name));
    expect(stored).toEqual(['Online', 'Metadata', 'To upload']);
  });
});

it('gives defaults for what was never stored, and no delivery without any record of one', () => {
  test.library.registerAssets([sampleAsset({ technical: {}, size: 0 })]);
  test.db.exec('DELETE FROM asset_metadata');
  const stored = test.library.readAsset('/photos/harbour.jpg');
  expect(stored).toMatchObject({ metadata: { title: '', price: '', aiGenerated: false, keywords: [] } });
  expect(stored).toMatchObject({ technical: { camera: '', coordinates: '', width: null, hasAudio: null } });
  expect(stored).not.toHaveProperty('delivery');
  expect(test.library.readAsset('/photos/Harbour.jpg')).toBeNull();
});

it('keeps zeros, extra fields and six decimals of a position', () => {
  const metadata = { ...completeMetadata, price: 0, colorGroupId: 'red', aiDisclosure: 'AI generated' };
  const technical = { coordinates: '0, -2.3522' };
  test.library.saveAssetState(sampleAsset({ metadata, technical }));
  const stored = test.library.readAsset('/photos/harbour.jpg');
  expect(stored?.metadata).toMatchObject({ ...metadata, aiGenerated: true });
  expect(stored?.technical.coordinates).toBe('0.000000, -2.352200');
});
