// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { assetAt } from '../../../shared/records/asset.fixture.ts';
import type { FolderScanResult } from '../../../shared/records/folder.ts';
import { assetIndex } from '../../runtime/keys.ts';
import { activeAsset } from '../../state/selected-assets.ts';
import { folder, openLibrary } from './folder-library.fixture.ts';
import { isSameOrInside, lastSegment, parentLine } from './folder-paths.ts';

// The parent line names the two nearest folders at most and leaves a drive out: 'D:\Shoot\' has an
// empty one. A root has no segment before it, so 'D:\' is called by its drive and '/' by itself.
test.each([
  ['D:\\Photos\\2024\\Spain\\Madrid', 'Madrid', '2024 / Spain'],
  ['/Volumes/Media/Shoot', 'Shoot', 'Volumes / Media'],
  ['D:\\Shoot\\', 'Shoot', ''],
  ['D:\\', 'D:', ''],
  ['/', '/', ''],
])('%s is called %s, below "%s"', (path, name, parents) => {
  expect([lastSegment(path), parentLine(path)]).toEqual([name, parents]);
});

// 'C:\Photos 2' begins with the same letters as 'C:\Photos', so comparing the bare beginnings
// would wrongly say yes. A separator at the end of the directory makes no difference, and a folder
// counts as inside itself.
test.each([
  ['C:\\Photos\\a.jpg', 'C:\\Photos', true],
  ['C:\\Photos 2\\a.jpg', 'C:\\Photos', false],
  ['C:\\Photos', 'C:\\', true],
  ['/Photos/a.jpg', '/', true],
  ['/Photos', '/Photos/', true],
])('%s inside %s: %s', (path, directory, isInside) => {
  expect(isSameOrInside(path, directory)).toBe(isInside);
});

test('of two folders opened quickly, the second one is shown, whichever answers last', async () => {
  const { api, library, shown, state } = openLibrary([folder('/a'), folder('/b')]);
  // Holds the resolvers in the order of the requests, so that the test can answer the second one
  // first.
  const answers: ((result: FolderScanResult) => void)[] = [];
  api.loadDirectory.mockImplementation(() => new Promise((resolve) => answers.push(resolve)));
  const first = library.selectTreeFolder('/a');
  const second = library.selectTreeFolder('/b');
  answers[1]?.({ directory: '/b', folders: [], assets: [assetAt('/b/1.jpg')] });
  await second;
  // The late answer for '/a' must change neither the photos nor the current directory.
  answers[0]?.({ directory: '/a', folders: [], assets: [assetAt('/a/1.jpg')] });
  await first;
  expect([shown(), state.workspace.currentDirectory]).toEqual([['/b/1.jpg'], '/b']);
  expect(api.cancelDirectoryScan).toHaveBeenCalledWith('1');
  // A folder that was overtaken before its answer came is not stored as the last opened one.
  expect(api.setLastOpenedFolder.mock.calls).toEqual([['/b']]);
});

test('what the user chose while a scan ran stays chosen', async () => {
  const { api, library, selected, state } = openLibrary([folder('/a')]);
  api.loadDirectory.mockImplementation(async () => {
    // The batches that came before the answer.
    state.assets.items = [assetAt('/a/1.jpg'), assetAt('/a/2.jpg')];
    state.scan.scanHasVisibleAssets = true;
    // The selection is kept by index, and index 1 is '2.jpg' among these two photos. The final
    // answer puts '0.jpg' in front, which moves '2.jpg' to index 2. Had the index been kept
    // instead of the photo, '1.jpg' would be selected now.
    Object.assign(state.selection, { index: assetIndex(1), indexes: new Set([assetIndex(1)]) });
    return { directory: '/a', folders: [], assets: ['0', '1', '2'].map((name) => assetAt(`/a/${name}.jpg`)) };
  });
  await library.selectTreeFolder('/a');
  expect(selected()).toEqual(['2.jpg']);
});

