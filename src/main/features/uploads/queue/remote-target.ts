import { parse } from 'node:path';
import type { PreflightInfo, UploadJob } from '../../../../shared/records/upload.ts';
import { safeRemoteName } from '../../../integrations/transports/remote-name.ts';

/** Where a file lands on its agency's server. */
export interface RemoteTarget {
  remoteName: string;
  /** Absent for the login's own folder, or the agency's usual one. */
  remoteFolder?: string;
}

type NamedJob = Pick<UploadJob, 'id' | 'agency' | 'filename' | 'mediaKind' | 'allowDuplicateUpload' | 'remoteFilename'>;

const LONGEST_PAIRED_STEM = 24;

export function remoteTargetOf(job: NamedJob, { metadata }: Pick<PreflightInfo, 'metadata'>): RemoteTarget {
  const remoteFolder = remoteFolderOf(job, metadata);
  return { remoteName: remoteNameOf(job), ...(remoteFolder !== null && { remoteFolder }) };
}

/** An interrupted upload keeps its first name: under it lies what the server has already. */
export function remoteNameOf(job: NamedJob): string {
  const { name, ext } = parse(job.filename);
  if (isDreamstimeVector(job)) return safeRemoteName(pairedStem(job) + ext);
  if (isPackaged(job)) return safeRemoteName(`${name}.zip`);
  return (!job.allowDuplicateUpload && job.remoteFilename) || safeRemoteName(job.filename);
}

/** Pond5 and Depositphotos get a vector together with its picture. */
export const isPackaged = ({ agency, filename }: Pick<NamedJob, 'agency' | 'filename'>): boolean =>
  (agency === 'Pond5' && /\.eps$/i.test(filename)) || (agency === 'Depositphotos' && /\.(eps|ai)$/i.test(filename));

export const isDreamstimeVector = ({ agency, filename }: Pick<NamedJob, 'agency' | 'filename'>): boolean =>
  agency === 'Dreamstime' && /\.(eps|svg|ai)$/i.test(filename);

/** Dreamstime finds a vector's picture by their common stem, and takes short names only. */
export function pairedStem({ id, filename }: Pick<NamedJob, 'id' | 'filename'>): string {
  const length = Math.max(1, LONGEST_PAIRED_STEM - String(id).length - 1);
  return `${parse(filename).name.slice(0, length)}_${id}`;
}

function remoteFolderOf(job: NamedJob, { editorial, aiGenerated }: PreflightInfo['metadata']): string | null {
  const { agency, mediaKind, filename } = job;
  if (isDreamstimeVector(job) || (agency === 'Dreamstime' && /\.png$/i.test(filename))) return 'additional';
  return rf123RemoteFolder(agency, mediaKind, filename, Boolean(editorial), Boolean(aiGenerated));
}

/** Null for the login's saved folder, or the server's root. */
export function rf123RemoteFolder(
  agency: string,
  mediaKind: string,
  filename: string,
  editorial: boolean,
  aiGenerated: boolean,
): string | null {
  if (agency !== '123RF') return null;
  if (mediaKind === 'video') return aiGenerated ? 'ai_video' : editorial ? 'editorial' : null;
  if (/\.eps$/i.test(filename)) return editorial ? 'vector/editorial' : 'vector';
  return aiGenerated ? 'ai_image' : editorial ? 'editorial' : null;
}
