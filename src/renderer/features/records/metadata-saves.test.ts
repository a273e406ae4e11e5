// @vitest-environment happy-dom
import { beforeEach, describe, expect, it, vi } from 'vitest';
import type { WorkspaceApi } from '../../../shared/bridge/workspace.ts';
import { assetAt } from '../../../shared/records/asset.fixture.ts';
import type { AssetMetadata, AssetRecord } from '../../../shared/records/asset.ts';
import type { MetadataSaveResult } from '../../../shared/records/save.ts';
import { type AssetKey, pathKey } from '../../runtime/keys.ts';
import { photo } from '../metadata/editor.fixture.ts';
import { createAssetChanges } from './asset-changes.ts';
import { createAssetDetails } from './asset-details.ts';
import { createAssetLookup } from './asset-lookup.ts';
import { createAssetSaves } from './metadata-saves.ts';
import { createPageRecords } from './page-records.ts';

/**
 * Has the same form as the keys that the page's records and moves use, so tests can hand it to
 * `changeAssets` and compare it with the keys that come back.
 */
const keyOf = (name: string): AssetKey => pathKey(`/p/${name}`);

/** A library that answers when told to, and remembers what it was sent. */
function stage(items: AssetRecord[], inLibrary: AssetRecord[] = []) {
  // Tests swap `assets.items` to play a folder that was left or scanned again. That is why the
  // lookup is given `state` itself and not the array.
  const state = { assets: { items, missing: new Set<AssetRecord>() } };
  const sent: AssetRecord[] = [];
  const answers: ((result: MetadataSaveResult) => void)[] = [];
  const messages: string[] = [];
  const api = {
    saveAssetMetadata: vi.fn((asset: AssetRecord) => {
      // A clone, because the record goes on being edited after the call: without it, `sent` would
      // show the latest words in place of those that went out.
      sent.push(structuredClone(asset));
      // The promise stays open until `answerAll`, which gives a test time to edit, move or take in
      // records while a save is under way.
      return new Promise<MetadataSaveResult>((resolve) => answers.push(resolve));
    }),
    saveLastWords: vi.fn((asset: AssetRecord) => void sent.push(structuredClone(asset))),
    saveAssetState: vi.fn(async () => true),
    inspectAsset: vi.fn(async (path: string) =>
      structuredClone(inLibrary.find((asset) => asset.path === path) ?? null),
    ),
  };
  const findAsset = createAssetLookup(state);
  const records = createPageRecords(findAsset);
  // Moves only what the page keeps under the old key. A test that wants the gallery to show the
  // new path has to change `state.assets.items` too.
  const move = (from: string, to: string) => records.move(new Map([[pathKey(from), pathKey(to)]]));
  const details = createAssetDetails(api, records);
  const showMoveToast = (message: string) => void messages.push(message);
  // Saves and changes below share one `records` and one `details`, so an edit made through either
  // is known to both, and a read of missing details serves both.
  const saves = createAssetSaves(
    { api: api as unknown as WorkspaceApi },
    { showMoveToast },
    { records, details, findAsset, onFileWritten: () => {} },
  );
  const progress = { expect: vi.fn(), countOne: vi.fn() };
  const changes = createAssetChanges({
    records,
    details,
    findAsset,
    save: saves.save,
    saveInLibrary: saves.persistAssetState,
    progress,
    onChanged: () => {},
    showMessage: showMoveToast,
  });
  const answerAll = (result: MetadataSaveResult = { ok: true }) => {
    // `splice(0)` empties the list first, so an answer is given once. A save that goes out later
    // waits for the next call.
    for (const answer of answers.splice(0)) answer(result);
  };
  return { state, api, sent, messages, records, move, answerAll, ...saves, ...changes };
}

beforeEach(() => void vi.spyOn(console, 'warn').mockImplementation(() => {}));

