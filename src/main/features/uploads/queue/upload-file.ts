import { rm } from 'node:fs/promises';
import { ui } from '../../../../shared/ui.ts';
import { stateAt } from '../../../platform/file-state.ts';
import { hashFile } from '../../../platform/hash-file.ts';
import type { AgencyCopies } from '../agency-copies.ts';
import type { SilentCopies } from '../silent-copies.ts';
import type { UploadCopy } from '../upload-copy.ts';
import type { ClaimedUpload } from './job-runner.ts';
import { isPackaged } from './remote-target.ts';
import { UploadFailure } from './upload-failure.ts';

/** What is sent: the source file itself, or what was made of it for this one agency. */
export interface UploadFile extends Pick<UploadCopy, 'path' | 'size' | 'fingerprint'> {
  copy: UploadCopy | null;
}

export interface CopyDependencies
  extends AgencyCopies,
    Pick<SilentCopies, 'createSilentVideoUploadCopy' | 'cleanupUnusedSilentVideoCopies'> {}

export async function prepareUploadFile(upload: ClaimedUpload, dependencies: CopyDependencies): Promise<UploadFile> {
  const { job, source } = upload;
  const copy = await makeCopy(upload, dependencies);
  // A copy that serves other agencies too goes with the last of their uploads.
  if (copy?.reusable) upload.cleanUps.push(dependencies.cleanupUnusedSilentVideoCopies);
  else if (copy) upload.cleanUps.push(() => rm(copy.directory, { recursive: true, force: true }));
  // The copy may be of two versions, and the library would know neither.
  const isTouched = copy && (await stateAt(job.sourcePath)) !== source.state;
  if (isTouched && (await hashFile(job.sourcePath)) !== source.fingerprint) {
    const message = ui('Source file changed during transfer. The remote partial file was not finalized.');
    throw new UploadFailure(message, 'source-changed');
  }
  return copy
    ? { path: copy.path, size: copy.size, fingerprint: copy.fingerprint, copy }
    : { path: job.sourcePath, size: source.size, fingerprint: source.fingerprint, copy };
}

async function makeCopy(
  { job, info, target, source, log }: ClaimedUpload,
  copies: CopyDependencies,
): Promise<UploadCopy | null> {
  const { agency, sourcePath } = job;
  if (agency === 'Shutterstock') {
    const copy = await copies.createShutterstockMetadataUploadCopy(sourcePath, info.metadata);
    const method = 'temporary copy; source preserved';
    if (copy) log('metadata.shutterstock-title-description-swapped', { method });
    if (copy) return copy;
  }
  if (isPackaged(job) && agency === 'Depositphotos') {
    return copies.createDepositphotosUploadPackage(sourcePath, info.metadata);
  }
  if (isPackaged(job)) {
    const copy = await copies.createPond5EpsUploadPackage(sourcePath, info.metadata);
    log('upload.pond5-eps-packaged', { remoteFilename: target.remoteName, files: 2 });
    return copy;
  }
  if (!job.withoutSound) return null;
  const copy = await copies.createSilentVideoUploadCopy(sourcePath, source.fingerprint);
  if (copy) log('video.audio-removed-for-upload', { method: 'temporary stream-copy; source preserved' });
  return copy;
}
