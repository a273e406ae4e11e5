/*
 * Shows the Getty keywords that the selected assets share as chips, with a field to add more and a
 * line for messages. Edits, whether typed, clicked or dragged, are functions from metadata to a
 * patch; change() applies them to the assets by key and draws again. When the inspector has
 * rendered, `shown` is brought in step with the selection. draw() rebuilds the chips only if their
 * content differs from `drawn`, and then has the dictionary review them.
 */
import type { AssetMetadata, AssetRecord } from '../../../../shared/records/asset.ts';
import { sameValue } from '../../../../shared/rules/field-values.ts';
import { GETTY_KEYWORD_LIMIT, mappingsOf, normalize, reconcile } from '../../../../shared/rules/getty-keywords.ts';
import { ui } from '../../../../shared/ui.ts';
import type { WorkspaceContext } from '../../../runtime/context.ts';
import { element, ownWords, setText } from '../../../runtime/elements.ts';
import { type AssetKey, assetKey } from '../../../runtime/keys.ts';
import { changedNotice } from '../../../runtime/toasts.ts';
import { activeAsset, shownAssets } from '../../../state/selected-assets.ts';
import { mixedPill } from '../../inspector/selection/mixed-marks.ts';
import { sharedKeywords } from '../../inspector/selection/shared-keywords.ts';
import { isUniform } from '../../inspector/selection/shared-values.ts';
import { walkChips } from '../../metadata/keywords/keyword-chips.ts';
import type { ChangeOptions, MetadataPatch } from '../../metadata/types.ts';
import { watchChipDrags } from '../editor/chip-drag.ts';
import { deletedNotice, removedNotice } from '../editor/chip-gestures.ts';
import {
  approved,
  gettyFields,
  gettyKeywordsOf,
  originOf,
  removed,
  reordered,
  withFormTexts,
} from './getty-changes.ts';
import { createGettyEntry, type GettyTerm } from './getty-entry.ts';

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

/**
 * The approved Getty keywords that the selected assets share; each change is made to all of them. Their files never
 * hold them, so only the library stores what changes here.
 */
