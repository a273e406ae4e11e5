/*
 * Draws offered keywords as chips under a heading and passes the chosen ones to `add`; it changes
 * no asset itself. `show` rebuilds the chips only when their content differs from what `drawn`
 * records, and keeps keyboard focus across a rebuild. `dim` works on the existing chips instead,
 * matching them by position with `shown`, so the layout stays still under the pointer.
 */
import type { KeywordAnalyticsRow } from '../../../../shared/records/keyword.ts';
import { ui } from '../../../../shared/ui.ts';
import { element, ownWords } from '../../../runtime/elements.ts';
import { createTrendArrow, createUsageMarker } from '../editor/usage-marker.ts';

export interface OfferedKeyword {
  keyword: string;
  /**
   * Undefined leaves out both tooltip and markers; null gives the tooltip but no markers.
   */
  analytics?: KeywordAnalyticsRow | null;
}

export interface SuggestionList {
  node: HTMLElement;
  show(offered: readonly OfferedKeyword[], options: { emptyText: string; isBusy?: boolean }): void;
  /** Leaves everything in its place, and dims what is no longer to be added. */
  dim(isPresent: (keyword: string) => boolean): void;
}

/** `isPointed`: the pointer stands on the one that was chosen. */
export type AddKeywords = (keywords: readonly string[], isPointed?: boolean) => void;

/** Keywords to add with a click, under a heading. */
export function createSuggestionList(label: string, add: AddKeywords): SuggestionList {
  const node = element('section', { className: 'keyword-suggestion-list', 'aria-label': label });
  let drawn = '';
  let chips: HTMLButtonElement[] = [];
  let shown: readonly OfferedKeyword[] = [];

  function chip({ keyword, analytics }: OfferedKeyword, isBusy: boolean): HTMLButtonElement {
    const name = ui`Add keyword ${keyword}`;
    return element(
      'button',
      {
        type: 'button',
        className: 'keyword',
        'aria-label': name,
        disabled: isBusy,
        ...(analytics !== undefined && { title: name }),
        // `detail` counts pointer clicks and is 0 when the button is pressed by keyboard, so only
        // a real click counts as pointed.
        onclick: ({ detail }: MouseEvent) => add([keyword], detail > 0),
      },
      ownWords(keyword),
      analytics && createUsageMarker(analytics),
      analytics && createTrendArrow(analytics),
      element('span', { className: 'keyword-add', 'aria-hidden': 'true' }, '+'),
    );
  }

  return {
    node,
    show(offered, { emptyText, isBusy = false }) {
      // The page is drawn often: who stands on a chip with the keyboard stays there.
      const content = JSON.stringify([offered, emptyText, isBusy]);
      if (content === drawn) return;
      drawn = content;
      const addAll = element(
        'button',
        {
          type: 'button',
          className: 'text-button',
          disabled: isBusy,
          // Passes the whole offer, chips dimmed since then included, and leaves `isPointed`
          // undefined.
          onclick: () => add(offered.map(({ keyword }) => keyword)),
        },
        ui('＋ Add all keywords'),
      );
      // Has to be read before the chips are replaced, as removing the focused one loses the focus.
      // It is -1 when focus is elsewhere, which is then left alone.
      const focused = [...node.querySelectorAll('.keyword')].indexOf(document.activeElement as Element);
      shown = offered;
      chips = offered.map((keyword) => chip(keyword, isBusy));
      const heading = element('h3', {}, label, offered.length > 0 && ' ', offered.length > 0 && addAll);
      node.replaceChildren(
        heading,
        ...(chips.length > 0 ? chips : [element('p', { className: 'caption' }, emptyText)]),
      );
      // With focus on the fifth chip and only three left, index 4 finds nothing and the last chip
      // gets it.
      if (focused >= 0) (chips[focused] ?? chips.at(-1))?.focus();
    },
    dim(isPresent) {
      // The chips no longer look as `show` drew them, so the next call must redraw even for the
      // same offer.
      drawn = '';
      for (const [place, { keyword }] of shown.entries()) {
        const button = chips[place];
        if (!button) continue;
        button.disabled = isPresent(keyword);
        button.classList.toggle('is-added', button.disabled);
      }
    },
  };
}
