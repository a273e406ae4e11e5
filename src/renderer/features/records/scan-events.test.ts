// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import type { WorkspaceApi } from '../../../shared/bridge/workspace.ts';
import type { AssetRecord } from '../../../shared/records/asset.ts';
import type { ScanStage } from '../../../shared/records/folder.ts';
import { assetIndex } from '../../runtime/keys.ts';
import { createFolderTitles } from '../folders/folder-titles.ts';
import type { ScanEventsDependencies } from '../gallery/dependencies.ts';
import { assetNamed, openGallery } from '../gallery/gallery.fixture.ts';
import { createScanEvents } from './scan-events.ts';

/** A gallery that listens to scan "1", and the main process's side of it. */
function openScan(assets: AssetRecord[] = []) {
  const listeners: Record<string, (event: unknown) => void> = {};
  const listen = (name: string) => (listener: unknown) => {
    listeners[name] = listener as (event: unknown) => void;
    return () => {};
  };
  const prewarmThumbnails = vi.fn(async () => null);
  const names = ['onVideoAudioSilent', 'onScanProgress', 'onScanCount', 'onScanAssets', 'onMetadataUpdated'];
  const page = openGallery(assets, {
    prewarmThumbnails,
    ...(Object.fromEntries(names.map((name) => [name, listen(name)])) as Partial<WorkspaceApi>),
  });
  const folderLoading = document.createElement('div');
  folderLoading.innerHTML = '<p></p>';
  folderLoading.hidden = true;
  const deps: ScanEventsDependencies = {
    ...page.gallery,
    take: page.records.take,
    grid: page.grid,
    folderLoading,
    folderTree: null,
    inspectorPopout: false,
    beginFolderLoading: vi.fn(() => {
      folderLoading.hidden = false;
    }),
    endFolderLoading: vi.fn(() => {
      folderLoading.hidden = true;
    }),
    showDirectoryTitle: createFolderTitles(page.context, { $: page.find }).showDirectoryTitle,
    showFolderCounts: vi.fn(),
    applyPendingInspectorSelection: () => false,
    restoreDetachedInspectorSelection: () => false,
    syncInspectorSelectionUI: vi.fn(),
    markInspectorReadyWhenInitialized: vi.fn(),
  };
  Object.assign(page.state.scan, { activeScanRequest: '1', scanComplete: false, scanHasVisibleAssets: false });
  createScanEvents(page.context, deps);
  const scan = { directory: '/Photos', requestId: '1' };
  return {
    ...page,
    folderLoading,
    prewarmThumbnails,
    tell: (name: string, event: unknown) => listeners[name]?.(event),
    found: (batch: AssetRecord[], more = {}) => listeners.onScanAssets?.({ ...scan, assets: batch, ...more }),
    progress: (stage: ScanStage, completed = 0, total: number | null = null) =>
      listeners.onScanProgress?.({ ...scan, stage, completed, total }),
    header: () => page.find('#folder-subtitle').textContent,
  };
}

test('The header counts what is found, and tells of the stages only when nothing new comes', () => {
  vi.useFakeTimers();
  const { found, header, progress } = openScan();
  found([assetNamed('a.jpg')]);
  vi.advanceTimersByTime(500);
  progress('fingerprinting', 3, 400);
  expect(header()).toBe('Finding assets · 1 found');
  vi.advanceTimersByTime(500);
  progress('metadata', 24, 400);
  progress('fingerprinting', 4, 400);
  expect(header()).toBe('Reading metadata · 24 / 400');
  vi.useRealTimers();
});

test('A file that is added while a filter hides it counts among the hidden ones', () => {
  vi.useFakeTimers();
  const { found, gallery, header, progress, state } = openScan();
  found([assetNamed('a.jpg'), assetNamed('b.mp4')]);
  progress('complete', 2, 2);
  state.workspace.filterKinds = new Set(['video']);
  gallery.renderGrid();
  vi.advanceTimersByTime(1000);
  found([assetNamed('c.jpg')]);
  vi.advanceTimersByTime(1000);
  expect(header()).toBe('1 / 3 assets match');
  vi.useRealTimers();
});

test('The first files replace another folder, later details complete them in place', () => {
  const { found, state, names, cards, folderLoading, progress } = openScan([assetNamed('other.jpg')]);
  state.workspace.currentDirectory = '/Other';
  state.workspace.showingToRevise = true;
  progress('discovering', 24, 100);
  expect(folderLoading.textContent).toBe('Finding assets · 24 / 100');
  found([assetNamed('a.jpg', { detailsLoaded: false, technical: {} }), assetNamed('b.mp4')]);
  expect(folderLoading.hidden).toBe(true);
  expect(names()).toEqual(['a.jpg', 'b.mp4']);
  expect(state.workspace).toMatchObject({ currentDirectory: '/Photos', showingToRevise: false });

  const drawn = cards();
  found([
    assetNamed('b.mp4', { technical: { hasAudio: true, width: 100, height: 100 }, metadata: { title: 'Waves' } }),
  ]);
  expect(cards()).toEqual(drawn);
  expect(drawn[1]?.querySelector('.asset-tag')?.textContent).toBe('VIDEO\nAUDIO');
  expect(drawn[1]?.querySelector('.asset-delivery')?.textContent).toBe('Waves');
});

test('A file whose disk is back is there as soon as the scan finds it', () => {
  const { found, state } = openScan([assetNamed('a.jpg', { unavailable: true, url: '' })]);
  found([assetNamed('a.jpg')]);
  expect(state.assets.items).toEqual([{ ...assetNamed('a.jpg'), metadata: {} }]);
});