test('the answer repeats nothing that the scan has told; what the page lacks all the same is read once more', async () => {
  const { api, library, shown, state } = openLibrary([folder('/a'), folder('/b')]);
  const [told, news] = [assetAt('/a/1.jpg'), assetAt('/a/2.jpg')];
  const order = [news.path, told.path];
  // `assets` holds just what the batches did not bring, while `order` names all paths in their
  // final order. The record of '1.jpg' therefore has to come from the page's own items, and it
  // ends up second.
  api.loadDirectory.mockImplementationOnce(async () => {
    state.assets.items = [told];
    return { directory: '/a', folders: [], assets: [news], order };
  });
  await library.selectTreeFolder('/a');
  expect([shown(), state.assets.items[1]]).toEqual([order, told]);

  // `order` names a photo whose record is neither on the page nor in the answer. That gap causes
  // the second read, and its answer brings the record.
  api.loadDirectory.mockResolvedValueOnce({ directory: '/b', folders: [], assets: [], order: ['/b/1.jpg'] });
  api.loadDirectory.mockResolvedValueOnce({ directory: '/b', folders: [], assets: [assetAt('/b/1.jpg')] });
  await library.selectTreeFolder('/b');
  expect(shown()).toEqual(['/b/1.jpg']);
});

test('whoever goes on while a renamed file’s folder is read again is not taken back to that file', async () => {
  const { files, find, library, selected, state } = openLibrary([folder('/a')]);
  files.set('/a', ['1.jpg', '2.jpg', '3.jpg']);
  await library.selectTreeFolder('/a');
  // One of the pictures cannot be shown.
  find('#asset-grid').innerHTML = '<div class="missing-asset-placeholder"></div>';
  // The set names the file to select. The check stands before the `await` because the file is
  // selected from the photos on the page, while the read is still running.
  const reading = library.selectTreeFolder('/a', false, true, new Set(['/a/2.jpg']));
  expect(selected()).toEqual(['2.jpg']);
  // The user moves on to '3.jpg' in the meantime. The end of the read must respect that and not
  // apply the requested path again.
  Object.assign(state.selection, { index: assetIndex(2), indexes: new Set([assetIndex(2)]) });
  await reading;
  expect(selected()).toEqual(['3.jpg']);
});

test('a photo that the user works on stays while its folder is read again, though its file is gone', async () => {
  const { files, library, selected, shown, state } = openLibrary([folder('/a')]);
  files.set('/a', ['1.jpg', '2.jpg', '3.jpg']);
  await library.selectTreeFolder('/a');
  Object.assign(state.selection, { index: assetIndex(1), indexes: new Set([assetIndex(1)]) });
  // The record itself is kept for comparison below: an equal copy would not do, as changes made to
  // this object would be lost with it.
  const written = activeAsset(state);
  files.set('/a', ['1.jpg', '3.jpg']);
  await library.selectTreeFolder('/a', false, true, new Set(['/a/2.jpg']));
  expect([selected(), activeAsset(state) === written, written?.unavailable]).toEqual([['2.jpg'], true, true]);
  // As soon as another photo is selected, nothing holds '2.jpg' any longer, and the next read
  // leaves it out.
  Object.assign(state.selection, { index: assetIndex(0), indexes: new Set([assetIndex(0)]) });
  await library.selectTreeFolder('/a', false, true, new Set(['/a/1.jpg']));
  expect(shown()).toEqual(['/a/1.jpg', '/a/3.jpg']);
});

test('the focus goes to the photos of an opened folder, unless the user went elsewhere while it was read', async () => {
  const { deps, files, find, library } = openLibrary([folder('/a'), folder('/b'), folder('/c')]);
  files.set('/a', ['1.jpg']).set('/b', ['1.jpg']).set('/c', []);
  // Returns how often the focus was handed over in the whole test, not for this one opening.
  // `goOn` runs after the opening has begun and before its answer is awaited, which is where a
  // user would step in.
  const open = async (path: string, goOn = () => {}) => {
    find(`[data-folder-path="${path}"]`).focus();
    const opening = library.selectTreeFolder(path);
    goOn();
    await opening;
    // The focus may be handed over in a later frame, so the count is taken after one has passed.
    await new Promise(requestAnimationFrame);
    return vi.mocked(deps.focusSelectedAsset).mock.calls.length;
  };
  expect(await open('/a')).toBe(1);
  // The focus has gone to another folder's button meanwhile, so the count stays at 1.
  expect(await open('/b', () => find('[data-folder-path="/c"]').focus())).toBe(1);
  // An empty folder has no photo that could take the focus.
  expect(await open('/c')).toBe(1);
});