describe('an asset whose details are still missing', () => {
  // The second save finds the first in `waiting` and joins it, hence one call and two answers. The
  // edits are then laid over what was read: 'Typed' replaces 'Stored', 'fog' is added to 'sea',
  // and 'Rome', which nobody touched, stays.
  it('is saved once, when they have come, with only the edits laid over them', async () => {
    const asset = photo('a.eps', {}, { detailsLoaded: false });
    const stored = photo('a.eps', { title: 'Stored', keywords: ['sea'], location: 'Rome' });
    const page = stage([asset], [stored]);
    page.records.take(asset);
    page.records.edit(asset, () => ({ title: 'Typed' }));
    const first = page.persistAssetMetadata(asset);
    // Changed without `records.edit`: the illustration flag and the keyword must still be found as
    // edits, by comparison with the record that `take` was given.
    asset.metadata = { ...asset.metadata, illustration: true, keywords: ['fog'] };
    const second = page.persistAssetMetadata(asset);
    expect(page.sent).toEqual([]);

    await vi.waitFor(() => expect(page.sent).toHaveLength(1));
    page.answerAll();
    expect(await Promise.all([first, second])).toEqual([true, true]);
    expect(page.sent[0]?.metadata).toEqual({
      title: 'Typed',
      keywords: ['sea', 'fog'],
      location: 'Rome',
      illustration: true,
    });
    // What the fields held in the library, not in the incomplete record. A field that had no value
    // is told as null, and the untouched location is not told.
    const before = { title: 'Stored', keywords: ['sea'], illustration: null };
    expect(page.api.saveAssetMetadata.mock.lastCall?.at(-1)).toMatchObject({ before });
  });

  // The library is empty, so `inspectAsset` answers null and the read fails. Without
  // `reportFailure` the save answers false instead of throwing, and the typed title stays in the
  // record for a later try.
  it('keeps the edit and says so when they cannot be read', async () => {
    const asset = photo('a.jpg', {}, { detailsLoaded: false });
    const page = stage([asset]);
    page.records.edit(asset, () => ({ title: 'Typed' }));
    expect(await page.persistAssetMetadata(asset)).toBe(false);
    expect(asset.metadata?.title).toBe('Typed');
    expect(page.messages).toEqual(['Unable to save metadata for a.jpg: The file could not be read.']);
    expect(page.sent).toEqual([]);
  });

  it('is saved by itself once they can be read again', async () => {
    vi.useFakeTimers();
    const asset = photo('a.jpg', {}, { detailsLoaded: false });
    const library: AssetRecord[] = [];
    const page = stage([asset], library);
    page.records.edit(asset, () => ({ title: 'Typed' }));
    await page.persistAssetMetadata(asset);
    // Tries at 10 and 20 seconds fail as well. They call `save` directly and not through `report`,
    // so the user still has one message.
    await vi.advanceTimersByTimeAsync(20_000);
    expect([page.sent.length, page.messages.length]).toEqual([0, 1]);
    // The gallery now holds another record for the same path, still without details. Its location
    // must give way to 'Rome', which the library reads, while the title typed in the former record
    // is kept.
    page.state.assets.items = [photo('a.jpg', { location: 'Scanned earlier' }, { detailsLoaded: false })];
    library.push(photo('a.jpg', { title: 'Stored', location: 'Rome' }));
    await vi.advanceTimersByTimeAsync(10_000);
    expect(page.sent.map(({ metadata }) => metadata)).toEqual([{ title: 'Typed', location: 'Rome' }]);
    vi.useRealTimers();
  });

  // The edit has to follow two moves while the read is under way: a.jpg to renamed.jpg to
  // moved/a.jpg. The read answers with the final path, and the save must go there, not to the path
  // it was started with.
  it('is saved at its new place when it is renamed and moved before they have come', async () => {
    const asset = photo('a.jpg', {}, { detailsLoaded: false });
    const page = stage([asset]);
    page.api.inspectAsset.mockResolvedValueOnce(photo('moved/a.jpg', { title: 'Stored', location: 'Rome' }));
    page.records.edit(asset, () => ({ title: 'Typed' }));
    const saving = page.persistAssetMetadata(asset);
    page.move(keyOf('a.jpg'), keyOf('renamed.jpg'));
    page.move(keyOf('renamed.jpg'), keyOf('moved/a.jpg'));
    page.state.assets.items = [photo('moved/a.jpg', { title: 'Stored', location: 'Rome' })];
    await vi.waitFor(() => expect(page.sent).toHaveLength(1));
    page.answerAll();
    expect(await saving).toBe(true);
    expect(page.sent).toMatchObject([{ path: '/p/moved/a.jpg', metadata: { title: 'Typed', location: 'Rome' } }]);
    // Nothing may be left over under one of the earlier names, or the last saves would send the
    // title a second time.
    page.sendLastSaves(() => {});
    expect([page.sent.length, page.state.assets.items[0]?.metadata?.title]).toEqual([1, 'Typed']);
  });

  // The failed read leaves the edit unsent under a.jpg. The move carries it to b.jpg, so the retry
  // after 10 seconds reads and saves the file under its new name.
  it('is saved by itself also when it got a new name after they could not be read', async () => {
    vi.useFakeTimers();
    const asset = photo('a.jpg', {}, { detailsLoaded: false });
    const page = stage([asset], [photo('b.jpg', { location: 'Rome' })]);
    page.records.edit(asset, () => ({ title: 'Typed' }));
    await page.persistAssetMetadata(asset);
    page.state.assets.items = [photo('b.jpg', {}, { detailsLoaded: false })];
    page.move(keyOf('a.jpg'), keyOf('b.jpg'));
    await vi.advanceTimersByTimeAsync(10_000);
    expect(page.sent).toMatchObject([{ path: '/p/b.jpg', metadata: { title: 'Typed', location: 'Rome' } }]);
    vi.useRealTimers();
  });

  // The caller holds an old record without details, but `saveLater` finds the gallery's complete
  // one and sends that. No await stands between save and check: the call to the bridge has to
  // happen synchronously, so 'One' and 'Two' go out as two saves.
  it('is saved at once, each time, when the gallery knows them by now', () => {
    const asset = photo('a.jpg', {}, { detailsLoaded: false });
    const page = stage([photo('a.jpg', { location: 'Rome' })]);
    for (const title of ['One', 'Two']) {
      page.records.edit(asset, () => ({ title }));
      void page.persistAssetMetadata(asset);
    }
    expect(page.sent.map(({ metadata }) => metadata)).toEqual([
      { title: 'One', location: 'Rome' },
      { title: 'Two', location: 'Rome' },
    ]);
  });

  // With the details unread, `sendLast` sends just the changed fields and leaves `detailsLoaded`
  // false. The location is left out, since this page cannot vouch for it.
  it('is saved with just its changes when the page closes before they have come', () => {
    const asset = photo('a.jpg', { keywords: ['sea', 'fog'], location: 'Rome' }, { detailsLoaded: false });
    const page = stage([asset]);
    page.records.take(asset);
    page.records.edit(asset, () => ({ title: 'Typed', keywords: ['sea'] }));
    void page.persistAssetMetadata(asset);
    page.sendLastSaves(() => {});
    expect(page.sent).toMatchObject([{ path: '/p/a.jpg', detailsLoaded: false }]);
    expect(page.sent[0]?.metadata).toEqual({ title: 'Typed', keywords: ['sea'] });
    // The former keywords go along, so that the removal of 'fog' can be told from a record that
    // never had it: before ['sea', 'fog'], now ['sea'].
    const before = { title: null, keywords: ['sea', 'fog'] };
    expect(page.api.saveLastWords.mock.lastCall?.at(-1)).toMatchObject({ before });
  });
});

