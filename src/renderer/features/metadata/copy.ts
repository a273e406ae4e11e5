/*
 * Copies metadata from one asset to the system clipboard, as text, and to a clipboard of the page,
 * as values that can be pasted onto other assets. initialize ties buttons and shortcuts to it;
 * createMetadataClipboard holds the values in one variable, which take replaces and paste reads. A
 * paste loads the targets, keeps those that differ, asks if something would be overwritten, then
 * changes them and offers an undo. The comparing and the patches themselves come from
 * copied-metadata.ts.
 */
import type { AssetRecord } from '../../../shared/records/asset.ts';
import { sameValue } from '../../../shared/rules/field-values.ts';
import { mappingsOf } from '../../../shared/rules/getty-keywords.ts';
import { ui } from '../../../shared/ui.ts';
import { errorText } from '../../../shared/values.ts';
import type { WorkspaceContext } from '../../runtime/context.ts';
import { assetKey } from '../../runtime/keys.ts';
import { isOtherText } from '../../shell/field-steps.ts';
import { activeAsset, selectedAssets } from '../../state/selected-assets.ts';
import {
  type CopiedMetadata,
  clipboardText,
  copiedValue,
  DELIVERY_DETAILS,
  differs,
  labelFor,
  overwrites,
  pastePatch,
  wordFields,
} from './copied-metadata.ts';

interface MetadataClipboard {
  /**
   * Does nothing without a source. The label names the fields in messages; left out, it is derived
   * from them.
   */
  copy(source: AssetRecord | undefined, fields: readonly string[], label?: string): Promise<void>;
  /** Title, description, keywords, location and categories, as far as the asset has them. */
  copyWords(source: AssetRecord | undefined): Promise<void>;
  /** Onto the selection, unless targets are given. */
  paste(targets?: readonly (AssetRecord | undefined)[]): Promise<void>;
  /**
   * Tells what a paste would bring, without handing out the values; null until something has been
   * copied.
   */
  get(): { label: string } | null;
}

/**
 * Adds the clipboard to the type of the context's extensions. It is optional, because initialize
 * may return before setting it.
 */
declare module '../../runtime/context.ts' {
  interface WorkspaceExtensions {
    ferlaneMetadataClipboard?: MetadataClipboard;
  }
}

/** Suggestions and chips have buttons of their own. */
const NO_COPY = '.keyword-editor, .keyword-suggestions-panel, .keyword-source-suggestions';

/** Copies fields of one asset, for other programs and for other assets. */
export function initialize(context: WorkspaceContext): void {
  const panel = document.getElementById('metadata-panel');
  const detailsButton = document.getElementById('copy-delivery-details');
  const wordsButton = document.getElementById('copy-all-words');
  const pasteButton = document.getElementById('paste-copied-metadata');
  // The button for all words may be missing; without one of these three, neither the clipboard nor
  // the shortcuts are set up.
  if (!panel || !detailsButton || !pasteButton) return;
  // Layouts put buttons beside the tabs, outside the panel.
  const inspector = panel.closest<HTMLElement>('.inspector') ?? panel;
  // Runs after each successful copy: the paste button appears and names what it would paste.
  const clipboard = createMetadataClipboard(context, ({ label }) => {
    const title = ui`Paste ${label}`;
    pasteButton.title = title;
    pasteButton.setAttribute('aria-label', title);
    pasteButton.hidden = false;
  });
  context.extensions.ferlaneMetadataClipboard = clipboard;

  // Copies only what the whole selection agrees on: with Lyon on one photo and Rome on another,
  // nothing happens. With nothing selected the comparison holds trivially, and the active asset is
  // the source.
  function copyFromSelection(fields: readonly string[], label?: string): void {
    const assets = selectedAssets(context.state);
    const [first] = assets;
    const isUniform = fields.every((field) =>
      assets.every((asset) => first && sameValue(copiedValue(asset, field), copiedValue(first, field))),
    );
    if (isUniform) void clipboard.copy(activeAsset(context.state), fields, label);
  }

  inspector.addEventListener('click', ({ target }) => {
    if (!(target instanceof Element)) return;
    const button = target.closest<HTMLButtonElement>('button');
    const field = button?.dataset.copyFieldButton;
    if (!button || button.disabled || target.closest(NO_COPY)) return;
    if (field) copyFromSelection([field]);
    else if (button === wordsButton) copyWords();
    else if (button === detailsButton) copyFromSelection(DELIVERY_DETAILS, ui('delivery details'));
    else if (button === pasteButton) void clipboard.paste();
  });
  // The field that is being edited keeps the focus.
  inspector.addEventListener('mousedown', (event) => {
    // Preventing the default of mousedown stops the focus from moving, while the click still
    // follows.
    const button = event.target instanceof Element ? event.target.closest<HTMLElement>('button') : null;
    // wordsButton can be null, and a press outside a button gives null as well, so includes may be
    // true for no button at all; the next line therefore checks button too.
    const isOurs = button?.dataset.copyFieldButton || [wordsButton, detailsButton, pasteButton].includes(button);
    if (button && isOurs) event.preventDefault();
  });

  document.addEventListener('keydown', (event) => {
    const action = context.extensions.ferlaneShortcuts?.actionForEvent(event, ['copyWords', 'pasteWords']);
    const isElsewhere = document.querySelector('dialog[open], .app-shell.page-mode') !== null;
    if (!action || isElsewhere || isOtherText(event.target)) return;
    // After the checks, so that a key press which is not used here keeps its ordinary effect.
    event.preventDefault();
    if (action === 'copyWords') copyWords();
    else pasteWords();
  });

  /** What has just been typed belongs to them. */
  function copyWords(): void {
    context.bindings.commitPendingInspectorEditBeforeAssetNavigation();
    void clipboard.copyWords(activeAsset(context.state));
  }

  function pasteWords(): void {
    // Done first, so that the paste is compared with what has just been typed and not with the
    // value before it.
    context.bindings.commitPendingInspectorEditBeforeAssetNavigation();
    // paste itself is silent when nothing has been copied, so the shortcut has to say so.
    if (clipboard.get()) void clipboard.paste();
    else context.bindings.showMoveToast(ui('Nothing has been copied from a photo yet'));
  }
}

