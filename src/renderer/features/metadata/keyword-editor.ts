import type { AssetRecord } from '../../../shared/records/asset.ts';
import type { WorkspaceContext } from '../../runtime/context.ts';
import { type AssetKey, assetKey } from '../../runtime/keys.ts';
import { ui } from '../../runtime/text.ts';
import { keywordChips, keywordEntry, showKeywordCount } from './keyword-chips.ts';
import { keywordsOf, withKeyword, withoutKeyword } from './keyword-list.ts';
import type { MetadataChange } from './types.ts';

export interface KeywordEditor {
  renderKeywords(asset: AssetRecord): void;
  /** As `renderKeywords`, unless a keyword is being typed for this very asset. */
  showKeywords(asset: AssetRecord): void;
  move(from: AssetKey, to: AssetKey): void;
}

/** Edits one asset's keywords as chips; every change is saved at once, to the asset it was made for. */
export function createKeywordEditor(
  { extensions }: Pick<WorkspaceContext, 'extensions'>,
  changeAndSave: (key: AssetKey, shown: AssetRecord, change: MetadataChange) => AssetRecord,
): KeywordEditor {
  const host = () => document.getElementById('keyword-editor');
  /** The last asset drawn, and its entry field: what is typed there belongs to it. */
  let drawn: { key: AssetKey; asset: AssetRecord; input: HTMLInputElement } | null = null;

  function change(key: AssetKey, asset: AssetRecord, keywords: (present: string[]) => string[] | null): void {
    const changed = changeAndSave(key, asset, (current) => {
      const list = keywords(keywordsOf(current));
      return list && { keywords: list };
    });
    if (drawn?.key === key) renderKeywords(changed);
  }

  function add(text: string, byKey: boolean): void {
    if (!drawn) return;
    const { key, asset, input } = drawn;
    // Emptied first: taking the field out of the page counts as leaving it.
    input.value = '';
    if (!withKeyword([], text)) return;
    change(key, asset, (present) => withKeyword(present, text));
    if (byKey) requestAnimationFrame(() => drawn?.input.focus());
  }

  /** A keyword that was typed but not entered goes to its asset before another one takes the place. */
  function commitTyped(next: AssetKey): string {
    if (!drawn?.input.isConnected) return '';
    const typed = drawn.input.value;
    if (drawn.key === next || !typed.trim()) return drawn.key === next ? typed : '';
    const { key, asset } = drawn;
    drawn.input.value = '';
    changeAndSave(key, asset, (current) => {
      const list = withKeyword(keywordsOf(current), typed);
      return list && { keywords: list };
    });
    return '';
  }

  function renderKeywords(asset: AssetRecord): void {
    const editor = host();
    if (!editor) return;
    const key = assetKey(asset);
    const typed = commitTyped(key);
    const hadFocus = typed !== '' && document.activeElement === drawn?.input;
    if (drawn) drawn.input.value = '';
    const focusedChip = [...editor.querySelectorAll('.keyword button')].findIndex((button) => button.matches(':focus'));

    const keywords = keywordsOf(asset);
    const onRemove = (keyword: string) => change(key, asset, (present) => withoutKeyword(present, keyword));
    const chips = keywordChips({ keywords, removeTitle: ui('Remove keyword'), onRemove });
    const input = keywordEntry({ placeholder: ui('+ Add keyword'), label: ui('Add keyword'), onEnter: add });
    input.value = typed;
    drawn = { key, asset, input };
    editor.replaceChildren(...chips, input);
    editor.dataset.assetKey = key;
    showKeywordCount(editor, keywords.length);
    const nextChip = editor.querySelectorAll<HTMLElement>('.keyword button')[focusedChip];
    if (hadFocus) input.focus();
    else if (focusedChip >= 0) (nextChip ?? editor.querySelector<HTMLElement>('.keyword button'))?.focus();
    extensions.decorateKeywordAnalytics?.(editor);
  }

  return {
    renderKeywords,
    showKeywords(asset) {
      const isTyping = drawn?.input.isConnected && document.activeElement === drawn.input;
      if (!isTyping || host()?.dataset.assetKey !== assetKey(asset)) renderKeywords(asset);
    },
    move(from, to) {
      const editor = host();
      if (drawn?.key === from) drawn.key = to;
      if (editor?.dataset.assetKey === from) editor.dataset.assetKey = to;
    },
  };
}
