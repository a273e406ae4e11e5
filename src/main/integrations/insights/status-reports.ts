import type { InsightsLocalAsset, InsightsStatus } from '../../../shared/records/insights.ts';
import { insightsAgencyName } from '../../../shared/rules/insights-agencies.ts';
import { readInsightsMatches } from './companion-database.ts';

/** What the companion app says of one file at one agency that we know too. */
export interface StatusReport {
  path: string;
  agency: string;
  status: InsightsStatus;
  onlineAt: string | null;
  uploadedAt: string | null;
}

export type StatusReports = { ok: true; reports: StatusReport[] } | { ok: false; error: string };

/** Much less than the matched rows themselves, which would take the program's attention to receive. */
export function readStatusReports(candidates: readonly string[], assets: InsightsLocalAsset[]): StatusReports {
  const answer = readInsightsMatches(candidates, assets);
  if (!answer.ok) return answer;
  const reports = answer.matches.flatMap(({ path, rows }) =>
    rows.flatMap(({ agency_id, insightsStatus: status, insightsOnlineAt, insightsUploadAt }) => {
      const agency = insightsAgencyName(agency_id);
      if (!agency || !status) return [];
      return [{ path, agency, status, onlineAt: insightsOnlineAt || null, uploadedAt: insightsUploadAt || null }];
    }),
  );
  return { ok: true, reports };
}
