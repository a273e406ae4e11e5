/*
 * Answers the questions of the analytics thread from one set of statistics, opened by the first
 * question other than close and kept for the later ones.
 */
import { workerData } from 'node:worker_threads';
import { answerQuestions, endThread } from '../../platform/worker-script.ts';
import type { AnalyticsQuestion } from './analytics-thread.ts';
import { type KeywordAnalytics, openKeywordAnalytics } from './keyword-analytics.ts';

let analytics: KeywordAnalytics | null = null;

answerQuestions<AnalyticsQuestion, unknown>((question) => {
  const [method] = question;
  // Comes before the opening, so that a worker whose file failed can still be ended.
  if (method === 'close') return endThread();
  analytics ??= openKeywordAnalytics(workerData);
  if (method === 'lookup') return analytics.lookup(question[1]);
  if (method === 'complete') return analytics.complete(question[1], question[2]);
});
