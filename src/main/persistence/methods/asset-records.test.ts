/*
 * Checks the record operations of the library by calling them as the program would and reading the
 * outcome back, through the library or straight from its tables. Each test starts with a newly
 * opened library, shared through one variable, and closes it afterwards. The cases follow a file
 * from its first scan through saving and status changes to moves and to the merging of two records
 * of one file. Most files exist only as paths; one test writes real ones, since there it matters
 * which file is still on disk.
 */
import { mkdirSync, statSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import type { AssetRecord, DeliveryStatus } from '../../../shared/records/asset.ts';
import { completeMetadata, openTestLibrary, sampleAsset, type TestLibrary } from '../library.fixture.ts';

let test: TestLibrary;
/**
 * The sample asset has this path unless a test gives another, so tests register the sample and
 * look it up here.
 */
const path = '/photos/harbour.jpg';

beforeEach(() => {
  test = openTestLibrary();
});

afterEach(() => test.close());

/**
 * Undefined stands for a missing record as well as for a missing title, which lets tests use it to
 * show that a path is unknown.
 */
const title = (assetPath: string) => test.library.readAsset(assetPath)?.metadata.title;
const register = (...assets: AssetRecord[]) => test.library.registerAssets(assets);
/**
 * The other metadata stays complete, so that a test which changes the title does not also change
 * whether metadata is missing.
 */
const named = (name: string) => ({ metadata: { ...completeMetadata, title: name } });

describe('registering scanned files', () => {
  it('keeps the metadata that the library holds', () => {
    register(sampleAsset(named('From the file')));
    test.library.saveAssetState(sampleAsset(named('Typed')));
    // Registering answers with what the library holds laid over what was scanned, so the typed
    // title comes back although the scan brought another.
    expect(register(sampleAsset(named('Changed in the file')))[0]?.metadata?.title).toBe('Typed');
  });

  it('drops what belonged to a replaced file once, not what is typed for the new one', () => {
    register(sampleAsset(named('Old')));
    // The stored fingerprint is what allows the clearing to happen: without one, a file marked as
    // replaced keeps what is stored, unless the record is marked as cut.
    test.library.saveFingerprint(path, 'old');
    test.setStatus(path, 'Shutterstock', 'Online');
    const replaced = sampleAsset({ ...named('New'), size: 5, replaced: true });
    expect(test.library.isAssetReplacement(replaced, 'new')).toBe(true);
    // Asked about another fingerprint version, the differing value no longer counts as proof of a
    // replacement.
    expect(test.library.isAssetReplacement(replaced, 'new', 2)).toBe(false);

    const [registered] = register(replaced);
    expect(registered).toMatchObject({ replaced: true, metadata: { title: 'New' } });
    expect(registered?.delivery).toEqual({ metadataReady: false, agencies: {}, agencyMetadata: {} });
    expect(test.library.getStoredFingerprint(path)).toBeNull();

    test.library.saveAssetState({ ...replaced, ...named('Typed') });
    // The asset still says it is replaced, but the first registration removed the fingerprint, so
    // this one clears nothing and the typed title survives.
    register(replaced);
    expect(title(path)).toBe('Typed');
  });

  it('forgets the silence of a film only when the film has changed', () => {
    const film = sampleAsset({ path: '/photos/a.mp4', isVideo: true, technical: { hasAudio: true } });
    const silence = () => test.library.readAsset(film.path)?.technical.audioSilent;
    register(film);
    // The result of a measurement counts only for the size and time it was made with. Size 1
    // matches no row, so nothing is stored.
    test.library.saveVideoAudioSilence({ ...film, size: 1 }, true);
    expect(silence()).toBeNull();
    test.library.saveVideoAudioSilence(film, true);
    // Size and time are the same here, so other technical values alone do not discard the measured
    // silence.
    register({ ...film, technical: { width: 100 } });
    expect(silence()).toBe(true);
    register({ ...film, size: 1 });
    expect(silence()).toBeNull();
  });
});

describe('a scan takes the stored record', () => {
  const image = sampleAsset();
  const vector = sampleAsset({ path: '/photos/logo.ai', technical: {}, technicalMetadataVersion: 2 });
  const proxy = sampleAsset({ path: '/photos/a.MOV', isVideo: true, technical: { width: 960, height: 540 } });
  const bare = { technical: {} };

  // Columns are the case, the stored asset, what the scan found differently, whether the stored
  // record may be used, and whether size and time alone may decide. The last is true when left
  // out. The two rows for a capture date of 2020 differ only in it: the date is ignored when size
  // and time suffice and prevents a hit when they do not.
  it.each<[string, AssetRecord, Partial<AssetRecord>, boolean, boolean?]>([
    ['of an unchanged photo', image, bare, true],
    ['not of one with another time', image, { modified: '2026-06-01T00:00:00.000Z' }, false],
    ['not of one with another size', image, { size: 1 }, false],
    ['not of one whose dimensions were never read', { ...image, technical: {} }, {}, false],
    ['not of a vector read by an older reader', { ...vector, technicalMetadataVersion: 1 }, { ...vector }, false],
    ['of a vector without dimensions', vector, {}, true],
    ['not of a film that may be a proxy', proxy, bare, false],
    ['not of a photo with another capture date', image, { technical: { captured: '2020' } }, false, false],
    ['whatever the capture date, when size and time suffice', image, { technical: { captured: '2020' } }, true],
    ['not of a photo with another width', image, { technical: { width: 10 } }, false, false],
  ])('%s', (_, stored, scanned, isHit, allowStatOnly = true) => {
    // The scanned fields are laid over the stored asset, so a row needs to name only what differs,
    // and an empty object means an identical scan.
    register(stored);
    const result = test.library.getCachedScanResult({ ...stored, ...scanned }, { allowStatOnly });
    expect(result !== null).toBe(isHit);
    if (isHit) expect(result?.detailsLoaded).toBe(true);
  });
});

describe('saving an asset', () => {
  it('leaves size, time and reader version to whoever has read the file', () => {
    register(sampleAsset({ technicalMetadataVersion: 3 }));
    test.library.saveFileStat(path, { size: 77, modified: '2026-07-01T00:00:00.000Z' });
    // A page may save before it has the technical values. The width of 6000 must then come from
    // the stored row, not be overwritten with nothing.
    const { technical: _unknown, ...fromPage } = sampleAsset(named('Typed'));
    test.library.saveAssetState(fromPage);
    // Reads the row itself, since the size of 77 and the reader version 3 have to survive in the
    // columns whatever the saved asset said.
    const row = test.db.prepare('SELECT * FROM assets').get();
    expect(row).toMatchObject({
      file_size_bytes: 77,
      modified_at: '2026-07-01T00:00:00.000Z',
      technical_metadata_version: 3,
      pixel_width: 6000,
    });
  });
});

describe('a status', () => {
  const change = (status: DeliveryStatus, before: DeliveryStatus | null = null, details = {}) =>
    test.library.changeStatuses(path, { Pond5: { status, before, ...details } });

  // Columns are the agency, the circumstance, the wanted status, the fields that differ from a
  // complete sample, and the status stored in the end. Shutterstock keeps To upload with a blank
  // title because missing metadata is checked at this point only for Getty Images and
  // Depositphotos. The online GIF keeps its status because what has happened is not judged again,
  // while a GIF still to be uploaded becomes Not eligible.
  it.each<[string, string, DeliveryStatus, Partial<AssetRecord>, string | undefined]>([
    ['Shutterstock', 'a blank title', 'To upload', { metadata: {} }, 'To upload'],
    ['Depositphotos', 'a blank title', 'To upload', { metadata: {} }, 'Metadata'],
    ['Getty Images / iStock', 'no country', 'To upload', { metadata: {} }, 'Metadata'],
    ['Shutterstock', 'a blank in the name', 'To upload', { path: '/photos/a b.jpg' }, 'Metadata'],
    ['Shutterstock', 'a GIF', 'To upload', { path: '/photos/a.gif' }, 'Not eligible'],
    ['VideoHive', 'a photo', 'Metadata', {}, 'Not eligible'],
    ['123RF Video', 'nothing in its way', 'Metadata', {}, 'To upload'],
    ['Pond5', 'a GIF that is online', 'Online', { path: '/photos/a.gif' }, 'Online'],
    ['Nowhere', 'nobody knowing it', 'To upload', {}, undefined],
  ])('stores for %s with %s', (agency, _, status, fields, stored) => {
    const asset = sampleAsset({ metadata: completeMetadata, ...fields });
    test.library.saveAssetState(asset);
    // A change counts as accepted even when the rules store another status than the wanted one.
    // Only the unknown agency is refused, and it gets no row.
    expect(test.library.changeStatuses(asset.path, { [agency]: { status, before: null } })).toBe(stored !== undefined);
    expect(test.statusOf(asset.path, agency)).toBe(stored);
  });

  it('cannot undo what has happened meanwhile, nor anything while an upload is open', () => {
    register(sampleAsset());
    // The repeat names no earlier status, yet passes: what is stored already agrees with what is
    // asked for.
    expect([change('In queue'), change('In queue')]).toEqual([true, true]);
    test.setStatus(path, 'Pond5', 'Uploading');
    test.addJob(path, 'Pond5', 'uploading');
    // The earlier status is given correctly here, so it is the open job alone that refuses the
    // change.
    expect(change('To upload', 'Uploading')).toBe(false);
    test.db.exec("UPDATE upload_jobs SET stage = 'completed'");
    test.setStatus(path, 'Pond5', 'Uploaded');
    // Both callers still believe in a state from before the upload ended. Neither their earlier
    // status nor the wanted one agrees with Uploaded, so the stored status stays.
    expect([change('In queue'), change('To upload', 'In queue'), test.statusOf(path, 'Pond5')]).toEqual([
      false,
      false,
      'Uploaded',
    ]);
    // Whoever knows that the file was uploaded may set it back.
    expect([change('To upload', 'Uploaded'), test.statusOf(path, 'Pond5')]).toEqual([true, 'To upload']);
  });

  it('leaves the dates alone that it does not name', () => {
    register(sampleAsset());
    change('Online', null, { onlineAt: '2026-05-03', insightsUploadAt: '2026-05-01', note: 'Slow' });
    // Null clears a date, whereas a detail left out keeps its stored value: the upload date and
    // the note remain.
    change('In review', 'Online', { onlineAt: null });
    const details = { onlineAt: null, insightsUploadAt: '2026-05-01', note: 'Slow' };
    expect(test.library.readAsset(path)?.delivery?.agencyMetadata?.Pond5).toMatchObject(details);
  });
});

describe('moving files', () => {
  const moved = '/archive/harbour_1.jpg';

  it('takes everything along, upload jobs and former paths included', () => {
    register(sampleAsset(named('Harbour')));
    test.library.saveFingerprint(path, 'f');
    test.setStatus(path, 'Pond5', 'Online');
    test.addJob(path, 'Pond5', 'completed');
    test.addJob(path, 'Adobe Stock', 'waiting');
    // The second file has no record, and its move must pass without an error or a new record.
    test.library.moveAssets([
      { from: path, to: moved },
      { from: '/photos/unknown.jpg', to: '/archive/unknown.jpg' },
    ]);

    expect(test.library.readAsset(path)).toBeNull();
    expect(test.library.readAsset(moved)).toMatchObject({
      metadata: { title: 'Harbour', keywords: completeMetadata.keywords },
      delivery: { agencies: { Pond5: 'Online' } },
    });
    expect(test.library.getStoredFingerprint(moved)?.fingerprint).toBe('f');
    expect(test.library.getRetainedUploadSourcePaths()).toEqual([moved]);
    // Open and completed jobs alike point to the new id, which equals the new path here because no
    // other record holds it.
    expect(test.db.prepare('SELECT asset_id FROM upload_jobs').pluck().all()).toEqual([moved, moved]);
  });

  it('keeps what was measured of the picture beside a vector file', () => {
    const picture = { size: 5, mtimeMs: 1000.5 };
    test.library.saveDepositphotosPreview('/photos/a.eps', '/photos/a.jpg', picture, { width: 3000 });
    // Neither file has a record, so this covers the preview rows alone. The vector file moves
    // first, when its row still names a.jpg, and has to end up naming b.jpg.
    test.library.moveAssets(['eps', 'jpg'].map((type) => ({ from: `/photos/a.${type}`, to: `/photos/b.${type}` })));
    expect(test.library.getDepositphotosPreview('/photos/b.eps', '/photos/b.jpg', picture)).toEqual({ width: 3000 });
  });

  it('changes nothing when one target has a record', () => {
    register(sampleAsset(), sampleAsset({ path: '/photos/b.jpg' }), sampleAsset({ path: moved }));
    // The move that can succeed comes first, so the test shows that it is undone when the second
    // one fails.
    const moves = [
      { from: '/photos/b.jpg', to: '/archive/b.jpg' },
      { from: path, to: moved },
    ];
    expect(() => test.library.moveAssets(moves)).toThrow('A database record already exists for harbour_1.jpg.');
    expect(test.library.getAllAssetFilenames().map((file) => file.path)).toEqual(['/photos/b.jpg', path, moved]);
  });
});

describe('a file found at another place', () => {
  const copy = sampleAsset({ path: '/new/harbour.jpg' });
  // Starts from two records, one at each path, with a status on the first and a waiting job on the
  // second, so that the merge has something to bring together from both sides.
  const reconcile = () => {
    register(sampleAsset(named('Known')), copy);
    test.setStatus(path, 'Pond5', 'Online');
    test.addJob(copy.path, 'Adobe Stock', 'waiting');
    const delivery = { metadataReady: true, agencies: { Pond5: 'Online', '123RF Video': 'Metadata' } } as const;
    return test.library.reconcileAssetPath(path, copy, completeMetadata, delivery, 'f');
  };

  it('gets the record with its id and the jobs of both', () => {
    // The record keeps the first path as its id although its file now lies at the second; id and
    // path may differ from here on.
    expect(reconcile()).toEqual({ id: path, from: path, to: copy.path });
    expect(test.library.getAllAssetFilenames()).toEqual([{ path: copy.path, name: 'harbour.jpg' }]);
    expect(test.library.readAsset(copy.path)?.delivery?.agencies).toEqual({
      Pond5: 'Online',
      '123RF Video': 'To upload',
    });
    // The first path still leads to the record, now as a former path.
    expect(test.library.getStoredFingerprint(path)).toMatchObject({ asset_id: path, fingerprint: 'f', version: 1 });
    expect(test.library.getRetainedUploadSourcePaths()).toEqual([copy.path]);
    // A repeat finds no record left to take over from the first path and says so.
    expect(test.library.reconcileAssetPath(path, copy, {}, undefined, 'f')).toBe(false);
  });

  it('is uploaded once to an agency that had it twice in its queue', () => {
    register(sampleAsset());
    test.addJob(path, 'Adobe Stock', 'waiting');
    test.addJob(path, 'Pond5', 'waiting');
    reconcile();
    // Both records had a waiting job for Adobe Stock and one of them is dropped; the job for Pond5
    // had no counterpart and stays.
    expect(test.db.prepare('SELECT agency_id FROM upload_jobs').pluck().all()).toEqual(['adobe-stock', 'pond5']);
  });

  it('has the size and time of its latest tags', () => {
    register(sampleAsset(), copy);
    const tagged = { size: 9, modified: '2026-06-01T00:00:00.000Z' };
    // The stored size becomes 9 after the copy was scanned. The asset handed over below still has
    // the older values, and they must not win.
    test.library.saveFileStat(copy.path, tagged);
    test.library.reconcileAssetPath(path, copy, {}, undefined, 'f');
    expect(test.library.getAssetsUnderDirectory('/new')).toMatchObject([tagged]);
  });

  it('is still known at its first path when the copy there is renamed, until the contents differ', () => {
    reconcile();
    // Only a former path is renamed here. The record stays with the other file and answers for the
    // new name instead of the old one.
    test.library.moveAssets([{ from: path, to: '/photos/b.jpg' }]);
    expect([path, '/photos/b.jpg'].map(title)).toEqual([undefined, completeMetadata.title]);
    // New contents end the likeness of the two files, so the record forgets its former paths and
    // the renamed copy is no longer known.
    register({ ...copy, ...named('Edited'), replaced: true });
    expect(['/photos/b.jpg', copy.path].map(title)).toEqual([undefined, 'Edited']);
  });

  it('leaves its first path free for a new file', () => {
    reconcile();
    const other = sampleAsset({ ...named('New file'), size: 3 });
    // The path is known as a former one, but a size of 3 shows that another file lies there now,
    // so the stored record must not answer for it.
    expect(test.library.getCachedScanResult(other, { allowStatOnly: true })).toBeNull();
    // The merged record still uses this path as its id, so the new file needs a record with a
    // different one.
    register(other);
    test.library.saveAssetState({ ...other, ...named('New title') });
    expect([title(path), title(copy.path)]).toEqual(['New title', completeMetadata.title]);
    // Moving the older record must not touch the newer one, although that one lies at the path the
    // older record came from.
    test.library.moveAssets([{ from: copy.path, to: '/new/b.jpg' }]);
    expect([title(path), title('/new/b.jpg')]).toEqual(['New title', completeMetadata.title]);
  });

  it('begins with the same words as its copy, and takes the record back when the other file is gone', () => {
    // Real files are needed, because the outcome depends on whether the file of the record still
    // exists beside its copy.
    const [first, second] = ['a', 'b'].map((folder) => join(test.folder, folder, 'harbour.jpg')) as [string, string];
    for (const file of [first, second]) {
      mkdirSync(dirname(file));
      writeFileSync(file, 'photo');
    }
    const at = (file: string) => sampleAsset({ path: file, size: statSync(file).size });
    const scanned = at(first);
    register(scanned, at(second));
    test.library.reconcileAssetPath(first, at(second), completeMetadata, { agencies: { Pond5: 'To upload' } }, 'f');

    // Only the record moves: nothing is written at the target, so its file counts as gone, while
    // the second file stays on disk for the steps below.
    test.library.moveAssets([{ from: second, to: '/gone/harbour.jpg' }]);
    register(scanned);
    // The record returns to the first path instead of a second one being made, and the path of the
    // missing file still leads to it.
    expect(test.library.getAllAssetFilenames()).toEqual([{ path: first, name: 'harbour.jpg' }]);
    expect(title('/gone/harbour.jpg')).toBe(completeMetadata.title);

    register(at(second));
    test.library.reconcileAssetPath(first, at(second), completeMetadata, undefined, 'f');
    // Now both files exist and the record belongs to the second. The first has to be registered,
    // which gives it a record of its own beginning with the same metadata.
    expect(test.library.getCachedScanResult(scanned)).toBeNull();
    register(scanned);
    expect(title(first)).toBe(completeMetadata.title);
    test.library.saveAssetState({ ...scanned, ...named('Typed at the copy') });
    // From then on the two are separate: typing at one leaves the words of the other alone.
    expect([first, second].map(title)).toEqual(['Typed at the copy', completeMetadata.title]);
  });
});

it('lists the files of a folder and its subfolders only', () => {
  // Each neighbour would slip through a careless search: an underscore matches any character in a
  // LIKE pattern, photos_1-old shares the beginning of the name, and 𝔣 counts as two units in
  // JavaScript but as one character in SQLite.
  const paths = ['/photos_1/a.jpg', '/photos_1/2024/b.jpg', '/photos_1-old/c.jpg', '/photosX1/d.jpg', '/𝔣otos/e.jpg'];
  register(...paths.map((file) => sampleAsset({ path: file })));
  const listed = (folder: string) => test.library.getAssetsUnderDirectory(folder).map((asset) => asset.path);
  expect(listed('/photos_1')).toEqual(['/photos_1/2024/b.jpg', '/photos_1/a.jpg']);
  // A slash at the end of the folder makes no difference.
  expect(listed('/𝔣otos/')).toEqual(['/𝔣otos/e.jpg']);
  expect(listed('/')).toHaveLength(5);
});

it('tells which files of a folder can be the newest or the oldest', () => {
  // Two files share day 02, and the one with the latest day lies in a subfolder, which has to be
  // left out.
  const files = { a: '03', b: '01', c: '02', d: '02', 'sub/e': '09' };
  const times = Object.entries(files).map(([name, day]) => [`/𝔣otos/${name}.jpg`, `2026-01-${day}T00:00:00.000Z`]);
  register(...times.map(([file = '', modified = '']) => sampleAsset({ path: file, modified })));
  const first = (front: 'newest' | 'oldest', count: number) =>
    test.library.firstByTime('/𝔣otos', front, count).map(({ path: file }) => file.slice('/𝔣otos/'.length, -4));
  expect(first('newest', 1)).toEqual(['a']);
  // Two are asked for and three come back: c and d are equally old, so either could be the second.
  // Sorting keeps the order of the answer out of the comparison.
  expect(first('newest', 2).sort()).toEqual(['a', 'c', 'd']);
  expect(first('oldest', 1)).toEqual(['b']);
  // Asking for more than there are gives the four files of the folder itself.
  expect(first('oldest', 9).sort()).toEqual(['a', 'b', 'c', 'd']);
});
