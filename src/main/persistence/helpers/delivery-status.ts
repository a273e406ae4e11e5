import type { AssetMetadata, DeliveryStatus } from '../../../shared/records/asset.ts';
import { agencyMetadataIssue, agencyMetadataReady } from '../../../shared/rules/agency-metadata.ts';
import { customAgencyStatus, historicalStatuses, isCustomAgency } from './agency-names.ts';

/** What the rules know of an asset, whatever the agency. */
export interface JudgedAsset {
  metadata: AssetMetadata;
  isVideo: boolean;
  /** The flag of the last save. */
  metadataReady: boolean;
  /** What the standard agencies object to in its name, or the empty text. */
  filenameIssue: string;
  mediaIssue(agency: string): string;
}

/** The status to show for a stored one. What happened stays; everything else follows from today's rules. */
export function shownStatus(
  agency: string,
  stored: DeliveryStatus,
  asset: JudgedAsset,
  agencyNames: readonly string[],
): DeliveryStatus {
  const decided = statusWithoutWords(agency, stored, asset, agencyNames);
  if (decided) return decided;
  const onceEligible = agencyMetadataReady(asset, agency, asset.metadataReady) ? 'To upload' : 'Metadata';
  const status = stored === 'Not eligible' ? onceEligible : stored;
  return isWaitingForUpload(status) && !agencyMetadataReady(asset, agency) ? 'Metadata' : status;
}

/** The same for an upload: incomplete words, which the other agencies take, do not stop it. */
export function uploadStatus(
  agency: string,
  stored: DeliveryStatus,
  asset: JudgedAsset,
  agencyNames: readonly string[],
): DeliveryStatus {
  return statusWithoutWords(agency, stored, asset, agencyNames) ?? stored;
}

/** Null when nothing but the asset's words can stand in the way. */
function statusWithoutWords(
  agency: string,
  stored: DeliveryStatus,
  asset: JudgedAsset,
  agencyNames: readonly string[],
): DeliveryStatus | null {
  if (historicalStatuses.has(stored)) return stored;
  if (asset.mediaIssue(agency)) return 'Not eligible';
  if (agencyMetadataIssue(asset, agency)) return 'Metadata';
  if (isCustomAgency(agency, agencyNames)) return customAgencyStatus(agency, stored, agencyNames);
  return asset.filenameIssue ? 'Metadata' : null;
}

/** Older libraries hold the second name. */
export function isWaitingForUpload(status: DeliveryStatus): boolean {
  return status === 'To upload' || status === 'Ready to upload';
}
