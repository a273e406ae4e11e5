import { workerData } from 'node:worker_threads';
import type { EmbeddingCacheStatus } from '../../../shared/records/keyword.ts';
import { answerQuestions, endThread } from '../../platform/worker-script.ts';
import { createKeywordEmbeddingCache, type KeywordEmbeddingCache } from './embedding-cache.ts';
import type { EmbeddingFiles, EmbeddingQuestion } from './embeddings-thread.ts';
import { readKeywords } from './keyword-analytics.ts';

const { analyticsFile, ...files } = workerData as EmbeddingFiles;
let cache: KeywordEmbeddingCache | null = null;
let build: AsyncGenerator<EmbeddingCacheStatus, void> | null = null;

answerQuestions<EmbeddingQuestion, unknown>(async (question) => {
  const [method] = question;
  if (method === 'close') {
    await build?.return();
    cache?.close();
    return endThread();
  }
  cache ??= createKeywordEmbeddingCache({
    ...files,
    keywords: readKeywords(analyticsFile),
    maxLength: 128,
  });
  if (method === 'suggest') return cache.suggest(question[1], question[2], question[3]);
  if (method === 'build') return nextStep(cache);
  return cache.getStatus();
});

/** Null at the end of the build. */
async function nextStep(from: KeywordEmbeddingCache): Promise<EmbeddingCacheStatus | null> {
  build ??= from.build();
  try {
    const { value, done } = await build.next();
    if (done) build = null;
    return value ?? null;
  } catch (error) {
    build = null;
    throw error;
  }
}
