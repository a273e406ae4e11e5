import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import type { FolderNode } from '../../../shared/records/folder.ts';
import { openTestLibrary, type TestLibrary } from '../library.fixture.ts';

let test: TestLibrary;

beforeEach(() => {
  test = openTestLibrary();
});

afterEach(() => test.close());

it('stores what the user does with each agency, as far as the agency allows it', () => {
  const wish = { enabled: true, photos: true, videos: true, exclusive: true };
  test.library.saveAgencyInclusion({ VideoHive: wish, Shutterstock: wish, Pond5: wish, Nowhere: wish });
  const inclusion = test.library.getAgencyInclusion();
  expect(inclusion).toMatchObject({
    VideoHive: { photos: false, exclusive: false },
    Shutterstock: { photos: true, exclusive: false },
    Pond5: { photos: true, exclusive: true },
    AmazingAerials: { enabled: false, photos: false, exclusive: true },
  });
  expect(Object.keys(inclusion ?? {}).sort()).toEqual([...test.library.agencyNames].sort());
  test.library.disableAllAgencies();
  expect(test.library.getAgencyInclusion()?.Pond5).toEqual({ ...wish, enabled: false });
});

describe('folder collections', () => {
  const folder = (path: string, ...children: FolderNode[]): FolderNode => ({ path, name: path.slice(1), children });

  it('come back in their order, each folder once, without unusable entries', () => {
    const nameless = { path: '/x', children: [folder('/y')] } as unknown as FolderNode;
    const trees = [folder('/b', folder('/b/1')), nameless, folder('/a'), folder('/b/1'), folder('/b')];
    test.library.saveFolderCollection('added', trees);
    expect(test.library.getFolderCollection('added')).toEqual([folder('/b', folder('/b/1')), folder('/a')]);
    test.library.saveFolderCollection('favorite', [folder('/b/1')]);
    expect(test.library.getFolderCollection('favorite')).toEqual([folder('/b/1')]);
    test.library.saveFolderAvailability([{ path: '/a', available: false }]);
    expect(test.db.prepare('SELECT path FROM folders WHERE available = 0').pluck().all()).toEqual(['/a']);
  });

  it.each([
    ['added', 'working'],
    ['working', 'added'],
  ] as const)('keep their shapes when %s is saved before %s', (...order) => {
    const shapes = {
      added: [folder('/a', folder('/a/1')), folder('/b')],
      working: [folder('/b'), folder('/a/1'), folder('/a')],
    };
    for (const name of order) test.library.saveFolderCollection(name, shapes[name]);
    for (const name of order) expect(test.library.getFolderCollection(name)).toEqual(shapes[name]);
    test.library.saveFolderCollection('added', shapes.working);
    expect(test.library.getFolderCollection('added')).toEqual(shapes.working);
  });

  it('survive folders that name each other as parent', () => {
    test.library.saveFolderCollection('added', [folder('/a', folder('/b')), folder('/c')]);
    test.library.saveFolderCollection('working', [folder('/b', folder('/a'))]);
    test.db.exec(`UPDATE folders SET parent_path = '/b' WHERE path = '/a'`);
    test.db.exec(`UPDATE folders SET parent_path = '/a' WHERE path = '/b'`);
    expect(test.library.getFolderCollection('added')).toEqual([folder('/a', folder('/b')), folder('/c')]);
  });

  it('of an unknown name are refused whole', () => {
    expect(() => test.library.saveFolderCollection('other' as 'added', [folder('/a')])).toThrow(/CHECK/);
    expect(test.db.prepare('SELECT count(*) FROM folders').pluck().get()).toBe(0);
  });
});

it('reads a missing, empty or damaged preference as null', () => {
  test.library.savePreference('empty', null);
  test.library.savePreference('broken', { a: 1 });
  test.db.exec(`UPDATE app_preferences SET value_json = '{"a"' WHERE key = 'broken'`);
  expect(['empty', 'broken', 'missing'].map(test.library.getPreference)).toEqual([null, null, null]);
  expect(() => test.library.savePreference('nothing', undefined)).toThrow();
});

it.each([
  [0, 25],
  [-3, 1],
  [3, 3],
  [1000, 500],
])('keeps the newest failures: %i means %i', (keep, kept) => {
  const entry = (second: number) => ({
    attempt: second,
    agency: 'Pond5',
    startedAt: '',
    failedAt: new Date(second * 1000).toISOString(),
    events: [],
  });
  test.library.inOneCommit(() => {
    for (let second = 1; second <= 501; second += 1) test.library.recordUploadFailure(entry(second), 500);
    test.library.recordUploadFailure(entry(600), keep);
  });
  const failures = test.library.getUploadFailures(500);
  expect(failures).toHaveLength(kept);
  expect(failures[0]).toEqual(entry(600));
});

it('keeps every AI generation, credits only when they were charged', () => {
  test.library.recordAiGeneration({ generatedAt: '2026-01-02', output: { title: 'Sea' }, credits: 0 });
  test.library.recordAiGeneration({ generatedAt: '2026-01-01', assetName: 'a.jpg', inputTokens: 7 });
  const [newest, older] = test.library.getAiGenerationHistory();
  expect(newest).toMatchObject({ assetName: 'Unknown asset', output: { title: 'Sea' }, settings: {}, credits: 0 });
  expect(older).toMatchObject({ assetName: 'a.jpg', inputTokens: 7, outputTokens: 0, credits: null });
});

it('takes over an older settings file, but nothing that the library holds already', () => {
  const [old, current] = [[{ path: '/old', name: 'old' }], [{ path: '/now', name: 'now' }]];
  test.library.savePreference('ui.language', 'nl');
  test.library.savePreference('favoriteFolders', current);
  test.library.saveFolderCollection('working', current);
  test.library.migrateSettings({
    'ui.language': 'de',
    theme: 'dark',
    addedFolders: old,
    favoriteFolders: old,
    workingFolders: old,
  });
  expect(['ui.language', 'theme', 'addedFolders'].map(test.library.getPreference)).toEqual(['nl', 'dark', old]);
  const paths = (['added', 'favorite', 'working'] as const).map(
    (name) => test.library.getFolderCollection(name)[0]?.path,
  );
  expect(paths).toEqual(['/old', '/now', '/now']);
});
