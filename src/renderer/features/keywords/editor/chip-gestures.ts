/*
 * Connects the delete button, Backspace in the empty entry field and the dragging of chips with
 * edits of the whole selection. All three end in changeKeywords, which passes one edit function
 * and the keys of the assets selected at that moment to `changeWithUndo`. Backspace and dragging
 * first work out which keywords the assets share, so keywords that only some of them have stay
 * untouched. Nothing is connected if the panel or the editor is absent at the start.
 */
import { ui } from '../../../../shared/ui.ts';
import type { WorkspaceContext } from '../../../runtime/context.ts';
import { assetKey } from '../../../runtime/keys.ts';
import { selectedAssets } from '../../../state/selected-assets.ts';
import { sharedKeywords } from '../../inspector/selection/shared-keywords.ts';
import { keywordsOf, withoutKeyword } from '../../metadata/keywords/keyword-list.ts';
import { movedBeside, watchChipDrags } from './chip-drag.ts';

/** Deletes, removes and reorders keywords of all selected assets at once. */
export function initialize(context: WorkspaceContext): void {
  const panel = document.getElementById('metadata-panel');
  const host = document.getElementById('keyword-editor');
  if (!panel || !host) return;

  // The edit gets each asset's own list. The notice counts the selected assets, including those
  // whose list was empty already.
  function changeKeywords(edit: (keywords: string[]) => string[], notice: (assets: number) => string): void {
    const keys = selectedAssets(context.state).map(assetKey);
    void context.bindings.changeWithUndo(
      keys,
      (asset) => ({ keywords: edit(keywordsOf(asset)) }),
      () => notice(keys.length),
    );
  }

  const focusEntry = () => host.querySelector<HTMLElement>('.add-keyword')?.focus();

  function deleteAll(): void {
    changeKeywords(() => [], deletedNotice);
    focusEntry();
  }

  function removeLastKeyword(): void {
    // Last in the order of the first asset; without a shared keyword the key does nothing.
    const last = sharedKeywords(selectedAssets(context.state)).at(-1);
    if (last !== undefined) {
      changeKeywords(
        (keywords) => withoutKeyword(keywords, last),
        (assets) => removedNotice(last, assets),
      );
    }
  }

  watchChipDrags(host, (dragged, target, isAfter) => {
    const shared = sharedKeywords(selectedAssets(context.state));
    // A keyword that is no longer shared has index -1, for which movedBeside returns null, and
    // nothing changes.
    const order = movedBeside(shared, shared.indexOf(dragged), shared.indexOf(target), isAfter);
    if (order) changeKeywords((keywords) => inOrder(keywords, order), reorderedNotice);
  });

  const button = panel.querySelector<HTMLElement>('.delete-all-keywords');
  button?.removeAttribute('hidden');
  // Keeps the press from taking the focus out of the entry field before the click.
  button?.addEventListener('mousedown', (event) => event.preventDefault());
  button?.addEventListener('click', (event) => {
    event.preventDefault();
    event.stopPropagation();
    deleteAll();
  });

  // Listens in the capture phase, so it comes before the handlers of the editor and the field
  // inside the panel.
  panel.addEventListener(
    'keydown',
    (event) => {
      const { key, target, isComposing, repeat } = event;
      if (key !== 'Backspace' || isComposing || !(target instanceof HTMLInputElement) || target.value) return;
      if (!target.matches('#keyword-editor .add-keyword')) return;
      event.preventDefault();
      event.stopImmediatePropagation();
      // Who holds the key to delete a word means that word.
      if (!repeat) removeLastKeyword();
    },
    true,
  );
}

/** Gives the shared keywords their new order in the places that they have; all others stay where they are. */
export function inOrder(keywords: readonly string[], order: readonly string[]): string[] {
  const places = new Map(order.map((keyword, place) => [keyword, place]));
  const placeOf = (keyword: string) => places.get(keyword) ?? 0;
  // Holds one keyword for each place to fill, repeated ones included. For a, x, b, c and the order
  // c, a, b it is c, a, b; the next line puts these into places 0, 2 and 3 and gives c, x, a, b.
  // `filter` has made a new array, so sorting leaves the given list alone.
  const sorted = keywords.filter((keyword) => places.has(keyword)).sort((a, b) => placeOf(a) - placeOf(b));
  return keywords.map((keyword) => (places.has(keyword) ? (sorted.shift() ?? keyword) : keyword));
}

export const deletedNotice = (count: number) =>
  count === 1 ? ui('Deleted keywords from 1 asset') : ui`Deleted keywords from ${count} assets`;

export const removedNotice = (keyword: string, count: number) =>
  count === 1 ? ui`Removed keyword “${keyword}” from 1 asset` : ui`Removed keyword “${keyword}” from ${count} assets`;

const reorderedNotice = (count: number) =>
  count === 1 ? ui('Reordered keywords for 1 asset') : ui`Reordered keywords for ${count} assets`;
