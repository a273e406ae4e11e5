import type { AgencyDeliveryDetails, DeliveryState, DeliveryStatus } from '../../../shared/records/asset.ts';
import { isRecord } from '../../../shared/values.ts';
import type { AgencyColumns, AgencyRow } from './rows.ts';

interface DeliveryEntry {
  agency: string;
  status: DeliveryStatus;
  details: Partial<AgencyDeliveryDetails>;
}

/** A delivery state by agency. An agency may give its details together with its status. */
export function deliveryEntries(delivery: DeliveryState | null | undefined): DeliveryEntry[] {
  return Object.entries(delivery?.agencies ?? {}).map(([agency, value]: [string, unknown]) => {
    const { status, ...ownDetails } = isRecord(value) ? value : { status: value };
    return {
      agency,
      status: (status || 'Not submitted') as DeliveryStatus,
      details: { ...delivery?.agencyMetadata?.[agency], ...ownDetails },
    };
  });
}

/** The stored values of one asset at one agency. */
export const agencyDetails = (row: AgencyRow): AgencyDeliveryDetails => ({
  category1: row.category_1,
  category2: row.category_2,
  lastUploadedAt: row.last_uploaded_at,
  onlineAt: row.online_at,
  insightsUploadAt: row.morvessa_uploaded_at,
  remoteFilename: row.remote_filename,
  note: row.upload_note,
});

export function agencyColumns(
  assetId: string,
  agencyId: string,
  status: DeliveryStatus,
  details: Partial<AgencyDeliveryDetails>,
): AgencyColumns {
  return {
    asset_id: assetId,
    agency_id: agencyId,
    category_1: details.category1 ?? '',
    category_2: details.category2 ?? '',
    delivery_status: status,
    last_uploaded_at: details.lastUploadedAt ?? null,
    online_at: details.onlineAt ?? null,
    morvessa_uploaded_at: details.insightsUploadAt ?? null,
    remote_filename: details.remoteFilename ?? null,
    upload_note: details.note ?? null,
  };
}
