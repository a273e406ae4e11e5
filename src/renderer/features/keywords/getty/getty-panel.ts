import type { AssetMetadata, AssetRecord } from '../../../../shared/records/asset.ts';
import { sameValue } from '../../../../shared/rules/field-values.ts';
import { GETTY_KEYWORD_LIMIT, reconcile } from '../../../../shared/rules/getty-keywords.ts';
import { ui } from '../../../../shared/ui.ts';
import { errorText } from '../../../../shared/values.ts';
import type { WorkspaceContext } from '../../../runtime/context.ts';
import { element, ownWords, setText } from '../../../runtime/elements.ts';
import { assetKey } from '../../../runtime/keys.ts';
import { activeAsset } from '../../../state/selected-assets.ts';
import { walkChips } from '../../metadata/keywords/keyword-chips.ts';
import type { ChangeOptions, MetadataPatch } from '../../metadata/types.ts';
import { watchChipDrags } from '../editor/chip-drag.ts';

import {
  approved,
  gettyFields,
  gettyKeywordsOf,
  originOf,
  removed,
  reordered,
  withFormTexts,
} from './getty-changes.ts';
import { createGettyEntry } from './getty-entry.ts';

export interface GettyPanel {
  node: HTMLElement;
  deleteAll(): void;
  /** Shown again, or no longer. */
  open(isOpen: boolean): void;
  /** Told the number of approved keywords after each drawing. */
  onDrawn(show: (count: number) => void): void;
}

/** What the creation of Getty keywords on the server needs of the panel. */
interface GettyCreation {
  /** Gives the panel's button its work; without any the button is hidden. */
  createWith(run: () => void): HTMLButtonElement;
  /** Says how it goes, below the keywords. */
  say(text: string): void;
  /** The asset's metadata, with what is being typed where it is the only one shown. */
  metadataNow(asset: AssetRecord): AssetMetadata;
}

declare module '../../../runtime/context.ts' {
  interface WorkspaceExtensions {
    gettyCreation?: GettyCreation;
  }
}

