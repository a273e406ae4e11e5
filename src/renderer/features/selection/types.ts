import type { AssetRecord } from '../../../shared/records/asset.ts';
import type { AssetIndex } from '../../runtime/keys.ts';

export type SelectionModifiers = Pick<MouseEvent, 'shiftKey' | 'metaKey' | 'ctrlKey'>;

/** Owns every change of the gallery's selection. */
export interface SelectionController {
  applyAssetSelection(index: AssetIndex, modifiers?: SelectionModifiers): void;
  /** The whole list, also what filters hide and what is not drawn yet. */
  selectAllAssets(): void;
  /** The first one is shown; assets that are not in the list are passed over. */
  selectAssets(chosen: readonly AssetRecord[]): void;
  commitPendingInspectorEditBeforeAssetNavigation(): void;
  startAssetDrag(event: DragEvent, index: AssetIndex): void;
  /** False for a press that comes too soon after the last accepted one; it is swallowed. */
  allowAssetArrowNavigation(event: KeyboardEvent): boolean;
  /** Starts the rubber band; the caller decides whether the press may. */
  startDragSelection(event: PointerEvent): void;
  updateDragSelection(event: PointerEvent): void;
  finishDragSelection(event: PointerEvent): void;
  scrollDragSelection(): void;
  /** Sets the marks on cards and filmstrip and the count; every render and load ends with it. */
  syncInspectorSelectionUI(index: AssetIndex, indexes: ReadonlySet<AssetIndex>): void;
  /** Only the marks, for items that scrolling has drawn: the count stays as it is. */
  markDrawnItems(): void;
  restoreDetachedInspectorSelection(): boolean;
  applyPendingInspectorSelection(): boolean;
}
