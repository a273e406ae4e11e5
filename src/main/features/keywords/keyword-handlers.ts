import { itemsOf, textOf } from '../../../shared/rules/text.ts';
import { ui } from '../../../shared/ui.ts';
import type { WorkspaceGroup } from '../../ipc/caller.ts';
import { boundedCount } from '../../platform/bounded-count.ts';
import type { AnalyticsThread } from './analytics-thread.ts';
import type { EmbeddingsThread } from './embeddings-thread.ts';
import type { GettyKeywordService } from './getty-service.ts';

/** Asked anew for each request: new dictionaries bring new services. */
interface Dependencies {
  getSuggestionServices(): Promise<{
    keywordAnalytics: Pick<AnalyticsThread, 'lookup' | 'complete'> | null;
    keywordEmbeddingCache: Pick<EmbeddingsThread, 'getStatus' | 'build' | 'suggest'> | null;
  }>;
  getGettyKeywordLibrary(): Pick<GettyKeywordService, 'request'> | null;
}

const LONGEST_TEXT = 12_000;
const MOST_EXCLUDED = 500;
const LONGEST_KEYWORD = 200;

const unavailable = { phase: 'unavailable', completed: 0, total: 0, percent: 0 } as const;

export function createKeywordHandlers({
  getSuggestionServices,
  getGettyKeywordLibrary,
}: Dependencies): WorkspaceGroup<'keywords'> {
  return {
    getKeywordAnalytics: async (_caller, terms) =>
      (await getSuggestionServices()).keywordAnalytics?.lookup(terms) ?? {},
    getKeywordCompletions: async (_caller, prefix, limit) =>
      (await getSuggestionServices()).keywordAnalytics?.complete(prefix, limit) ?? [],
    getKeywordSuggestions: async (_caller, text, excluded, limit) => {
      const { keywordAnalytics, keywordEmbeddingCache } = await getSuggestionServices();
      if (!keywordAnalytics || !keywordEmbeddingCache) {
        throw new Error(
          ui(
            'Keyword suggestions are not available yet. Ferlane downloads its dictionaries after you log in; connect to the internet and restart the app.',
          ),
        );
      }
      const ranked = await keywordEmbeddingCache.suggest(
        typeof text === 'string' ? text.slice(0, LONGEST_TEXT) : '',
        itemsOf(excluded)
          .slice(0, MOST_EXCLUDED)
          .map((term) => textOf(term).slice(0, LONGEST_KEYWORD)),
        boundedCount(limit, 12, 50),
      );
      // New dictionaries may have taken the place of the old ones meanwhile.
      const rows =
        (await (await getSuggestionServices()).keywordAnalytics?.lookup(ranked.map((row) => row.keyword))) ?? {};
      return ranked.map((row, index) => ({ ...row, rank: index + 1, analytics: rows[row.keyword] ?? null }));
    },
    getGettyKeywordLibraryStatus: () => getGettyKeywordLibrary()?.request('status') ?? { available: false },
    getGettyKeywordCompletions: (_caller, prefix, limit) =>
      getGettyKeywordLibrary()?.request('complete', { prefix, limit }) ?? [],
    validateGettyKeywords: (_caller, metadata) => {
      const library = getGettyKeywordLibrary();
      if (!library) throw new Error(ui('The Getty dictionary is unavailable.'));
      return library.request('validate', { metadata });
    },
    getKeywordEmbeddingCacheStatus: async () =>
      (await getSuggestionServices()).keywordEmbeddingCache?.getStatus() ?? unavailable,
    rebuildKeywordEmbeddingCache: async () => {
      const { keywordEmbeddingCache } = await getSuggestionServices();
      if (!keywordEmbeddingCache) {
        return { ...unavailable, error: ui('Keyword analytics or the local model is unavailable.') };
      }
      return keywordEmbeddingCache.build().catch(() => keywordEmbeddingCache.getStatus());
    },
  };
}