describe('an edit that is being saved', () => {
  // The older copy arrives between the call and its answer. The edit under way is laid over it, so
  // the title stays 'New', and the size from the answer is still taken into the gallery's record.
  it('survives an older copy of the record, and a later edit goes out with the next save', async () => {
    const page = stage([photo('a.jpg', { title: 'Old' })]);
    const [asset] = page.state.assets.items as [AssetRecord];
    page.records.edit(asset, () => ({ title: 'New' }));
    const saving = page.persistAssetMetadata(asset);
    page.records.take(photo('a.jpg', { title: 'Old' }));
    page.answerAll({ ok: true, size: 7, modified: '2024-01-01' });
    await saving;
    expect(page.state.assets.items[0]).toMatchObject({ metadata: { title: 'New' }, size: 7 });
  });

  // The edit added 'typed' to ['old'], and the other window has since stored ['old', 'pasted'].
  // Just the difference is laid over the newer list, and `before` moves on to that list too. With
  // the old `before`, the save would not show that 'pasted' was there already.
  it('takes back nothing that the other window has saved before it goes out', () => {
    const asset = photo('a.jpg', { keywords: ['old'] });
    const page = stage([asset]);
    page.records.edit(asset, () => ({ keywords: ['old', 'typed'] }));
    page.records.take(photo('a.jpg', { keywords: ['old', 'pasted'] }));
    void page.persistAssetMetadata(asset);
    expect(page.sent[0]?.metadata?.keywords).toEqual(['old', 'pasted', 'typed']);
    expect(page.api.saveAssetMetadata.mock.lastCall?.at(-1)).toMatchObject({ before: { keywords: ['old', 'pasted'] } });
  });

  it('is not undone by an earlier one when an older copy has come in between', () => {
    const page = stage([photo('a.jpg', { keywords: ['sea'] })]);
    const add = (keyword: string) => {
      // Read from the gallery anew for each keyword, so that 'sky' is added to whatever record
      // stands there after the older copy was taken in.
      const [asset] = page.state.assets.items as [AssetRecord];
      page.records.edit(asset, ({ metadata }) => ({ keywords: [...(metadata?.keywords ?? []), keyword] }));
      void page.persistAssetMetadata(asset);
    };
    add('fog');
    page.records.take(photo('a.jpg', { keywords: ['sea'] }));
    add('sky');
    expect(page.sent.at(-1)?.metadata?.keywords).toEqual(['sea', 'fog', 'sky']);
  });

  // Each change is told with the value its field had before, and goes with one save as long as
  // that save is not lost. The second save therefore tells of the keywords alone, as title and
  // location are already under way with the first.
  it('goes out with what its fields held before, again after a failure, but not with every later save', async () => {
    const page = stage([photo('a.jpg', { title: 'Old', keywords: ['sea'] })]);
    const [asset] = page.state.assets.items as [AssetRecord];
    const save = (metadata: AssetMetadata) => {
      page.records.edit(asset, () => metadata);
      return page.persistAssetMetadata(asset);
    };
    const first = save({ title: 'New', location: 'Porto' });
    const second = save({ keywords: ['sea', 'fog'] });
    // `databaseSaved: false` matters: were it true, the edits would count as stored although the
    // answer is not ok. Here both saves are lost, so the third carries their three fields again,
    // with 'Old' and not 'New' as the former title.
    page.answerAll({ ok: false, databaseSaved: false });
    await Promise.all([first, second]);
    void save({ title: 'Newer' });
    void page.persistAssetMetadata(asset);
    // With `preserveGenerated` set, `sendState` does not call `records.send`. It tells of no
    // changes, and its answer marks no edit as stored or lost.
    await page.persistAssetState(asset, true);
    expect(page.api.saveAssetState.mock.calls).toMatchObject([[{}, { before: {} }]]);
    const told = page.api.saveAssetMetadata.mock.calls.map((call: unknown[]) => call[1]);
    expect(told).toMatchObject([
      { before: { title: 'Old', location: null } },
      { before: { keywords: ['sea'] } },
      { before: { title: 'Old', location: null, keywords: ['sea'] } },
      { before: {} },
    ]);
  });

  // With `reportFailure` the same text is both shown and thrown. The edit stays among the unsent
  // ones, and an answer without an error text falls back to 'Unknown error'.
  it.each([
    [{ ok: false, error: 'Disk full' }, 'Metadata save failed for a.jpg: Disk full'],
    [{ ok: false }, 'Metadata save failed for a.jpg: Unknown error'],
  ])('is reported once when it fails: %j', async (answer, message) => {
    const page = stage([photo('a.jpg')]);
    const [asset] = page.state.assets.items as [AssetRecord];
    page.records.edit(asset, () => ({ title: 'New' }));
    const saving = page.persistAssetMetadata(asset, { reportFailure: true });
    page.answerAll(answer);
    await expect(saving).rejects.toThrow(message);
    expect(page.messages).toEqual([message]);
    expect(page.records.unsent()).toEqual([asset]);
  });

  it('is sent again until the library can take it', async () => {
    vi.useFakeTimers();
    const page = stage([photo('a.jpg')]);
    const [asset] = page.state.assets.items as [AssetRecord];
    page.records.edit(asset, () => ({ title: 'New' }));
    // Two rejections in a row, for the first save and for the try at 10 seconds. They replace the
    // mock's own work, so neither shows up in `sent`; the try at 20 seconds is the first that
    // does.
    for (const message of ['database or disk is full', 'still full']) {
      page.api.saveAssetMetadata.mockRejectedValueOnce(new Error(message));
    }
    await page.persistAssetMetadata(asset);
    await vi.advanceTimersByTimeAsync(20_000);
    expect(page.sent.map(({ metadata }) => metadata?.title)).toEqual(['New']);
    page.answerAll();
    // Once it is stored, no further try follows. 'still full' was never shown, as tries made by
    // the timer are silent.
    await vi.advanceTimersByTimeAsync(20_000);
    expect(page.messages).toEqual(['Unable to save metadata for a.jpg: database or disk is full']);
    expect([page.sent.length, page.records.unsent()]).toEqual([1, []]);
    vi.useRealTimers();
  });

  // For an unavailable file `persistAssetMetadata` answers undefined and stores through
  // `saveAssetState` alone. A rejection there starts the same timer, and the second call, 10
  // seconds later, settles the edit.
  it('is sent again also when the file itself is away', async () => {
    vi.useFakeTimers();
    const asset = photo('a.jpg', {}, { unavailable: true });
    const page = stage([asset]);
    page.records.edit(asset, () => ({ title: 'New' }));
    page.api.saveAssetState.mockRejectedValueOnce(new Error('database or disk is full'));
    void page.persistAssetMetadata(asset);
    await vi.advanceTimersByTimeAsync(10_000);
    expect([page.api.saveAssetState.mock.calls.length, page.records.unsent()]).toEqual([2, []]);
    vi.useRealTimers();
  });

  // The save starts as a.jpg and is answered when the file is b.jpg. The answer must settle the
  // edit under the new name: if 'Mine' still counted as unsaved there, it would be laid over the
  // newer title from the other window.
  it('belongs to the new name that the file gets meanwhile', async () => {
    const asset = photo('a.jpg');
    const page = stage([asset]);
    page.records.edit(asset, () => ({ title: 'Mine' }));
    const saving = page.persistAssetMetadata(asset);
    Object.assign(asset, { path: '/p/b.jpg', id: '/p/b.jpg' });
    page.state.assets.items = [asset];
    page.move(keyOf('a.jpg'), keyOf('b.jpg'));
    page.answerAll();
    await saving;
    page.records.take(photo('b.jpg', { title: 'Saved by the other window since' }));
    expect(asset.metadata?.title).toBe('Saved by the other window since');
  });
});