test('A damaged photo that is copied here anew is no longer damaged once it has been read', () => {
  const { found, state } = openScan([assetNamed('a.jpg', { technical: { width: 600, isCut: true, isDamaged: true } })]);
  const marks = () =>
    state.assets.items.map(({ technical }) => [technical?.width, technical?.isCut, technical?.isDamaged]);
  found([assetNamed('a.jpg', { size: 9, detailsLoaded: false, technical: {} })]);
  expect(marks()).toEqual([[600, true, true]]);
  found([assetNamed('a.jpg', { size: 9, technical: {} })]);
  expect(marks()).toEqual([[600, undefined, undefined]]);
});

test('Whoever selects the whole folder while it is read has what comes later too, until something else is selected', () => {
  const { found, state } = openScan();
  found([assetNamed('a.jpg'), assetNamed('b.jpg')]);
  const all = new Set([assetIndex(0), assetIndex(1)]);
  Object.assign(state.selection, { indexes: all, everything: all });
  found([assetNamed('c.jpg')]);
  expect([...state.selection.indexes]).toEqual([0, 1, 2]);
  state.selection.indexes = new Set([assetIndex(1)]);
  found([assetNamed('d.jpg')]);
  expect([...state.selection.indexes]).toEqual([1]);
});

test('Another scan’s events count for nothing', () => {
  const { found, tell, state } = openScan([assetNamed('a.jpg')]);
  found([assetNamed('b.jpg')], { requestId: '0' });
  tell('onScanProgress', { directory: '/Photos', requestId: '0', stage: 'complete', completed: 1, total: 1 });
  expect(state.assets.items).toHaveLength(1);
  expect(state.scan.scanComplete).toBe(false);
});

test('Words typed during a scan outlive its later batches, but not another file at the same path', () => {
  const { found, state, records } = openScan();
  const title = () => state.assets.items[0]?.metadata?.title;
  const fromFile = assetNamed('a.jpg', { metadata: { title: 'From the file' }, revision: 1 });
  found([fromFile]);
  const [asset] = state.assets.items as [AssetRecord];
  records.edit(asset, () => ({ title: 'Typed' }));
  const { saveId } = records.send(asset);
  records.applyMetadataUpdate({ path: asset.path, metadata: { title: 'Typed' }, revision: 3, saveId });
  found([{ ...fromFile, revision: 2 }]);
  expect(title()).toBe('Typed');

  found([assetNamed('a.jpg', { replaced: true, metadata: { title: 'Another file' }, revision: 4 })]);
  expect(title()).toBe('Another file');
  expect(state.assets.items).toEqual([asset]);
});

test('Statuses told during a scan do not keep its later findings away', () => {
  const { found, state, records } = openScan();
  found([assetNamed('a.jpg', { metadata: {}, revision: 1 })]);
  records.applyMetadataUpdate({ revision: 3, path: '/Photos/a.jpg', delivery: { agencies: { Pond5: 'Online' } } });
  found([assetNamed('a.jpg', { metadata: { location: 'Lagos, Portugal' }, delivery: {}, revision: 2 })]);
  const delivery = { agencies: { Pond5: 'Online' } };
  expect(state.assets.items).toMatchObject([{ metadata: { location: 'Lagos, Portugal' }, delivery }]);
});

test('Assets found while the end of the page waits for them appear by themselves', () => {
  vi.useFakeTimers();
  const { found, state, cards } = openScan();
  const photos = (from: number, count: number) =>
    Array.from({ length: count }, (_, index) => assetNamed(`photo_${from + index}.jpg`));
  found(photos(0, 100));
  expect(cards()).toHaveLength(100);
  state.paging.showMoreWaitingForScan = true;
  found(photos(100, 30));
  vi.advanceTimersByTime(1000);
  expect(cards()).toHaveLength(130);
  vi.useRealTimers();
});

test('A finished scan has its thumbnails made in the background; a failed one says so', async () => {
  const { found, progress, prewarmThumbnails, header, state } = openScan();
  found([assetNamed('a.jpg')]);
  progress('complete', 1, 1);
  expect(header()).toBe('1 / 1 assets match');
  await vi.waitFor(() => expect(prewarmThumbnails).toHaveBeenCalledWith(['/Photos/a.jpg']));
  progress('failed');
  expect(header()).toBe('Unable to load folder');
  expect(state.scan.scanComplete).toBe(true);
});

test('What still waits of one scan never shows up in the next folder, nor over a failure', () => {
  vi.useFakeTimers();
  let time = 0;
  vi.spyOn(performance, 'now').mockImplementation(() => (time += 10));
  const failed = openScan();
  for (const name of ['a.jpg', 'b.jpg']) failed.found([assetNamed(name)]);
  failed.progress('failed');
  vi.advanceTimersByTime(1000);
  expect([failed.header(), failed.names()]).toEqual(['Unable to load folder', ['a.jpg', 'b.jpg']]);

  const left = openScan();
  for (const name of ['a.jpg', 'b.jpg']) left.found([assetNamed(name)]);
  left.state.scan.activeScanRequest = '2';
  left.grid.replaceChildren();
  vi.advanceTimersByTime(1000);
  expect(left.names()).toEqual([]);
  vi.restoreAllMocks();
  vi.useRealTimers();
});

test('A video found to be silent loses its sound mark at once', () => {
  const { found, tell, cards } = openScan();
  found([assetNamed('film.mp4', { technical: { hasAudio: true } })]);
  tell('onVideoAudioSilent', { path: '/Photos/film.mp4' });
  expect(cards()[0]?.querySelector('.asset-tag')?.textContent).toBe('VIDEO');
});
