import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { setImmediate as nextTurn } from 'node:timers/promises';
import type { EmbeddingCacheStatus } from '../../shared/records/keyword.ts';
import { errorText } from '../../shared/values.ts';
import type { DictionaryPaths } from '../dictionaries/dictionary-paths.ts';
import { type AnalyticsThread, openAnalyticsThread } from '../features/keywords/analytics-thread.ts';
import { deleteEmbeddingStore } from '../features/keywords/embedding-store.ts';
import { type EmbeddingsThread, openEmbeddingsThread } from '../features/keywords/embeddings-thread.ts';
import { createGettyKeywordService, type GettyKeywordService } from '../features/keywords/getty-service.ts';

interface Dependencies {
  userData: string;
  appRoot: string;
  getPaths(): DictionaryPaths;
  onCacheProgress(status: EmbeddingCacheStatus): void;
}

/** Both are null where their data are missing. */
export interface SuggestionServices {
  keywordAnalytics: AnalyticsThread | null;
  keywordEmbeddingCache: EmbeddingsThread | null;
}

export interface KeywordServices {
  /** Makes everything; nothing waits for it but the requests that need it. */
  start(): void;
  /** Waits while data are being read. */
  getSuggestionServices(): Promise<SuggestionServices>;
  getGettyKeywordLibrary(): GettyKeywordService | null;
  /** Takes over newly installed dictionaries. */
  refreshSuggestionServices(options?: { resetEmbeddingCache?: boolean }): Promise<SuggestionServices>;
  close(): Promise<unknown>;
}

const none: SuggestionServices = { keywordAnalytics: null, keywordEmbeddingCache: null };

export function createKeywordServices({ userData, appRoot, getPaths, onCacheProgress }: Dependencies): KeywordServices {
  const cachePath = join(userData, 'keyword-embeddings-mpnet.sqlite');
  let getty: GettyKeywordService | null = null;
  let current = Promise.resolve(none);

  const createSuggestionServices = async (paths: DictionaryPaths): Promise<SuggestionServices> => {
    const { analyticsFile, modelDirectory: modelPath, embeddingsSeedFile: seedPath } = paths;
    if (!analyticsFile) return none;
    // Both read the keywords for themselves: neither waits for the other.
    const opening = modelPath
      ? openEmbeddingsThread(appRoot, { analyticsFile, databasePath: cachePath, modelPath, seedPath }, onCacheProgress)
      : Promise.resolve(null);
    const [analytics, embeddings] = await Promise.allSettled([
      nextTurn().then(() => openAnalyticsThread(appRoot, analyticsFile)),
      opening,
    ]);
    if (analytics.status === 'rejected') {
      console.warn(`Keyword analytics are unavailable (${analyticsFile}):`, errorText(analytics.reason));
      if (embeddings.status === 'fulfilled') void embeddings.value?.close();
      return none;
    }
    if (embeddings.status === 'rejected') {
      console.warn(`Keyword embedding cache is unavailable (${cachePath}):`, errorText(embeddings.reason));
      return { keywordAnalytics: analytics.value, keywordEmbeddingCache: null };
    }
    embeddings.value?.build().catch((error) => {
      console.warn('Unable to build the local keyword embedding cache:', errorText(error));
    });
    return { keywordAnalytics: analytics.value, keywordEmbeddingCache: embeddings.value };
  };

  const closeSuggestionServices = ({ keywordAnalytics, keywordEmbeddingCache }: SuggestionServices) =>
    Promise.allSettled([keywordAnalytics?.close(), keywordEmbeddingCache?.close()]);

  return {
    start: () => {
      getty = createGettyService({ userData, appRoot });
      // Starting a process or a thread takes some milliseconds: each has a turn of its own.
      current = nextTurn().then(() => createSuggestionServices(getPaths()));
    },
    getSuggestionServices: () => current,
    getGettyKeywordLibrary: () => getty,
    refreshSuggestionServices: ({ resetEmbeddingCache = false } = {}) => {
      current = current.then(async (old) => {
        // A build that is running keeps its file open until its step has ended.
        await closeSuggestionServices(old);
        if (resetEmbeddingCache) deleteCache(cachePath);
        return createSuggestionServices(getPaths());
      });
      return current;
    },
    close: () => {
      const closing = current.then(closeSuggestionServices);
      current = Promise.resolve(none);
      return Promise.allSettled([closing, getty?.close()]);
    },
  };
}

/** An old cache that stays can still serve, or is filled anew where it does not fit. */
function deleteCache(path: string): void {
  try {
    deleteEmbeddingStore(path);
  } catch (error) {
    console.warn('Unable to delete the old keyword embedding cache:', errorText(error));
  }
}

/** A dictionary of the user's own stands above the one that comes with the program. */
function createGettyService({ userData, appRoot }: { userData: string; appRoot: string }): GettyKeywordService | null {
  const own = join(userData, 'getty-library.sqlite');
  const libraryPath = existsSync(own) ? own : join(appRoot, 'DB', 'getty-terms.sqlite');
  try {
    return createGettyKeywordService({
      workerScript: join(appRoot, 'src/main/features/keywords/getty.worker.js'),
      libraryPath,
      logPath: join(userData, 'logs', 'getty-worker.log'),
    });
  } catch (error) {
    console.warn(`Getty keyword dictionary is unavailable (${libraryPath}):`, errorText(error));
    return null;
  }
}