describe('a change to many assets', () => {
  // Null means that the asset needs no change. It is then neither saved nor among the `keys` of
  // the result.
  const addFog = (asset: AssetRecord) => {
    const keywords = asset.metadata?.keywords ?? [];
    return keywords.includes('fog') ? null : { keywords: [...keywords, 'fog'] };
  };

  it('is in the page at once, reads missing details first, and leaves alone what needs no change', async () => {
    const items = [
      photo('a.jpg', { keywords: ['sea'] }),
      photo('b.jpg', { keywords: ['fog'] }),
      photo('c.jpg', {}, { detailsLoaded: false }),
    ];
    const page = stage(items, [photo('c.jpg', { keywords: ['sky'] })]);
    const changing = page.changeAssets(['a.jpg', 'b.jpg', 'c.jpg'].map(keyOf), addFog);
    // Checked before the await: the complete record has the keyword at once, while c.jpg must be
    // read first. Otherwise its 'sky' would be lost to a list made from nothing.
    expect(items[0]?.metadata?.keywords).toEqual(['sea', 'fog']);
    expect((await changing).keys).toEqual(['/p/a.jpg', '/p/c.jpg']);
    expect(page.sent.map(({ metadata }) => metadata?.keywords)).toEqual([
      ['sea', 'fog'],
      ['sky', 'fog'],
    ]);
  });

  it('tells which assets did not get it, and can leave the files themselves alone', async () => {
    const page = stage([photo('a.jpg'), photo('b.jpg'), photo('c.jpg', {}, { detailsLoaded: false })]);
    const keys = ['a.jpg', 'b.jpg', 'c.jpg'].map(keyOf);
    // `changeAssets` resolves while the saves are still open, and `failed` only when they are
    // settled. The answers therefore have to be given between the two awaits. c.jpg fails without
    // a save, since the library cannot read it.
    const { failed } = await page.changeAssets(keys, (_, key) => ({ title: key }));
    page.answerAll({ ok: false });
    expect([...(await failed)].sort()).toEqual(keys);

    page.api.saveAssetState.mockResolvedValueOnce(false);
    // `inLibraryOnly` goes through `saveAssetState`, where a plain false counts as a failure. The
    // count of metadata saves stays at the two from before.
    const stored = await page.changeAssets(keys.slice(0, 2), () => ({ title: 'Stored' }), { inLibraryOnly: true });
    expect([...(await stored.failed)]).toEqual(['/p/a.jpg']);
    expect([page.sent.length, page.api.saveAssetState.mock.calls.length]).toEqual([2, 2]);
  });

  // Undo compares each asset with what the change gave it. a.jpg says 'Bergen' by now and is left
  // alone. b.jpg still says 'Oslo', but is no longer in the gallery, so its record comes from the
  // library.
  it('is undone where it still stands, also after the folder was left', async () => {
    const page = stage([photo('a.jpg', { location: 'Rome' }), photo('b.jpg')], [photo('b.jpg', { location: 'Oslo' })]);
    const { undo } = await page.changeAssets([keyOf('a.jpg'), keyOf('b.jpg')], () => ({ location: 'Oslo' }));
    const [first] = page.state.assets.items as [AssetRecord];
    page.records.edit(first, () => ({ location: 'Bergen' }));
    page.state.assets.items = [first];
    page.answerAll();
    expect((await undo()).keys).toEqual(['/p/b.jpg']);
    expect(page.sent.at(-1)).toMatchObject({ path: '/p/b.jpg', metadata: {} });
    expect(first.metadata?.location).toBe('Bergen');
  });

  it('is sent when the page closes before the details have come, also of a folder that was left', async () => {
    const page = stage([photo('a.jpg', {}, { detailsLoaded: false })], [photo('a.jpg', { title: 'Old' })]);
    const changing = page.changeAssets([keyOf('a.jpg')], () => ({ title: 'New' }));
    page.state.assets.items = [];
    // Has to come before `sendLastSaves`: it makes the waiting change in the record that has no
    // details, and only then is there an unsent edit to send.
    page.changeUnread();
    page.sendLastSaves(() => {});
    expect(page.sent).toMatchObject([{ path: '/p/a.jpg', detailsLoaded: false, metadata: { title: 'New' } }]);
    // Lets the read that is still under way end inside this test.
    await changing;
  });

  // Three changes meet in one unread asset, and each field is settled by itself. The typed title
  // beats the earlier change to all, the later change to all gives the description, and 'fog' is
  // added to the typed keywords instead of replacing them.
  it('leaves alone what was typed for one of them while its details were being read', async () => {
    const items = [photo('a.jpg', {}, { detailsLoaded: false })];
    const page = stage(items, [photo('a.jpg', { title: 'Old', description: 'Old' })]);
    const forAll = (asset: AssetRecord) => ({ title: 'All', description: 'All', ...addFog(asset) });
    const changes = [page.changeAssets([keyOf('a.jpg')], forAll)];
    page.records.edit(items[0] as AssetRecord, () => ({ title: 'Own', keywords: ['own'] }));
    changes.push(page.changeAssets([keyOf('a.jpg')], () => ({ description: 'Last' })));
    await Promise.all(changes);
    const words = { title: 'Own', description: 'Last', keywords: ['own', 'fog'] };
    expect(page.sent.at(-1)?.metadata).toMatchObject(words);
  });

  it('counts more than a default that an asset got while its details were being read', async () => {
    const page = stage([photo('a.jpg', {}, { detailsLoaded: false })], [photo('a.jpg')]);
    const changing = page.changeAssets([keyOf('a.jpg')], () => ({ copyright: 'Typed' }));
    page.state.assets.items = [photo('a.jpg')];
    void page.changeAssets([keyOf('a.jpg')], ({ metadata }) => (metadata?.copyright ? null : { copyright: 'Usual' }), {
      isDefault: true,
    });
    await changing;
    expect(page.sent.at(-1)?.metadata?.copyright).toBe('Typed');
  });

  // Typed words are kept from before and after the move: the location under the old name, the
  // title under the new one. The waiting change must know of both, and so may not put 'All' over
  // 'Own'.
  it('leaves alone what was typed for one of them at the place to which it was moved meanwhile', async () => {
    const asset = photo('a.jpg', {}, { detailsLoaded: false });
    const page = stage([asset]);
    page.api.inspectAsset.mockResolvedValueOnce(photo('moved/a.jpg', { title: 'Old' }));
    const changing = page.changeAssets([keyOf('a.jpg')], () => ({ title: 'All' }));
    page.records.edit(asset, () => ({ location: 'Rome' }));
    const moved = photo('moved/a.jpg', {}, { detailsLoaded: false });
    page.state.assets.items = [moved];
    page.move(keyOf('a.jpg'), keyOf('moved/a.jpg'));
    page.records.edit(moved, () => ({ title: 'Own' }));
    await changing;
    expect(moved.metadata).toMatchObject({ title: 'Own', location: 'Rome' });
  });

  it('is undone also where the files have been moved since', async () => {
    const page = stage([photo('a.jpg', { title: 'Old' })]);
    const { undo } = await page.changeAssets([keyOf('a.jpg')], () => ({ title: 'New' }));
    page.answerAll();
    page.state.assets.items = [];
    // Undo still knows the file by its old key, and the library answers with the path it has now.
    // The title there is the 'New' that the change gave, so 'Old' is put back and sent to the new
    // path.
    page.api.inspectAsset.mockResolvedValueOnce(photo('moved/a.jpg', { title: 'New' }));
    await undo();
    expect(page.sent.at(-1)).toMatchObject({ path: '/p/moved/a.jpg', metadata: { title: 'Old' } });
  });

  it('is sent whole when the page closes, also of a folder that was left', () => {
    let now = 0;
    // Each look at the clock is 10 ms later than the last, so the change seems slow and does not
    // send all three assets in one go. The rest must still be waiting when the page closes.
    const clock = vi.spyOn(performance, 'now').mockImplementation(() => (now += 10));
    const names = ['a.jpg', 'b.jpg', 'c.jpg'];
    const page = stage(names.map((name) => photo(name)));
    void page.changeAssets(names.map(keyOf), () => ({ title: 'X' }));
    clock.mockRestore();
    // One that is under way may fail when nobody is left to send it again.
    expect(page.sent.splice(0).length).toBeLessThan(3);
    page.state.assets.items = [];
    // Sends all three, also those already sent above: their saves have no answer yet, and `recall`
    // counts them as unsent again.
    page.sendLastSaves(() => {});
    expect(page.sent.map(({ name, metadata }) => `${name}: ${metadata?.title}`).sort()).toEqual(
      names.map((name) => `${name}: X`),
    );
    // It may have stayed open after all.
    const later = photo('d.jpg', { title: 'Y' });
    void page.persistAssetMetadata(later);
    // Saving works again because `isGathering` is reset after the last edits are gathered. The
    // bridge gets the record itself, not a copy.
    expect(page.api.saveAssetMetadata.mock.lastCall?.[0]).toBe(later);
  });

  // Two saves are refused and one file cannot be read. Both kinds of failure are gathered into a
  // single message with the count of 3.
  it('tells of failures once', async () => {
    const page = stage([photo('a.jpg'), photo('b.jpg'), photo('c.jpg', {}, { detailsLoaded: false })]);
    await page.changeAssets(['a.jpg', 'b.jpg', 'c.jpg'].map(keyOf), () => ({ title: 'X' }));
    page.answerAll({ ok: false, error: 'Disk full' });
    await vi.waitFor(() => expect(page.messages).toHaveLength(1));
    expect(page.messages[0]).toContain('Metadata save failed for 3 files.');
  });
});

// The updates come while the gallery is empty and are kept by path. Revisions decide when the
// records arrive with revision 5: the update with 7 is newer and gives 'New', the one with 3 is
// older and is dropped.
it('what was told of a photo before its record came is not lost', () => {
  const items: AssetRecord[] = [];
  const records = createPageRecords(createAssetLookup({ assets: { items, missing: new Set() } }));
  records.applyMetadataUpdate({ path: '/p/a.jpg', metadata: { title: 'New' }, revision: 7 });
  records.applyMetadataUpdate({ path: '/p/b.jpg', metadata: { title: 'Old' }, revision: 3 });
  const take = (path: string) => records.take({ ...assetAt(path), metadata: { title: 'As sent' }, revision: 5 });
  expect([take('/p/a.jpg'), take('/p/b.jpg')].map(({ metadata }) => metadata?.title)).toEqual(['New', 'As sent']);
});
