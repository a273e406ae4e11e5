/*
 * Answers the questions sent to the worker thread: the first item of a message names the reading
 * function, and the rest are passed on as its arguments.
 */
import { answerQuestions } from '../../platform/worker-script.ts';
import { readInsightsMatches, testInsightsDatabase } from './companion-database.ts';
import type { InsightsQuestions } from './insights-reader.ts';
import { readStatusReports } from './status-reports.ts';

const answers: InsightsQuestions = {
  test: testInsightsDatabase,
  match: readInsightsMatches,
  reports: readStatusReports,
};

answerQuestions(([name, ...args]: [keyof InsightsQuestions, ...never[]]) =>
  (answers[name] as (...args: never[]) => unknown)(...args),
);