test('a folder whose disk is away shows what is remembered, and a click finds it again', async () => {
  // Neither folder is given any files, which makes reading them fail until `files` is filled
  // further down.
  const { api, deps, dot, files, find, library, shown } = openLibrary([folder('/disk/a'), folder('/disk/b')]);
  find('[data-folder-path="/disk/a"]').focus();
  const opening = library.selectTreeFolder('/disk/a');
  // The scan tells of its failure first.
  library.endFolderLoading();
  await opening;
  expect(shown()).toEqual(['/disk/a/remembered.jpg']);
  await vi.waitFor(() => expect(deps.focusSelectedAsset).toHaveBeenCalledOnce());
  expect(find('#folder-subtitle').textContent).toBe('1 saved asset · source folder unavailable');
  // '/disk/b' was never opened: the failure of '/disk/a' is enough to have it checked too.
  await vi.waitFor(() => expect([dot('/disk/a'), dot('/disk/b')]).toEqual(['unavailable', 'unavailable']));

  files.set('/disk/a', ['1.jpg']).set('/disk/b', []);
  await library.selectTreeFolder('/disk/a');
  expect(shown()).toEqual(['/disk/a/1.jpg']);
  // Its neighbour on the same disk is back too.
  await vi.waitFor(() => expect([dot('/disk/a'), dot('/disk/b')]).toEqual(['available', 'available']));
  // '/disk/b' is expected twice over all calls: its return makes a new count necessary.
  const counted = api.countFolderAssets.mock.calls.flatMap(([folders]) => folders.map(({ path }) => path));
  expect(counted.filter((path) => path === '/disk/b')).toHaveLength(2);

  // A folder that is open and fully read is not read again by another click. A placeholder for a
  // missing photo in the grid changes that, as the next lines show.
  api.loadDirectory.mockClear();
  await library.selectTreeFolder('/disk/a');
  expect(api.loadDirectory).not.toHaveBeenCalled();
  // The disk was away for a moment while the user scrolled.
  find('#asset-grid').innerHTML = '<div class="missing-asset-placeholder"></div>';
  await library.selectTreeFolder('/disk/a');
  expect(api.loadDirectory).toHaveBeenCalledOnce();
});

test('a removed folder comes back to its place with its queue entries, its marks and what was open', async () => {
  const opened = openLibrary([folder('/a'), folder('/b', folder('/b/1')), folder('/c')]);
  const { files, library, mark, preferences, selected, shown, state } = opened;
  const { workspace } = state;
  files.set('/b/1', ['1.jpg', '2.jpg']);
  // The entries of '/b' stand on both sides of '/c', so that undoing has to put each back at its
  // own place; adding them at the end would give another order.
  workspace.workingFolders = [folder('/b'), folder('/c'), folder('/b/1')];
  mark('/b/1/2.jpg', '/c/x.jpg');
  // The open folder lies below the one that is removed, so the removal has to empty the gallery as
  // well.
  await library.selectTreeFolder('/b/1', false, false, new Set(['/b/1/2.jpg']));

  await library.removeFolderFromLibrary('/b');
  const paths = (folders: { path: string }[]) => folders.map(({ path }) => path);
  expect([paths(workspace.addedFolders), paths(workspace.workingFolders)]).toEqual([['/a', '/c'], ['/c']]);
  // The scan counts as complete although no folder is open, so nothing seems to be loading still.
  expect([shown(), workspace.currentDirectory, state.scan.scanComplete]).toEqual([[], null, true]);
  expect(preferences.get('toReviseAssetPaths')).toEqual(['/c/x.jpg']);

  await opened.undo();
  expect([paths(workspace.addedFolders), paths(workspace.workingFolders)]).toEqual([
    ['/a', '/b', '/c'],
    ['/b', '/c', '/b/1'],
  ]);
  // Unlike the queue, the marks do not regain their order: the restored one comes after
  // '/c/x.jpg', though it was set first.
  expect(preferences.get('toReviseAssetPaths')).toEqual(['/c/x.jpg', '/b/1/2.jpg']);
  expect([workspace.currentDirectory, shown().length, selected()]).toEqual(['/b/1', 2, ['2.jpg']]);
});

