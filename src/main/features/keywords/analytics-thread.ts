/*
 * Starts a worker for the keyword statistics and wraps its questions in typed promises. Opening is
 * the first question, so a file that cannot be read shows before a caller gets the thread; lookups
 * and completions then go to the same worker until it is closed.
 */
import { join } from 'node:path';
import type { KeywordAnalyticsRow } from '../../../shared/records/keyword.ts';
import { createWorkerClient } from '../../platform/worker-client.ts';

export type AnalyticsQuestion =
  | [method: 'open' | 'close']
  | [method: 'lookup', terms: unknown]
  | [method: 'complete', prefix: unknown, limit: unknown];

/** The keyword statistics, read and searched on a thread of their own. */
export interface AnalyticsThread {
  lookup(terms: unknown): Promise<Record<string, KeywordAnalyticsRow>>;
  complete(prefix: unknown, limit: unknown): Promise<string[]>;
  close(): Promise<unknown>;
}

/** Answers when all is read; fails when the file cannot be. */
export async function openAnalyticsThread(appRoot: string, analyticsFile: string): Promise<AnalyticsThread> {
  const script = join(appRoot, 'src/main/features/keywords/analytics.worker.js');
  const ask = createWorkerClient<AnalyticsQuestion, unknown>(script, analyticsFile);
  // After a failed opening the worker would live on with nobody to close it, so it is ended before
  // the error is passed on.
  await ask(['open']).catch(async (error) => {
    await ask(['close']);
    throw error;
  });
  return {
    lookup: (terms) => ask(['lookup', terms]) as Promise<Record<string, KeywordAnalyticsRow>>,
    complete: (prefix, limit) => ask(['complete', prefix, limit]) as Promise<string[]>,
    close: () => ask(['close']),
  };
}
