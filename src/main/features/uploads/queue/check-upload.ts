import { open } from 'node:fs/promises';
import type { AssetMetadata, AssetRecord } from '../../../../shared/records/asset.ts';
import type { PreflightInfo, UploadItem, UploadJob } from '../../../../shared/records/upload.ts';
import { countryFromLocation } from '../../../../shared/rules/country-from-location.ts';
import type { GetDatabase } from '../../../persistence/operations.ts';
import { UploadFailure } from './upload-failure.ts';

const GETTY = 'Getty Images / iStock';
const SENDABLE = ['in queue', 'queued', 'uploading', 'to upload', 'ready to upload'];

/** Getty's dictionary, as far as uploads need it. */
export interface GettyKeywordLibrary {
  request(kind: 'validate', input: { metadata: AssetMetadata }): Promise<{ issues: string[] }>;
}

interface CheckDependencies {
  getDatabase: GetDatabase;
  getGettyKeywordLibrary(): GettyKeywordLibrary | null;
  inspectAsset(path: string): Promise<AssetRecord | null>;
  /** Agencies read the words inside the file: brings these and the library's together. */
  settleWords(path: string): Promise<void>;
}

/** Whether a job's file may go to its agency now. Every "no" is an `UploadFailure`. */
export function createUploadCheck({
  getDatabase,
  getGettyKeywordLibrary,
  inspectAsset,
  settleWords,
}: CheckDependencies) {
  return async (job: UploadJob): Promise<PreflightInfo> => {
    await measurePreview(job, inspectAsset);
    await readEligible(job);
    await settleWords(job.sourcePath);
    // Another program may have changed the words, or the whole picture.
    const info = await readEligible(job);
    const size = await sizeOfReadable(job.sourcePath);
    if (size === null) throw new Error('Source path is not a file.');
    if (info.fileSizeBytes && info.fileSizeBytes !== size) {
      throw new UploadFailure('Source file size changed since it was added to the queue.', 'source-changed');
    }
    return { ...info, fileSizeBytes: size };
  };

  async function readEligible({ sourcePath, agency }: UploadJob): Promise<PreflightInfo> {
    const info = getDatabase()?.getUploadPreflightInfo(sourcePath, agency);
    if (!info) throw new UploadFailure('Asset is no longer in the library.', 'preflight');
    requireTaken(info);
    if (agency === GETTY) await requireGettyKeywords(info.metadata, getGettyKeywordLibrary());
    requireQueued(info);
    return info;
  }
}

/** Depositphotos judges a vector by the picture beside it, whose measures the library then knows. */
export async function measurePreview(
  { agency, sourcePath }: UploadItem,
  inspectAsset: CheckDependencies['inspectAsset'],
): Promise<void> {
  if (agency === 'Depositphotos' && /\.(eps|ai)$/i.test(sourcePath)) await inspectAsset(sourcePath);
}

/** What the file and its words are like. */
function requireTaken({ agency, metadata, mediaEligibilityIssue, metadataIssue }: PreflightInfo): void {
  refuseFor(mediaEligibilityIssue);
  refuseFor(metadataIssue);
  if (agency === GETTY && !countryFromLocation(metadata.location)) {
    refuseFor('Getty Images / iStock requires a country in the Location field before upload.');
  }
}

/** What has become of it there, and elsewhere. */
function requireQueued(info: PreflightInfo): void {
  const { agency, deliveryStatus = '' } = info;
  if (info.filenameIssue) throw new UploadFailure(filenameRefusal(info), 'filename');
  refuseFor(info.exclusiveConflict);
  if (!info.agencyIncluded) refuseFor('This agency or media type is excluded in Agency inclusion.');
  const status = deliveryStatus.toLowerCase();
  if (['not eligible', 'rejected', 'excluded'].includes(status)) {
    refuseFor(`Asset status “${deliveryStatus}” does not allow upload to ${agency}.`);
  }
  if (!SENDABLE.includes(status)) refuseFor(`Asset is not queued for ${agency}.`);
}

function refuseFor(issue: string | null): void {
  if (issue) throw new UploadFailure(issue, 'eligibility');
}

export const filenameRefusal = ({ agency, filenameIssue }: PreflightInfo): string =>
  `Filename does not meet ${agency} requirements. ${filenameIssue}`;

export async function requireGettyKeywords(
  metadata: AssetMetadata,
  library: GettyKeywordLibrary | null,
): Promise<void> {
  if (!library) throw new UploadFailure('The Getty dictionary is unavailable.', 'eligibility');
  const { issues } = await library.request('validate', { metadata });
  refuseFor(issues.join(' '));
}

/** Null for anything but a file. Fails when it is away, or cannot be read. */
export async function sizeOfReadable(path: string): Promise<number | null> {
  const file = await open(path, 'r');
  try {
    const state = await file.stat();
    if (!state.isFile()) return null;
    await file.read(Buffer.alloc(1), 0, 1, 0);
    return state.size;
  } finally {
    await file.close().catch(() => {});
  }
}
