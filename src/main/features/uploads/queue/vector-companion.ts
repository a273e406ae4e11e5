import { stat } from 'node:fs/promises';
import { basename, parse } from 'node:path';
import { ui } from '../../../../shared/ui.ts';
import { safeRemoteName } from '../../../integrations/transports/remote-name.ts';
import type { HashFile } from '../../../platform/hash-file.ts';
import { untilAborted } from '../../../platform/until-aborted.ts';
import type { SentFile } from './agency-files.ts';
import type { ClaimedUpload } from './job-runner.ts';
import { isDreamstimeVector } from './remote-target.ts';
import { UploadFailure } from './upload-failure.ts';

/** The JPEG that Dreamstime and 123RF want beside a vector, under the vector's stem. */
export async function vectorCompanion(
  { job, info, target, signal }: ClaimedUpload,
  hashFile: HashFile,
): Promise<SentFile> {
  const path = requireCompanion(info);
  const state = await stat(path);
  if (!state.isFile()) throw new Error(ui`The matching ${job.agency} JPEG is not a file.`);
  const remoteName = safeRemoteName(parse(target.remoteName).name + parse(path).ext.toLowerCase());
  return {
    part: 'picture',
    jobIds: [job.id],
    agency: job.agency,
    mediaKind: 'photo',
    path,
    filename: basename(path),
    size: state.size,
    fingerprint: await untilAborted(hashFile(path), signal),
    // Dreamstime has a folder for vectors alone.
    target: isDreamstimeVector(job) ? { remoteName } : { ...target, remoteName },
    isRepeat: Boolean(job.allowDuplicateUpload),
  };
}

export function requireCompanion({ agency, epsJpegCompanionPath }: ClaimedUpload['info']): string {
  if (epsJpegCompanionPath) return epsJpegCompanionPath;
  throw new UploadFailure(ui`The matching ${agency} JPG/JPEG is missing.`, 'eligibility');
}
