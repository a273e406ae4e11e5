import type { AssetRecord } from '../../../../shared/records/asset.ts';
import { ui } from '../../../../shared/ui.ts';
import type { WorkspaceContext } from '../../../runtime/context.ts';
import {
  keywordChips,
  keywordEntry,
  showKeywordCount,
  showSharedKeywordCount,
} from '../../metadata/keywords/keyword-chips.ts';
import { keywordsOf, withKeywords, withoutKeyword } from '../../metadata/keywords/keyword-list.ts';
import type { MetadataChange } from '../../metadata/types.ts';
import { mixedPill } from './mixed-marks.ts';
import { isUniform } from './shared-values.ts';

interface SharedKeywords {
  /** Draws the keywords that all these assets have. What is being typed stays. */
  show(assets: readonly AssetRecord[]): void;
  /** Adds a keyword that was typed but not entered yet. */
  commitTyped(): void;
}

/** Edits the keywords of a selection: each change is made to every selected asset. */
export function createSharedKeywords(
  { extensions }: Pick<WorkspaceContext, 'extensions'>,
  change: (change: MetadataChange) => void,
): SharedKeywords {
  /** The same one for all renderings: a letter typed during a rendering must find it. */
  const entry = keywordEntry({
    placeholder: ui('+ Add keyword to selected assets'),
    label: ui('Add keyword to selected assets'),
    onEnter: add,
  });

  function add(text: string): void {
    entry.value = '';
    // Nothing is being typed any more: Ctrl+Z takes the keyword back.
    delete entry.dataset.navDirty;
    if (!text.trim()) return;
    change((asset) => {
      const keywords = withKeywords(keywordsOf(asset), text);
      return keywords && { keywords };
    });
  }

  const remove = (keyword: string) => change((asset) => ({ keywords: withoutKeyword(keywordsOf(asset), keyword) }));

  return {
    commitTyped: () => add(entry.value),

    show(assets) {
      const host = document.getElementById('keyword-editor');
      if (!host) return;
      delete host.dataset.assetKey;
      const keywords = sharedKeywords(assets);
      const areEqual = isUniform(assets, keywordsOf);
      const removeTitle = ui('Remove keyword from selected assets');
      const chips = keywordChips({ keywords, removeTitle, onRemove: remove });
      for (const child of [...host.childNodes]) if (child !== entry) child.remove();
      if (entry.parentNode !== host) host.append(entry);
      host.prepend(...chips, ...(areEqual ? [] : [mixedPill()]));
      if (areEqual) showKeywordCount(host, keywords.length);
      else showSharedKeywordCount(host, keywords.length);
      extensions.decorateKeywordAnalytics?.(host);
    },
  };
}

/** In the order of the first asset. */
export function sharedKeywords(
  [first, ...others]: readonly AssetRecord[],
  listOf: (asset: AssetRecord | undefined) => string[] = keywordsOf,
): string[] {
  let shared = listOf(first);
  for (const asset of others) {
    if (shared.length === 0) break;
    const present = new Set(listOf(asset));
    shared = shared.filter((keyword) => present.has(keyword));
  }
  return shared;
}
