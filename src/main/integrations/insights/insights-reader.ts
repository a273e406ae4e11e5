import { join } from 'node:path';
import { createWorkerClient } from '../../platform/worker-client.ts';
import type { readInsightsMatches, testInsightsDatabase } from './companion-database.ts';
import type { readStatusReports } from './status-reports.ts';

/** What can be asked of the companion app's database. */
export interface InsightsQuestions {
  test: typeof testInsightsDatabase;
  match: typeof readInsightsMatches;
  reports: typeof readStatusReports;
}

export type InsightsReader = {
  [Name in keyof InsightsQuestions]: (
    ...args: Parameters<InsightsQuestions[Name]>
  ) => Promise<ReturnType<InsightsQuestions[Name]>>;
};

/** Reads on a thread of its own: a search through the companion app's tables, or the wait for its lock, takes seconds. */
export function createInsightsReader(appRoot: string): InsightsReader {
  const ask = createWorkerClient<[name: string, ...args: unknown[]], never>(
    join(appRoot, 'src/main/integrations/insights/insights.worker.js'),
  );
  return {
    test: (...args) => ask(['test', ...args]),
    match: (...args) => ask(['match', ...args]),
    reports: (...args) => ask(['reports', ...args]),
  };
}
