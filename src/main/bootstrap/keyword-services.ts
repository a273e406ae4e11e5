import { existsSync } from 'node:fs';
import { join } from 'node:path';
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

  const createSuggestionServices = async ({
    analyticsFile,
    modelDirectory,
    embeddingsSeedFile,
  }: DictionaryPaths): Promise<SuggestionServices> => {
    const keywordAnalytics =
      analyticsFile &&
      (await openAnalyticsThread(appRoot, analyticsFile).catch(
        unavailable(`Keyword analytics are unavailable (${analyticsFile}):`),
      ));
    if (!keywordAnalytics) return none;
    if (!modelDirectory) return { keywordAnalytics, keywordEmbeddingCache: null };
    const files = { analyticsFile, databasePath: cachePath, modelPath: modelDirectory, seedPath: embeddingsSeedFile };
    const keywordEmbeddingCache = await openEmbeddingsThread(appRoot, files, onCacheProgress).catch(
      unavailable(`Keyword embedding cache is unavailable (${cachePath}):`),
    );
    keywordEmbeddingCache?.build().catch((error) => {
      console.warn('Unable to build the local keyword embedding cache:', errorText(error));
    });
    return { keywordAnalytics, keywordEmbeddingCache };
  };

  const closeSuggestionServices = ({ keywordAnalytics, keywordEmbeddingCache }: SuggestionServices) =>
    Promise.allSettled([keywordAnalytics?.close(), keywordEmbeddingCache?.close()]);

  return {
    start: () => {
      getty = createGettyService({ userData, appRoot });
      current = createSuggestionServices(getPaths());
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
    return unavailable(`Getty keyword dictionary is unavailable (${libraryPath}):`)(error);
  }
}

function unavailable(warning: string): (error: unknown) => null {
  return (error) => {
    console.warn(warning, errorText(error));
    return null;
  };
}
