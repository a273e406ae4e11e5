/*
 * Subscribes to the scan reports of the api and carries them into the workspace state, the folder
 * tree and the gallery's texts. Progress, counts and asset batches pass only if they carry the
 * active request's id; silent audio is matched by path instead. Batches go to the collector from
 * `createScanBatches`, which is told to finish when the scan completes or fails. Stage texts and
 * batches share one clock, `lastNews`, so that the subtitle stays readable.
 */
import type { ScanCount, ScanProgress, ScanStage } from '../../../shared/records/folder.ts';
import { ui } from '../../../shared/ui.ts';
import { afterNextFrame } from '../../runtime/after-frame.ts';
import type { WorkspaceContext } from '../../runtime/context.ts';
import type { ScanEventsDependencies } from '../gallery/dependencies.ts';
import { showFolderNotice } from '../gallery/folder-notice.ts';
import { createScanBatches } from './scan-batches.ts';

/** Several stages run side by side and report many times a second: nobody could read that. */
const READABLE_MS = 1000;

/** Turns what a running folder scan reports into what the user sees while the folder loads. */
export function createScanEvents(context: WorkspaceContext, deps: ScanEventsDependencies): void {
  const { api, state, actions } = context;
  const { scan, workspace } = state;
  const batches = createScanBatches(context, deps);
  let lastNews = 0;
  // Reports of an earlier request can still arrive once another scan has become the active one.
  const isCurrent = ({ requestId }: { requestId: string }) => requestId === scan.activeScanRequest;

  api.onVideoAudioSilent(({ path }) => noteSilence(path));
  api.onScanProgress((progress) => {
    if (isCurrent(progress)) showProgress(progress);
  });
  api.onScanCount((count) => {
    if (isCurrent(count) && Number.isFinite(count.count)) showCount(count);
  });
  api.onScanAssets((batch) => {
    if (!isCurrent(batch) || batch.assets.length === 0) return;
    // A batch counts as news too: after one at 5000 ms, a stage report at 5600 ms leaves the
    // subtitle alone, and one at 6000 ms is written.
    lastNews = performance.now();
    batches.take(batch);
  });

  function showProgress(progress: ScanProgress): void {
    if (progress.stage === 'complete') complete();
    else if (progress.stage === 'failed') fail();
    else showStage(progress);
  }

  function complete(): void {
    // Comes first, so that the last batches and the drawing below already find `scanComplete` set.
    finishScan();
    state.paging.showMoreWaitingForScan = false;
    batches.finish();
    actions.renderGrid();
    // After a frame: writing out the paths of a large folder takes as long as drawing it.
    afterNextFrame(() => {
      // Another scan may have begun before this frame, and the list would then be incomplete.
      if (!scan.scanComplete) return;
      const paths = state.assets.items.map(({ path }) => path).filter(Boolean);
      void api.prewarmThumbnails(paths).catch(() => {});
    });
  }

  function fail(): void {
    finishScan();
    batches.finish();
    deps.endFolderLoading();
    showFolderNotice(context, ui('Unable to load folder'));
    actions.renderGrid();
  }

  function finishScan(): void {
    scan.scanComplete = true;
    if (!deps.inspectorPopout) return;
    state.inspector.inspectorStartupScanComplete = true;
    deps.markInspectorReadyWhenInitialized();
  }

  function showStage({ stage, completed, total }: ScanProgress): void {
    const isWaiting = !scan.scanHasVisibleAssets;
    if (isWaiting && deps.folderLoading.hidden) deps.beginFolderLoading();
    const text = stageText(stage, total === null ? String(completed) : `${completed} / ${total}`);
    const place = isWaiting ? deps.folderLoading.querySelector('p') : document.getElementById('folder-subtitle');
    const now = performance.now();
    // While nothing is visible yet, every report is written; the pause protects only the subtitle.
    // A skipped report leaves `lastNews` as it was, so it does not prolong the wait.
    if (!place || (!isWaiting && now - lastNews < READABLE_MS)) return;
    place.textContent = text;
    lastNews = now;
  }

  function showCount({ directory, count }: ScanCount): void {
    workspace.folderAssetCounts.set(directory, count);
    for (const button of deps.folderTree?.querySelectorAll<HTMLElement>('[data-folder-path]') ?? []) {
      // Comparing the value needs no escaping, which a selector built from a path with quotes or
      // backslashes would.
      const badge = button.dataset.folderPath === directory ? button.querySelector('.folder-count') : null;
      if (badge) badge.textContent = String(count);
    }
    const subtitle = document.getElementById('folder-subtitle');
    // A count for another directory changes only the stored number and that folder's badge.
    if (subtitle && directory === workspace.currentDirectory) {
      subtitle.textContent = ui`${count} assets · Finding metadata and previews`;
    }
  }

  function noteSilence(path: string): void {
    const { items } = state.assets;
    const asset = items.find((item) => item.path === path);
    if (!asset) return;
    asset.technical = { ...asset.technical, audioSilent: true };
    deps.refreshDrawnAsset(asset);
  }
}

function stageText(stage: ScanStage, count: string): string {
  switch (stage) {
    case 'discovering':
      return ui`Finding assets · ${count}`;
    case 'metadata':
      return ui`Reading metadata · ${count}`;
    case 'technical':
      return ui`Checking technical details · ${count}`;
    case 'database':
      return ui`Loading saved data · ${count}`;
    case 'locations':
      return ui`Finding locations · ${count}`;
    case 'fingerprinting':
      return ui`Matching file fingerprints · ${count}`;
    default:
      return ui`Scanning · ${count}`;
  }
}
