import { join } from 'node:path';
import type { EmbeddingCacheStatus, RankedKeyword } from '../../../shared/records/keyword.ts';
import { createWorkerClient } from '../../platform/worker-client.ts';
import './private-model.ts';

export interface EmbeddingFiles {
  /** Its keywords are those that can be suggested. */
  analyticsFile: string;
  databasePath: string;
  modelPath: string;
  seedPath: string | null;
}

export type EmbeddingQuestion =
  [method: 'status' | 'build' | 'close'] | [method: 'suggest', text: string, excluded: string[], limit: number];

/** Model, vectors and ranking, on a thread of their own. */
export interface EmbeddingsThread {
  getStatus(): Promise<EmbeddingCacheStatus>;
  /** Joins the build that is running. */
  build(): Promise<EmbeddingCacheStatus>;
  suggest(text: string, excluded: string[], limit: number): Promise<RankedKeyword[]>;
  /** Ends a build between two of its steps; the next one goes on from there. */
  close(): Promise<unknown>;
}

/** Answers when the file is open and a prepared one taken over; fails when that cannot be. */
export async function openEmbeddingsThread(
  appRoot: string,
  files: EmbeddingFiles,
  onProgress: (status: EmbeddingCacheStatus) => void,
): Promise<EmbeddingsThread> {
  const script = join(appRoot, 'src/main/features/keywords/embeddings.worker.js');
  const ask = createWorkerClient<EmbeddingQuestion, unknown>(script, files);
  const askStatus = (method: 'status' | 'build') => ask([method]) as Promise<EmbeddingCacheStatus | null>;
  let isClosed = false;
  let running: Promise<EmbeddingCacheStatus> | null = null;
  let last = (await askStatus('status').catch(async (error) => {
    await ask(['close']);
    throw error;
  })) as EmbeddingCacheStatus;

  const getStatus = async () => {
    if (!isClosed) last = (await askStatus('status')) ?? last;
    return last;
  };
  const runBuild = async () => {
    for (let status = await askStatus('build'); status; status = isClosed ? null : await askStatus('build')) {
      last = status;
      onProgress(status);
    }
    return getStatus();
  };
  return {
    getStatus,
    build: () => {
      running ??= runBuild().finally(() => {
        running = null;
      });
      return running;
    },
    suggest: async (...request) => {
      if (isClosed) throw new Error('The local keyword model is closing.');
      return ask(['suggest', ...request]) as Promise<RankedKeyword[]>;
    },
    close: () => {
      isClosed = true;
      return ask(['close']);
    },
  };
}
