import type { AssetIndex } from '../../runtime/keys.ts';

export type SelectionModifiers = Pick<MouseEvent, 'shiftKey' | 'metaKey' | 'ctrlKey'>;

/** Owns every change of the gallery's selection. */
export interface SelectionController {
  applyAssetSelection(index: AssetIndex, modifiers?: SelectionModifiers): void;
  commitPendingInspectorEditBeforeAssetNavigation(): void;
  startAssetDrag(event: DragEvent, index: AssetIndex): void;
  allowAssetArrowNavigation(event: KeyboardEvent): boolean;
  updateDragSelection(event: PointerEvent): void;
  finishDragSelection(event: PointerEvent): void;
  scrollDragSelection(): void;
  /** Sets the marks on cards and filmstrip and the count; every render and load ends with it. */
  syncInspectorSelectionUI(index: AssetIndex, indexes: ReadonlySet<AssetIndex>): void;
  restoreDetachedInspectorSelection(): boolean;
  applyPendingInspectorSelection(): boolean;
}
