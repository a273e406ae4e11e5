import type { AssetRecord, FileMove } from '../../../../shared/records/asset.ts';
import type { InspectorSelection } from '../../../../shared/records/window.ts';
import { itemsOf } from '../../../../shared/rules/text.ts';
import type { WorkspaceContext } from '../../../runtime/context.ts';
import { type AssetIndex, pathKey } from '../../../runtime/keys.ts';
import { activeAsset } from '../../../state/selected-assets.ts';
import type { FolderLibrary } from '../../folders/types.ts';
import type { MetadataController } from '../../metadata/types.ts';
import { placesOf } from '../../selection/asset-places.ts';
import type { SelectionController } from '../../selection/types.ts';
import { holdKeysWhileFollowing } from './held-keys.ts';
import { agreeOnSelection } from './selection-message.ts';
import { createTypingStop } from './typing-on.ts';

export interface SelectionExchangeDependencies
  extends Pick<SelectionController, 'applyPendingInspectorSelection' | 'syncInspectorSelectionUI'>,
    Pick<FolderLibrary, 'selectTreeFolder'>,
    Pick<MetadataController, 'take' | 'followRename'> {
  readonly inspectorPopout: boolean;
  markInspectorReadyWhenInitialized(): void;
}

/** A selection as it came, with everything unusable left out. */
interface Received {
  active: string;
  paths: string[];
  directory: string | null;
  records: AssetRecord[];
  renamed: FileMove | undefined;
}

/** Follows the other window: the detached inspector shows what the gallery selects, and its keys move the gallery. */
export function connectSelectionExchange(context: WorkspaceContext, deps: SelectionExchangeDependencies): void {
  const { actions, api, state } = context;
  const follow = deps.inspectorPopout ? followGallery(context, deps) : followInspector(context, deps);

  api.onInspectorSelection((message) => {
    const received = readSelection(message);
    if (received) follow(received);
  });
  api.onInspectorClosed(() => {
    document.body.classList.remove('inspector-detached');
    actions.renderInspector();
  });
  api.onGalleryNavigation((key) => {
    const { index } = state.selection;
    // Navigation takes such a press for the inspector's own, whatever keys the user has chosen for it.
    document.dispatchEvent(new KeyboardEvent('keydown', { key, metaKey: true, bubbles: true, cancelable: true }));
    if (index !== state.selection.index) return;
    // There is no other asset in that direction: the inspector waits for an answer all the same.
    state.inspector.agreedSelection = null;
    actions.renderInspector();
  });
}

function readSelection(message: InspectorSelection | string): Received | null {
  const selection: Partial<InspectorSelection> = typeof message === 'string' ? { sourcePath: message } : message;
  const { sourcePath: active, directory, selectedPaths, selectedAssets, renamed } = selection;
  if (!active) return null;
  const paths = Array.isArray(selectedPaths) ? selectedPaths.filter((path) => typeof path === 'string') : [active];
  const records = itemsOf(selectedAssets).filter((asset): asset is AssetRecord => hasPath(asset));
  return { active, paths, directory: directory || null, records, renamed };
}

function hasPath(asset: unknown): boolean {
  return typeof asset === 'object' && asset !== null && typeof Reflect.get(asset, 'path') === 'string';
}

/** In the detached window: its list holds exactly the selected assets. */
function followGallery({ actions, state }: WorkspaceContext, deps: SelectionExchangeDependencies) {
  const { assets, inspector, workspace } = state;
  const releaseKeys = holdKeysWhileFollowing(state);
  const stopTyping = createTypingStop();

  return ({ active, paths, directory, records }: Received): void => {
    const isOtherAsset = activeAsset(state)?.path !== active;
    if (isOtherAsset && !inspector.awaitsGallery) stopTyping();
    const selected = [...new Set([...paths, active])];
    Object.assign(inspector, {
      detachedActiveInspectorPath: active,
      detachedInspectorSelectionPaths: selected,
      pendingInspectorPath: active,
      pendingInspectorPaths: selected,
    });
    if (records.length === 0 && directory && directory !== workspace.currentDirectory) {
      void deps.selectTreeFolder(directory, false);
      return;
    }
    if (records.length > 0) {
      assets.items = [...new Set(records.map((record) => deps.take(record)))];
      if (directory) workspace.currentDirectory = directory;
      Object.assign(inspector, { inspectorContentReady: true, inspectorStartupScanComplete: true });
    }
    deps.applyPendingInspectorSelection();
    agreeOnSelection(state);
    actions.renderInspector();
    deps.markInspectorReadyWhenInitialized();
    releaseKeys();
  };
}

/** In the workspace window. */
function followInspector({ actions, state }: WorkspaceContext, deps: SelectionExchangeDependencies) {
  const { assets, selection, workspace } = state;
  let lookedFor = '';

  /**
   * A file of this folder that the gallery does not know has a new name; once is enough to look for it. The
   * "To revise" view hears of new names by itself.
   */
  function readFolderAgain({ active, directory }: Received): void {
    const { currentDirectory, showingToRevise } = workspace;
    if (lookedFor === active || showingToRevise) return;
    lookedFor = active;
    if (currentDirectory && directory === currentDirectory && folderOf(active) === currentDirectory) {
      void deps.selectTreeFolder(currentDirectory, false, true, new Set([active]));
    }
  }

  return (received: Received): void => {
    if (received.renamed) {
      void deps.followRename(received.renamed);
      return;
    }
    const found = placesOf(assets.items, [...received.paths, received.active]);
    const index = found.get(pathKey(received.active));
    if (index === undefined) {
      readFolderAgain(received);
      return;
    }
    const indexes = new Set(received.paths.flatMap((path) => found.get(pathKey(path)) ?? [])).add(index);
    if (index === selection.index && isSameSet(indexes, selection.indexes)) return;
    Object.assign(selection, { index, indexes, anchor: index });
    deps.syncInspectorSelectionUI(index, indexes);
    actions.renderInspector();
  };
}

function isSameSet(one: ReadonlySet<AssetIndex>, other: ReadonlySet<AssetIndex>): boolean {
  return one.size === other.size && [...one].every((index) => other.has(index));
}

function folderOf(path: string): string {
  return path.slice(0, Math.max(path.lastIndexOf('/'), path.lastIndexOf('\\')));
}
