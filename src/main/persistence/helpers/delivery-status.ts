import type { AssetMetadata, DeliveryStatus } from '../../../shared/records/asset.ts';
import {
  checkedAgencyMetadataIssue,
  gettyMetadataReady,
  videoHivePriceIssue,
} from '../../../shared/rules/agency-metadata.ts';
import { isMetadataReady } from '../../../shared/rules/metadata-readiness.ts';
import * as videoHive from '../../../shared/rules/requirements/video-hive.ts';
import { customAgencyStatus, historicalStatuses, isCustomAgency } from './agency-names.ts';

export const GETTY = 'Getty Images / iStock';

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
  const status = stored === 'Not eligible' ? statusOnceEligible(agency, asset) : stored;
  return isWaitingForUpload(status) && !isReadyFor(agency, asset.metadata) ? 'Metadata' : status;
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
  if (agencyOwnIssue(agency, asset)) return 'Metadata';
  if (isCustomAgency(agency, agencyNames)) return customAgencyStatus(agency, stored, agencyNames);
  return asset.filenameIssue ? 'Metadata' : null;
}

/** Older libraries hold the second name. */
export function isWaitingForUpload(status: DeliveryStatus): boolean {
  return status === 'To upload' || status === 'Ready to upload';
}

/** What the agencies with rules of their own for prices and words object to, or the empty text. */
export function agencyOwnIssue(
  agency: string,
  { metadata, isVideo }: Pick<JudgedAsset, 'metadata' | 'isVideo'>,
): string {
  if (agency === 'VideoHive') return videoHivePriceIssue(metadata) || videoHive.metadataIssue(metadata);
  return checkedAgencyMetadataIssue(agency, metadata, isVideo);
}

function statusOnceEligible(agency: string, { metadata, metadataReady }: JudgedAsset): DeliveryStatus {
  const isReady = agency === GETTY ? gettyMetadataReady(metadata) : metadataReady;
  return isReady ? 'To upload' : 'Metadata';
}

function isReadyFor(agency: string, metadata: AssetMetadata): boolean {
  return agency === GETTY ? gettyMetadataReady(metadata) : isMetadataReady(metadata);
}
