import { stat } from 'node:fs/promises';
import { basename, parse } from 'node:path';
import { ui } from '../../../../shared/ui.ts';
import { safeRemoteName } from '../../../integrations/transports/remote-name.ts';
import type { TransferOptions, Transfers } from '../../../integrations/transports/types.ts';
import type { HashFile } from '../../../platform/hash-file.ts';
import { untilAborted } from '../../../platform/until-aborted.ts';
import type { ClaimedUpload } from './job-runner.ts';
import { pairedStem } from './remote-target.ts';
import { UploadFailure } from './upload-failure.ts';

interface CompanionDependencies {
  uploadToAgency: Transfers['uploadToAgency'];
  hashFile: HashFile;
}

/** What the companion's transfer has in common with the vector's. */
type CommonOptions = Pick<TransferOptions, 'credentials' | 'onClient' | 'onLog'>;

/** Sends the JPEG that Dreamstime and 123RF want beside a vector, under the vector's stem. */
export async function uploadVectorCompanion(
  { job, info, target, signal }: ClaimedUpload,
  common: CommonOptions,
  { uploadToAgency, hashFile }: CompanionDependencies,
): Promise<void> {
  const path = requireCompanion(info);
  const state = await stat(path);
  if (!state.isFile()) throw new Error(ui`The matching ${job.agency} JPEG is not a file.`);
  const fingerprint = await untilAborted(hashFile(path), signal);
  const stem = job.agency === 'Dreamstime' ? pairedStem(job) : parse(job.filename).name;
  await uploadToAgency({
    ...common,
    job: {
      ...job,
      id: `${job.id}-jpeg`,
      filename: basename(path),
      sourcePath: path,
      fileSizeBytes: state.size,
      // As if all had been sent: a file of this name and size on the server is then this very one.
      bytesSent: state.size,
      fingerprint,
      mediaKind: 'photo',
      resetPartial: true,
    },
    remoteName: safeRemoteName(stem + parse(path).ext.toLowerCase()),
    ...(job.agency === '123RF' && target.remoteFolder !== undefined && { remoteFolder: target.remoteFolder }),
    fingerprint,
    signal,
    verifySource: async (sent) => {
      if (sent === fingerprint) return;
      throw new UploadFailure(ui`The matching ${job.agency} JPEG changed during upload.`, 'source-changed');
    },
    onResume: () => {},
    onProgress: () => {},
  });
}

export function requireCompanion({ agency, epsJpegCompanionPath }: ClaimedUpload['info']): string {
  if (epsJpegCompanionPath) return epsJpegCompanionPath;
  throw new UploadFailure(ui`The matching ${agency} JPG/JPEG is missing.`, 'eligibility');
}