test('of a folder that stands in the library twice, the removed row goes and nothing that belongs to it', async () => {
  const { library, mark, state } = openLibrary([folder('/a', folder('/a/1')), folder('/a/1')]);
  mark('/a/1/x.jpg');
  // The second argument names the parent and so picks the row below '/a', not the one that stands
  // by itself.
  await library.removeFolderFromLibrary('/a/1', '/a');
  expect(state.workspace.addedFolders).toEqual([folder('/a'), folder('/a/1')]);
  // '/a/1' is still in the library through its other row, so the mark on its photo has to stay.
  expect(state.workspace.toRevisePaths.size).toBe(1);
});

test('a new folder that cannot be read leaves the open one open, and its unfinished scan starts over', async () => {
  const { api, dot, files, library, shown, state } = openLibrary([folder('/a')], {
    openDirectory: async () => ({ directory: '/new' }),
  });
  files.set('/a', ['1.jpg']);
  await library.selectTreeFolder('/a');
  await library.openFolder();
  expect([state.workspace.currentDirectory, shown(), state.scan.scanComplete]).toEqual(['/a', ['/a/1.jpg'], true]);
  expect(dot('/new')).toBe('unavailable');
  // One read for '/a' and one for '/new': a completely read folder is kept as it is when the new
  // one fails.
  expect(api.loadDirectory).toHaveBeenCalledTimes(2);

  // With an unfinished scan the photos on the page may be incomplete, so '/a' is read once more
  // after '/new' has failed.
  state.scan.scanComplete = false;
  await library.openFolder();
  expect(api.loadDirectory.mock.calls.map(([directory]) => directory)).toEqual(['/a', '/new', '/new', '/a']);
});

test('choosing a folder that the library has already opens it, and shows it in the tree', async () => {
  const { files, library } = openLibrary([folder('/a', folder('/a/b', folder('/a/b/c')))], {
    openDirectory: async () => ({ directory: '/a/b/c' }),
  });
  files.set('/a/b/c', ['1.jpg']);
  await library.openFolder();
  const names = [...document.querySelectorAll('.folder-name')].map(({ textContent }) => textContent);
  // All three names are there only if both '/a' and '/a/b' were expanded. A fourth would mean that
  // the folder had been added a second time.
  expect(names).toEqual(['a', 'b', 'c']);
});

test('a list that could not be stored is kept, said, and carried by the next store', async () => {
  const { api, deps, library, state } = openLibrary([folder('/a'), folder('/b')]);
  // Only the first store fails; the mock's usual answer is back for the second.
  api.setWorkingFolders.mockRejectedValueOnce(new Error('disk full'));
  library.setFolderFavorite(folder('/a'));
  await vi.waitFor(() => expect(deps.showMoveToast).toHaveBeenCalled());
  library.setFolderFavorite(folder('/b'));
  // The whole list is sent with each store, not just the change, which is how '/a' gets there
  // after all.
  const stored = api.setWorkingFolders.mock.lastCall?.[0];
  expect(stored?.map(({ path }) => path)).toEqual(['/a', '/b']);
  expect(state.workspace.workingFolders).toHaveLength(2);
});

test('a folder that the user may not read says so, and shows its known photos', async () => {
  const { api, find, library, shown } = openLibrary([folder('/a')]);
  // The folder is there but locked. Its remembered photos appear as for an absent disk, and the
  // subtitle gives the other reason.
  api.checkAvailability.mockImplementation(async (folders) =>
    folders.map(({ path }) => ({ path, available: true, isLocked: true })),
  );
  await library.selectTreeFolder('/a');
  expect(shown()).toEqual(['/a/remembered.jpg']);
  expect(find('#folder-subtitle').textContent).toBe('1 saved asset · you may not read this folder');
});
