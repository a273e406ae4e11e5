import { parse } from 'node:path';
import { dreamstime } from '../../../../shared/agencies/dreamstime.ts';
import { agencyNamed } from '../../../../shared/agencies/index.ts';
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
  const remoteFolder = agencyNamed(job.agency)?.folderFor?.({ ...job, metadata }) ?? null;
  return { remoteName: remoteNameOf(job), ...(remoteFolder !== null && { remoteFolder }) };
}

/** An interrupted upload keeps its first name: under it lies what the server has already. */
export function remoteNameOf(job: NamedJob): string {
  const { name, ext } = parse(job.filename);
  if (isDreamstimeVector(job)) return safeRemoteName(pairedStem(job) + ext);
  if (isPackaged(job)) return safeRemoteName(`${name}.zip`);
  return (!job.allowDuplicateUpload && job.remoteFilename) || safeRemoteName(job.filename);
}

/** It is sent together with its picture. */
export const isPackaged = ({ agency, filename }: Pick<NamedJob, 'agency' | 'filename'>): boolean =>
  agencyNamed(agency)?.packagedVectors?.test(filename) === true;

/** Its JPEG is sent as a file of its own. */
export const isPaired = ({ agency, filename }: Pick<NamedJob, 'agency' | 'filename'>): boolean =>
  agencyNamed(agency)?.pairedVectors?.test(filename) === true;

export const isDreamstimeVector = (job: Pick<NamedJob, 'agency' | 'filename'>): boolean =>
  job.agency === dreamstime.name && isPaired(job);

/** Dreamstime finds a vector's picture by their common stem, and takes short names only. */
export function pairedStem({ id, filename }: Pick<NamedJob, 'id' | 'filename'>): string {
  const length = Math.max(1, LONGEST_PAIRED_STEM - String(id).length - 1);
  return `${parse(filename).name.slice(0, length)}_${id}`;
}
