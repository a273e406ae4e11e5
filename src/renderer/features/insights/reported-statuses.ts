import type { AgencyDeliveryDetails, DeliveryState, DeliveryStatus } from '../../../shared/records/asset.ts';
import type { InsightsRow } from '../../../shared/records/insights.ts';
import { insightsAgencyName } from '../../../shared/rules/insights-agencies.ts';

/** What is to become of an asset, by agency name. */
export type ReportedStatuses = Record<string, { status: DeliveryStatus } & Partial<AgencyDeliveryDetails>>;

/** What has happened at an agency, and can be over again when the agency no longer has the file. */
const UPLOADED: ReadonlySet<string> = new Set(['Uploaded', 'In review', 'To correct', 'Rejected']);
/** The upload queue itself tells what becomes of these. */
const QUEUED: ReadonlySet<string> = new Set(['In queue', 'Queued', 'Uploading']);

/** The statuses and dates in which the rows differ from what the asset has. */
export function reportedStatuses(
  { agencies = {}, agencyMetadata = {} }: DeliveryState = {},
  rows: readonly InsightsRow[],
): ReportedStatuses {
  const wanted: ReportedStatuses = {};
  for (const { agency_id, insightsStatus: reported, insightsOnlineAt, insightsUploadAt } of rows) {
    const agency = insightsAgencyName(agency_id);
    if (!agency || !reported) continue;
    const before = wanted[agency]?.status ?? agencies[agency];
    if (QUEUED.has(before ?? '')) continue;
    const details = { ...agencyMetadata[agency], ...wanted[agency] };
    const uploadedAt = !details.insightsUploadAt && insightsUploadAt ? { insightsUploadAt } : {};
    if (reported === 'Gone') {
      // What can be done with it now is found out wherever it is shown.
      if (UPLOADED.has(before ?? '')) wanted[agency] = { ...uploadedAt, status: 'To upload', onlineAt: null };
      continue;
    }
    const onlineAt = !details.onlineAt && insightsOnlineAt ? { onlineAt: insightsOnlineAt } : {};
    const dates = { ...uploadedAt, ...onlineAt };
    if (reported !== before || Object.keys(dates).length > 0) {
      wanted[agency] = { ...wanted[agency], ...dates, status: reported };
    }
  }
  return wanted;
}