export function createGettyPanel(context: WorkspaceContext): GettyPanel {
  const { api, bindings, extensions, state } = context;
  const heading = element('h3', { className: 'out-of-sight' });
  const status = element('p', { className: 'getty-keyword-status', role: 'status', 'aria-live': 'polite' });
  const say = (text: string) => setText(status, text);
  const approvedArea = element('div', { className: 'keyword-editor getty-keywords-approved' }, heading);
  const entry = createGettyEntry(api, { host: approvedArea, begin: beginApproval, removeLast, say });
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
  /** Whose keywords are shown: what is typed is for these, also when others are selected meanwhile. */
  let shown: readonly AssetKey[] = [];
  // The content last drawn, as JSON. Emptying it forces the next draw() to rebuild.
  let drawn = '';
  let tellDrawn: (count: number) => void = () => {};

  type Change = (metadata: AssetMetadata) => MetadataPatch | null;

  function change(edit: Change, options: ChangeOptions & { notice?: () => string; keys?: readonly AssetKey[] } = {}) {
    // `keys` has to come first, since the default for `notice` reads it. By default only a change
    // to several assets can be undone from a notice; a caller that passes its own `notice` offers
    // that for a single one too.
    const { keys = shown, notice = keys.length > 1 ? () => changedNotice(keys.length) : null, ...more } = options;
    const editAsset = ({ metadata = {} }: AssetRecord) => edit(metadata);
    const inLibrary = { inLibraryOnly: true, ...more };
    const changing = notice
      ? bindings.changeWithUndo(keys, editAsset, notice, undefined, inLibrary)
      : bindings.changeAssets(keys, editAsset, inLibrary);
    draw();
    void changing.then(async ({ failed }) => {
      // An asset whose details had to be read first has changed only now.
      draw();
      // Compares the arrays themselves: `shown` is replaced only when the selection changes, so a
      // failure is not reported below the keywords of other assets.
      if ((await failed).size > 0 && shown === keys) say(ui('Could not save Getty keyword decisions.'));
    });
  }

  /** The form holds the texts of the only asset that it shows. */
  function withTexts(metadata: AssetMetadata, keys = shown): AssetMetadata {
    // With several assets, or after the selection has moved on, the form does not speak for this
    // record, and its stored texts are used.
    return keys === shown && keys.length === 1 ? withFormTexts(metadata) : metadata;
  }

  function beginApproval(): (terms: readonly GettyTerm[]) => void {
    // Held from the moment of entering, because the terms arrive only after the dictionary has
    // answered and `shown` may be another array by then.
    const keys = shown;
    return (terms) => {
      // Judged by the active asset alone, and before change() gives it the terms. Without a
      // problem the empty text clears an earlier message.
      if (keys === shown) say(approved(activeAsset(state)?.metadata ?? {}, terms).problem);
      change((metadata) => approved(withTexts(metadata, keys), terms).change, { keys });
    };
  }

  function removeLast(): void {
    // The last of the shared keywords, not of each asset's own list: with 'Sea' and 'Sea, Fog'
    // selected, 'Sea' goes and 'Fog' stays.
    const last = sharedKeywords(shownAssets(state), gettyKeywordsOfAsset).at(-1);
    if (last === undefined) return;
    change((metadata) => removed(metadata, [last]), { notice: () => removedNotice(last, shown.length) });
  }

  function chip(metadata: AssetMetadata, keyword: string): HTMLElement {
    // The origin is that of the active asset, also when the chip stands for several.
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
    // The keyword has to stay the first child: review() reads it back from there.
    return element('span', { className, title: text }, ownWords(keyword), remove);
  }

  function draw(): void {
    const assets = shownAssets(state);
    const metadata = activeAsset(state)?.metadata ?? {};
    const keywords = sharedKeywords(assets, gettyKeywordsOfAsset);
    const count = keywords.length;
    // Told before the check for a hidden panel, so the count in the header stays right while the
    // panel is closed.
    tellDrawn(count);
    if (node.hidden) return;
    const isMixed = !isUniform(assets, gettyKeywordsOfAsset);
    // Covers what the chips and the invitation depend on. Drawing the same content again would
    // replace the chips for nothing and ask the dictionary once more.
    const content = JSON.stringify([keywords, metadata.gettyKeywordMappings, isMixed, assets.length > 1]);
    if (content === drawn) return;
    drawn = content;
    setText(heading, ui`Getty keywords (${count}/${GETTY_KEYWORD_LIMIT})`);
    const isFull = count >= GETTY_KEYWORD_LIMIT;
    input.disabled = isFull;
    input.placeholder = isFull ? ui('50 keywords reached — remove one to add another') : invitation(assets.length);
    setText(createButton, count === 0 ? ui('Create') : ui('Recreate'));
    createButton.setAttribute('aria-label', count === 0 ? ui('Create Getty keywords') : ui('Recreate Getty keywords'));
    // Taken before the old chips go, as their buttons take the focus with them; -1 means that the
    // focus was elsewhere.
    const focused = [...approvedArea.querySelectorAll('.keyword button')].indexOf(document.activeElement as Element);
    for (const old of approvedArea.querySelectorAll('.keyword, .multi-value-indicator')) old.remove();
    const chips = keywords.map((keyword) => chip(metadata, keyword));
    input.before(...chips, ...(isMixed ? [mixedPill()] : []));
    const buttons = [...approvedArea.querySelectorAll<HTMLElement>('.keyword button')];
    // The button now at the same place gets the focus. If the last of three was removed, place 2
    // is empty and the new last one gets it; with no chips left, the field does.
    if (focused >= 0) (buttons[focused] ?? buttons.at(-1) ?? input).focus();
    const surplus = count - GETTY_KEYWORD_LIMIT;
    if (surplus > 0) say(ui`Remove ${surplus} keywords before exporting or uploading.`);
    // Not waited for: the chips are usable before the dictionary has answered.
    if (count > 0) void review(metadata, chips);
  }

  /** Marks what the dictionary no longer has: Getty would refuse it. */
  async function review(metadata: AssetMetadata, chips: readonly HTMLElement[]): Promise<void> {
    // A failed check counts as no complaint. The answer is applied to the chips passed in, so one
    // that comes late cannot mark those of a newer drawing.
    const answer = await api.validateGettyKeywords(metadata).catch(() => null);
    const rows = answer ? mappingsOf(answer.metadata).filter(({ needsReview }) => needsReview) : [];
    const reasons = new Map(rows.map(({ keyword, reviewReason }) => [normalize(keyword), reviewReason]));
    for (const one of chips) {
      const reason = reasons.get(normalize(one.firstChild?.textContent));
      one.classList.toggle('needs-review', reason !== undefined);
      if (reason) one.title = reason;
    }
  }

  /** Older records lack what the export needs to know about each keyword. */
  function complement({ metadata = {}, detailsLoaded }: AssetRecord): void {
    // Only an explicit false means that the details are still to be read; a record without the
    // flag is taken as complete.
    if (detailsLoaded === false || shown.length > 1 || gettyKeywordsOf(metadata).length === 0) return;
    const fields = Object.entries(gettyFields(reconcile(metadata)));
    // Ends the matter once a record is complete. Without it each rendering would change and store
    // the record again.
    if (fields.every(([field, value]) => sameValue(metadata[field], value))) return;
    change((current) => gettyFields(reconcile(current)), { isDefault: true });
  }

  window.addEventListener('ferlane:inspector-asset-rendered', () => {
    const asset = activeAsset(state);
    const keys = shownAssets(state).map(assetKey);
    if (!sameValue(keys, shown)) {
      // Has to run before `shown` is replaced: it calls beginApproval() at once, which must still
      // find the assets that the text was typed for.
      entry.finish();
      shown = keys;
      // Cleared before draw(), which may have to say that there are too many keywords.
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
      // Each call adds a listener, so a second one would make the button do both.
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
      // What was typed is entered when the panel opens or closes, as it is on leaving the field.
      entry.finish();
      node.hidden = !isOpen;
      // While the panel was hidden nothing was drawn, so opening it rebuilds the chips and has
      // them reviewed anew.
      drawn = '';
      say('');
      draw();
    },
    // Each asset loses its whole list, including keywords that the others do not share and that no
    // chip shows.
    deleteAll: () =>
      change((metadata) => removed(metadata, gettyKeywordsOf(metadata)), {
        notice: () => deletedNotice(shown.length),
      }),
    onDrawn(show) {
      tellDrawn = show;
      // Draws right away, so that the listener learns the present count without waiting for a
      // change.
      draw();
    },
  };
}

const gettyKeywordsOfAsset = (asset: AssetRecord | undefined): string[] => gettyKeywordsOf(asset?.metadata);

const invitation = (assets: number): string =>
  assets > 1 ? ui('+ Add keyword to selected assets') : ui('+ Add Getty keyword');