export function createMetadataClipboard(
  { actions, api, bindings, extensions, state }: WorkspaceContext,
  onCopied: (copied: CopiedMetadata) => void,
): MetadataClipboard {
  // Replaced as a whole by take, and not changed in place, so a paste that holds the former object
  // can finish with it.
  let copied: CopiedMetadata | null = null;

  function renderAll(): void {
    actions.renderGrid();
    actions.renderInspector();
  }

  // Without a selection the active asset is the target. It may be undefined, which paste filters
  // out.
  function defaultTargets(): readonly (AssetRecord | undefined)[] {
    const selected = selectedAssets(state);
    return selected.length > 0 ? selected : [activeAsset(state)];
  }

  // Asks only if a value would be lost. When no question can be put, the answer counts as no, so
  // nothing is overwritten unasked.
  async function mayPaste({ label }: CopiedMetadata, count: number, overwritten: number): Promise<boolean> {
    if (overwritten === 0) return true;
    return (await extensions.confirmTranslated?.(pasteQuestion(label, count, overwritten))) ?? false;
  }

  // Only an explicit false loads the details. The loaded list may come back empty, and then the
  // result is undefined and the copy ends quietly.
  async function withDetails(asset: AssetRecord | undefined): Promise<AssetRecord | undefined> {
    return asset?.detailsLoaded === false ? (await bindings.loadAssetDetails([assetKey(asset)]))[0] : asset;
  }

  async function take(source: AssetRecord, fields: readonly string[], label: string): Promise<void> {
    // The values are gathered before the system clipboard is waited for, so they belong to the
    // moment of copying. The mappings are cloned to keep later changes to the source out of them.
    const values = new Map(fields.map((field) => [field, copiedValue(source, field)]));
    const gettyKeywordMappings = structuredClone(mappingsOf(source.metadata ?? {}));
    const next: CopiedMetadata = { fields: values, gettyKeywordMappings, sourceName: source.name, label };
    try {
      await api.copyTextToClipboard(clipboardText(source, fields));
    } catch (error) {
      const reason = errorText(error);
      bindings.showMoveToast(ui`Could not copy ${label}: ${reason}`);
      // Leaves copied as it was: after a failure a paste still brings the former values, and the
      // paste button keeps its former label.
      return;
    }
    copied = next;
    onCopied(next);
    bindings.showMoveToast(ui`Copied ${label} from ${source.name}`);
  }

  return {
    get: () => copied && { label: copied.label },

    async copy(asset, fields, label = labelFor(fields)) {
      const source = await withDetails(asset);
      if (source) await take(source, fields, label);
    },

    async copyWords(asset) {
      const source = await withDetails(asset);
      const fields = source ? wordFields(source) : [];
      if (source && fields.length > 0) await take(source, fields, ui('all words'));
      else if (source) bindings.showMoveToast(ui`${source.name} has no words to copy yet`);
    },

    async paste(targets = defaultTargets()) {
      // Held for the whole paste: another copy made while details load or the question is open
      // does not change what the user agreed to.
      const pasted = copied;
      if (!pasted) return;
      // Missing targets drop out and an asset given twice counts once, which keeps the numbers in
      // the question right.
      const keys = [...new Set(targets.flatMap((asset) => (asset ? [assetKey(asset)] : [])))];
      // Details are loaded before comparing, since a record that is only partly read could seem to
      // lack a value that it has.
      const assets = (await bindings.loadAssetDetails(keys)).filter((asset) => differs(asset, pasted));
      if (assets.length === 0) {
        if (keys.length > 0) bindings.showMoveToast(ui('Nothing to paste: the same values are there already'));
        return;
      }
      // For Lyon pasted onto Rome, an empty location and none at all, three assets differ but one
      // is overwritten.
      const overwritten = assets.filter((asset) => overwrites(asset, pasted)).length;
      if (!(await mayPaste(pasted, assets.length, overwritten))) return;

      // The patch is made per asset, as an editorial title depends on the asset's own day and
      // place. The page is drawn before the result is awaited, so that drawing does not wait for
      // it.
      const changing = bindings.changeAssets(assets.map(assetKey), (asset) => pastePatch(asset, pasted));
      renderAll();
      const changed = await changing;
      const undo = async () => {
        // The same order as for the paste: start, draw, then wait. The agencies are drawn here as
        // well.
        const undoing = changed.undo();
        renderAll();
        actions.renderAgencies();
        await undoing;
      };
      // The count comes from what was changed, not from what was asked for.
      bindings.showUndoToast(pasteNotice(pasted.label, changed.keys.length), undo);
    },
  };
}

function pasteQuestion(label: string, count: number, overwritten: number): string {
  // mayPaste asks only when something is overwritten, so with a single asset it must be that one.
  if (count === 1) return ui`Paste ${label} into 1 asset? This will replace existing values on 1 asset.`;
  return overwritten === 1
    ? ui`Paste ${label} into ${count} assets? This will replace existing values on 1 asset.`
    : ui`Paste ${label} into ${count} assets? This will replace existing values on ${overwritten} assets.`;
}

function pasteNotice(label: string, count: number): string {
  return count === 1 ? ui`Pasted ${label} to 1 asset` : ui`Pasted ${label} to ${count} assets`;
}
