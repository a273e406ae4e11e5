import { createFoldersController } from '../features/folders/folders-controller.ts';
import { createMoveConfirmation } from '../features/folders/move-confirmation.ts';
import { createToReviseQueue } from '../features/folders/to-revise-queue.ts';
import { createRowRegrouper } from '../features/gallery/cards/row-regrouper.ts';
import { createGalleryController } from '../features/gallery/gallery-controller.ts';
import { createViewControls } from '../features/gallery/view-controls.ts';
import { createFolderCheck } from '../features/insights/folder-check.ts';
import { offerInsightsImport } from '../features/insights/insights-import.ts';
import { createInspectorSync } from '../features/inspector/second-window/inspector-sync.ts';
import { limitUndo } from '../features/metadata/form/undo-limit.ts';
import { createMetadataController } from '../features/metadata/metadata-controller.ts';
import { createScanEvents } from '../features/records/scan-events.ts';
import { createUndoableChanges } from '../features/records/undoable-changes.ts';
import { createAssetInput } from '../features/selection/asset-input.ts';
import { createSelectionController } from '../features/selection/selection-controller.ts';
import { createLayoutPreferences } from '../features/settings/layout-preferences.ts';
import { escapeHtml, readableSize } from '../runtime/asset-facts.ts';
import type { WorkspaceContext } from '../runtime/context.ts';
import { createToasts } from '../runtime/toasts.ts';
import { defineActions } from './define-actions.ts';
import { watchGalleryWidth } from './gallery-width.ts';
import { watchInspectorEdits } from './inspector-edits.ts';
import { connectInspectorNavigation } from './inspector-navigation.ts';
import { connectInspectorTabs } from './inspector-tabs.ts';
import { createLiveParts } from './live-parts.ts';
import { findPageElements } from './page-elements.ts';
import { watchPlayback } from './playback-progress.ts';
import { returnFocusToButtons } from './returned-focus.ts';
import { connectSearchField } from './search-field.ts';
import type { ShellParts } from './shell-parts.ts';
import { startAgencies } from './start-agencies.ts';
import { restoreWorkspace } from './startup-restore.ts';
import { startWindowMode } from './window-mode.ts';

/** Puts the page together in one run. Each part reaches all others, also those created later, through `live`. */
export function initialize(context: WorkspaceContext): void {
  const { actions, api } = context;
  const { live, add } = createLiveParts<ShellParts>();
  context.bindings = live;
  const page = add(findPageElements());
  const toasts = add(createToasts());
  context.extensions.ferlaneNotify = toasts.showMoveToast;
  add({ escapeHtml, readableSize, thumbnailQueue: [] });
  const { inspectorPopout } = add(startWindowMode(context));
  add({ checkFolderStatuses: createFolderCheck(context, { ...toasts, inspectorPopout }) });
  offerInsightsImport(context);
  add(startAgencies(context));

  add(createGalleryController(context, live));
  add(createSelectionController(context, live));
  add(createMetadataController(context, live));
  add(createUndoableChanges(context));
  add(createFoldersController(context, live));
  defineActions(context, live);

  watchPlayback(context, live);
  createScanEvents(context, live);
  live.followFolder();
  createViewControls(context, live);
  watchGalleryWidth(live, createRowRegrouper({ grid: page.grid, regroup: () => actions.renderGrid() }));
  watchInspectorEdits(context, page.metadataPanel, live);
  limitUndo(context.state, page.inspector);
  connectInspectorNavigation(context, live);
  returnFocusToButtons();
  connectInspectorTabs(page.inspector, () => actions.renderAgencies());
  createAssetInput(context, live);
  add(createInspectorSync(context, live));
  createToReviseQueue(context, live);
  add(createMoveConfirmation(context, live));
  add(createLayoutPreferences(context, page.shell, page.workspace));

  for (const button of page.addFolder) button.addEventListener('click', () => void live.openFolder());
  api.onOpenRequested(() => void live.openFolder());
  connectSearchField(context, page);
  context.extensions.applyGeneratedMetadataToAsset = (asset, result) =>
    live.applyGeneratedMetadataToAsset(asset, result);
  context.extensions.ferlaneRemapToReviseAssetPaths = (moves) => live.remapToReviseAssetPaths(moves);

  context.startup = restoreWorkspace(context, live);
  actions.renderGrid();
  actions.renderInspector();
  actions.renderAgencies();
}
