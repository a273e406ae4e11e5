import type { KeywordAnalyticsRow } from '../../../../shared/records/keyword.ts';
import { ui } from '../../../../shared/ui.ts';
import { element, ownWords } from '../../../runtime/elements.ts';
import { createTrendArrow, createUsageMarker } from '../editor/usage-marker.ts';

export interface OfferedKeyword {
  keyword: string;
  analytics?: KeywordAnalyticsRow | null;
}

export interface SuggestionList {
  node: HTMLElement;
  show(offered: readonly OfferedKeyword[], options: { emptyText: string; isBusy?: boolean }): void;
}

/** Keywords to add with a click, under a heading. */
export function createSuggestionList(label: string, add: (keywords: readonly string[]) => void): SuggestionList {
  const node = element('section', { className: 'keyword-suggestion-list', 'aria-label': label });
  let drawn = '';

  function chip({ keyword, analytics }: OfferedKeyword, isBusy: boolean): HTMLElement {
    const name = ui`Add keyword ${keyword}`;
    return element(
      'button',
      {
        type: 'button',
        className: 'keyword',
        'aria-label': name,
        disabled: isBusy,
        ...(analytics !== undefined && { title: name }),
        onclick: () => add([keyword]),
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
          onclick: () => add(offered.map(({ keyword }) => keyword)),
        },
        ui('＋ Add all keywords'),
      );
      const focused = [...node.querySelectorAll('.keyword')].indexOf(document.activeElement as Element);
      const chips = offered.map((keyword) => chip(keyword, isBusy));
      const heading = element('h3', {}, label, offered.length > 0 && ' ', offered.length > 0 && addAll);
      node.replaceChildren(
        heading,
        ...(chips.length > 0 ? chips : [element('p', { className: 'caption' }, emptyText)]),
      );
      if (focused >= 0) (chips[focused] ?? chips.at(-1))?.focus();
    },
  };
}