/** The shown asset's approved Getty keywords. Its file never holds them, so only the library stores what changes here. */
export function createGettyPanel(context: WorkspaceContext): GettyPanel {
  const { api, bindings, extensions, state } = context;
  const heading = element('h3', { className: 'out-of-sight' });
  const status = element('p', { className: 'getty-keyword-status', role: 'status', 'aria-live': 'polite' });
  const say = (text: string) => setText(status, text);
  const approvedArea = element('div', { className: 'keyword-editor getty-keywords-approved' }, heading);
  const entry = createGettyEntry(api, approvedArea, approveTerm, say);
  const { input } = entry;
  approvedArea.append(input, entry.completions);
  const createButton = element('button', {
    type: 'button',
    className: 'button getty-recreate-link keyword-suggestions-toggle',
    hidden: true,
  });
  const node = element(
    'div',
    { id: 'getty-keywords-panel', className: 'getty-keywords-panel workflow-tag', hidden: true },
    approvedArea,
    element('div', { className: 'getty-keyword-controls' }, createButton),
    element('div', { className: 'keyword-suggestions-panel getty-keyword-suggestions' }, status),
  );
  let shown = '';
  let drawn = '';
  let tellDrawn: (count: number) => void = () => {};

  function change(edit: (metadata: AssetMetadata) => MetadataPatch | null, options: ChangeOptions = {}): void {
    const asset = activeAsset(state);
    if (!asset) return;
    const key = assetKey(asset);
    const changing = bindings.changeAssets([key], ({ metadata = {} }) => edit(metadata), {
      inLibraryOnly: true,
      ...options,
    });
    draw();
    void changing.then(async ({ failed }) => {
      // An asset whose details had to be read first has changed only now.
      draw();
      if ((await failed).size > 0 && shown === key) say(ui('Could not save Getty keyword decisions.'));
    });
  }

  /** The form of several assets does not hold the texts of one. */
  const withTexts = (metadata: AssetMetadata) =>
    state.selection.indexes.size <= 1 ? withFormTexts(metadata) : metadata;

  function approveTerm(keyword: string, origin?: 'custom'): void {
    const approval = origin && { origin };
    try {
      approved(activeAsset(state)?.metadata ?? {}, keyword, approval);
    } catch (error) {
      say(errorText(error));
      return;
    }
    input.value = '';
    say('');
    change((metadata) => approvedOrNot(withTexts(metadata), keyword, approval));
  }

  function chip(metadata: AssetMetadata, keyword: string): HTMLElement {
    const { isCustom, text } = originOf(metadata, keyword);
    const label = ui`Remove ${keyword}`;
    const remove = element(
      'button',
      {
        type: 'button',
        tabIndex: -1,
        title: label,
        'aria-label': label,
        onclick: () => change((current) => removed(current, [keyword])),
        onkeydown: walkChips,
      },
      '×',
    );
    const className = `keyword getty-keyword-chip${isCustom ? ' outside-dictionary' : ''}`;
    return element('span', { className, title: text }, ownWords(keyword), remove);
  }

  function draw(): void {
    const metadata = activeAsset(state)?.metadata ?? {};
    const keywords = gettyKeywordsOf(metadata);
    const count = keywords.length;
    tellDrawn(count);
    if (node.hidden) return;
    const content = JSON.stringify([keywords, metadata.gettyKeywordMappings]);
    if (content === drawn) return;
    drawn = content;
    setText(heading, ui`Getty keywords (${count}/${GETTY_KEYWORD_LIMIT})`);
    const isFull = count >= GETTY_KEYWORD_LIMIT;
    input.disabled = isFull;
    input.placeholder = isFull ? ui('50 keywords reached — remove one to add another') : ui('+ Add Getty keyword');
    setText(createButton, count === 0 ? ui('Create') : ui('Recreate'));
    createButton.setAttribute('aria-label', count === 0 ? ui('Create Getty keywords') : ui('Recreate Getty keywords'));
    const focused = [...approvedArea.querySelectorAll('.keyword button')].indexOf(document.activeElement as Element);
    for (const old of approvedArea.querySelectorAll('.keyword')) old.remove();
    input.before(...keywords.map((keyword) => chip(metadata, keyword)));
    const buttons = [...approvedArea.querySelectorAll<HTMLElement>('.keyword button')];
    if (focused >= 0) (buttons[focused] ?? buttons.at(-1) ?? input).focus();
    const surplus = count - GETTY_KEYWORD_LIMIT;
    if (surplus > 0) say(ui`Remove ${surplus} keywords before exporting or uploading.`);
  }

  /** Older records lack what the export needs to know about each keyword. */
  function complement({ metadata = {}, detailsLoaded }: AssetRecord): void {
    if (detailsLoaded === false || state.selection.indexes.size > 1 || gettyKeywordsOf(metadata).length === 0) return;
    const fields = Object.entries(gettyFields(reconcile(metadata)));
    if (fields.every(([field, value]) => sameValue(metadata[field], value))) return;
    change((current) => gettyFields(reconcile(current)), { isDefault: true });
  }

  window.addEventListener('ferlane:inspector-asset-rendered', () => {
    const asset = activeAsset(state);
    const key = asset ? assetKey(asset) : '';
    if (key !== shown) {
      shown = key;
      entry.clear();
      say('');
    }
    if (asset) complement(asset);
    draw();
  });
  approvedArea.addEventListener('click', ({ target }) => {
    if (target instanceof Element && !target.closest('button')) input.focus();
  });
  watchChipDrags(approvedArea, (dragged, target, isAfter) => {
    change((metadata) => reordered(metadata, dragged, target, isAfter));
  });

  extensions.gettyCreation = {
    createWith(run) {
      createButton.hidden = false;
      createButton.addEventListener('click', run);
      return createButton;
    },
    say,
    metadataNow(asset) {
      const { metadata = {} } = asset;
      return activeAsset(state) === asset ? withTexts(metadata) : metadata;
    },
  };
  return {
    node,
    open(isOpen) {
      node.hidden = !isOpen;
      drawn = '';
      say('');
      entry.clear();
      draw();
    },
    deleteAll: () => change((metadata) => removed(metadata, gettyKeywordsOf(metadata))),
    onDrawn(show) {
      tellDrawn = show;
      draw();
    },
  };
}

/** Another window may have filled the list up meanwhile. */
function approvedOrNot(...approval: Parameters<typeof approved>): MetadataPatch | null {
  try {
    return approved(...approval);
  } catch {
    return null;
  }
}
