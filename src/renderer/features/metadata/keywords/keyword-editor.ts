import type { AssetRecord } from '../../../../shared/records/asset.ts';
import { sameValue } from '../../../../shared/rules/field-values.ts';
import { ui } from '../../../../shared/ui.ts';
import type { WorkspaceContext } from '../../../runtime/context.ts';
import { type AssetKey, assetKey } from '../../../runtime/keys.ts';
import type { MetadataChange } from '../types.ts';
import { keywordChips, keywordEntry, showKeywordCount } from './keyword-chips.ts';
import { keywordsOf, withKeywords, withoutKeyword } from './keyword-list.ts';

interface KeywordEditor {
  renderKeywords(asset: AssetRecord): void;
  /** As `renderKeywords`, unless a keyword is being typed and these very chips are shown. */
  showKeywords(asset: AssetRecord): void;
  /** Another editor takes the place: a keyword that was typed but not entered goes to its asset. */
  release(): void;
  move(targets: ReadonlyMap<AssetKey, AssetKey>): void;
}

/** Edits one asset's keywords as chips; every change is saved at once, to the asset it was made for. */
export function createKeywordEditor(
  { extensions }: Pick<WorkspaceContext, 'extensions'>,
  changeAndSave: (key: AssetKey, shown: AssetRecord, change: MetadataChange) => AssetRecord,
): KeywordEditor {
  const host = () => document.getElementById('keyword-editor');
  /** The same one for all assets and renderings: a letter typed during a rendering must find it. */
  const entry = keywordEntry({ placeholder: ui('+ Add keyword'), label: ui('Add keyword'), onEnter: add });
  let drawn: { key: AssetKey; asset: AssetRecord; keywords: readonly string[] } | null = null;

  function change(keywords: (present: string[]) => string[] | null): AssetRecord | null {
    if (!drawn) return null;
    return changeAndSave(drawn.key, drawn.asset, (current) => {
      const list = keywords(keywordsOf(current));
      return list && { keywords: list };
    });
  }

  function add(text: string): void {
    entry.value = '';
    const changed = change((present) => withKeywords(present, text));
    if (changed) renderKeywords(changed);
  }

  function remove(keyword: string): void {
    const changed = change((present) => withoutKeyword(present, keyword));
    if (changed) renderKeywords(changed);
  }

  /** A keyword that was typed but not entered goes to its asset before another one takes the place. */
  function commitTyped(): void {
    const typed = entry.value;
    entry.value = '';
    if (typed.trim()) change((present) => withKeywords(present, typed));
  }

  function renderKeywords(asset: AssetRecord): void {
    const editor = host();
    if (!editor) return;
    const key = assetKey(asset);
    if (drawn?.key !== key) commitTyped();
    const keywords = keywordsOf(asset);
    drawn = { key, asset, keywords };
    editor.dataset.assetKey = key;

    const focusedChip = [...editor.querySelectorAll('.keyword button')].findIndex((button) => button.matches(':focus'));
    const chips = keywordChips({ keywords, removeTitle: ui('Remove keyword'), onRemove: remove });
    for (const child of [...editor.childNodes]) if (child !== entry) child.remove();
    if (entry.parentNode !== editor) editor.append(entry);
    editor.prepend(...chips);
    showKeywordCount(editor, keywords.length);
    if (focusedChip >= 0) focusChip(editor, focusedChip);
    extensions.decorateKeywordAnalytics?.(editor);
  }

  /** Whoever removes keywords by keyboard stays among them. */
  function focusChip(editor: HTMLElement, place: number): void {
    const buttons = [...editor.querySelectorAll<HTMLElement>('.keyword button')];
    (buttons[place] ?? buttons.at(-1) ?? entry).focus();
  }

  return {
    renderKeywords,
    showKeywords(asset) {
      const isShown = host()?.dataset.assetKey === assetKey(asset) && sameValue(drawn?.keywords, keywordsOf(asset));
      if (document.activeElement !== entry || !isShown) renderKeywords(asset);
    },
    release() {
      commitTyped();
      drawn = null;
    },
    move(targets) {
      const to = drawn && targets.get(drawn.key);
      const editor = host();
      if (!drawn || !to) return;
      if (editor?.dataset.assetKey === drawn.key) editor.dataset.assetKey = to;
      drawn.key = to;
    },
  };
}
