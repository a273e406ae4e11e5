import { depositphotos } from '../../../../shared/agencies/depositphotos.ts';
import { gettyImages } from '../../../../shared/agencies/getty-images.ts';
import type { AssetMetadata, AssetRecord, TechnicalMetadata } from '../../../../shared/records/asset.ts';
import type { PreflightInfo, UploadItem } from '../../../../shared/records/upload.ts';
import { countryFromLocation } from '../../../../shared/rules/country-from-location.ts';
import { ui } from '../../../../shared/ui.ts';
import type { GetDatabase } from '../../../persistence/operations.ts';
import { UploadFailure } from './upload-failure.ts';

const GETTY = gettyImages.name;
const SENDABLE = ['in queue', 'queued', 'uploading', 'to upload', 'ready to upload'];

/** Getty's dictionary, as far as uploads need it. */
export interface GettyKeywordLibrary {
  request(kind: 'validate', input: { metadata: AssetMetadata }): Promise<{ issues: string[] }>;
}

interface CheckDependencies {
  getDatabase: GetDatabase;
  getGettyKeywordLibrary(): GettyKeywordLibrary | null;
  inspectAsset(path: string): Promise<AssetRecord | null>;
}

/** Whether a job's file may go to its agency now. Every "no" is an `UploadFailure`. */
export function createUploadCheck({ getDatabase, getGettyKeywordLibrary, inspectAsset }: CheckDependencies) {
  return async (job: UploadItem): Promise<PreflightInfo> => {
    await measurePreview(job, inspectAsset);
    const info = getDatabase()?.getUploadPreflightInfo(job.sourcePath, job.agency);
    if (!info) throw new UploadFailure(ui('Asset is no longer in the library.'), 'preflight');
    requireTaken(info);
    if (job.agency === GETTY) await requireGettyKeywords(info.metadata, getGettyKeywordLibrary());
    requireQueued(info);
    return info;
  };
}

/**
 * Depositphotos judges a vector by the picture beside it, whose measures the library then knows. Answers them; null for
 * anything else.
 */
export async function measurePreview(
  { agency, sourcePath }: UploadItem,
  inspectAsset: CheckDependencies['inspectAsset'],
): Promise<TechnicalMetadata | null> {
  if (agency !== depositphotos.name || !depositphotos.packagedVectors?.test(sourcePath)) return null;
  return (await inspectAsset(sourcePath))?.depositphotosPreviewTechnical ?? null;
}

/** What the file and its words are like. */
function requireTaken({ agency, metadata, mediaEligibilityIssue, metadataIssue }: PreflightInfo): void {
  refuseFor(mediaEligibilityIssue);
  refuseFor(metadataIssue);
  if (agency === GETTY && !countryFromLocation(metadata.location)) {
    refuseFor(ui('Getty Images / iStock requires a country in the Location field before upload.'));
  }
}

/** What has become of it there, and elsewhere. */
function requireQueued(info: PreflightInfo): void {
  const { agency, deliveryStatus = '' } = info;
  if (info.filenameIssue) throw new UploadFailure(filenameRefusal(info), 'filename');
  refuseFor(info.exclusiveConflict);
  if (!info.agencyIncluded) refuseFor(ui('This agency or media type is excluded in Agency inclusion.'));
  const status = deliveryStatus.toLowerCase();
  if (['not eligible', 'rejected', 'excluded'].includes(status)) {
    refuseFor(ui`Asset status “${deliveryStatus}” does not allow upload to ${agency}.`);
  }
  if (!SENDABLE.includes(status)) refuseFor(ui`Asset is not queued for ${agency}.`);
}

function refuseFor(issue: string | null): void {
  if (issue) throw new UploadFailure(issue, 'eligibility');
}

export const filenameRefusal = ({ agency, filenameIssue }: PreflightInfo): string =>
  ui`Filename does not meet ${agency} requirements. ${filenameIssue}`;

export async function requireGettyKeywords(
  metadata: AssetMetadata,
  library: GettyKeywordLibrary | null,
): Promise<void> {
  if (!library) throw new UploadFailure(ui('The Getty dictionary is unavailable.'), 'eligibility');
  const { issues } = await library.request('validate', { metadata });
  refuseFor(issues.join(' '));
}
