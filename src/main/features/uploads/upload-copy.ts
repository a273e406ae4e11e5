import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

/** A file prepared for one agency, to be sent in place of the source, which itself never changes. */
export interface UploadCopy {
  directory: string;
  path: string;
  size: number;
  fingerprint: string;
  /** ZIP packages only. */
  remoteName?: string;
  /** True: it lies in a cache and stays; otherwise the caller deletes `directory` after the upload. */
  reusable?: boolean;
}

type CopyFailureCode = 'eligibility' | 'insufficient-disk-space' | 'video-audio-processing';

export class UploadCopyError extends Error {
  readonly failureCode: CopyFailureCode;

  constructor(message: string, failureCode: CopyFailureCode) {
    super(message);
    this.name = 'UploadCopyError';
    this.failureCode = failureCode;
  }
}

/** Makes something in a new temporary folder, which is left to the caller only after a success. */
export async function inTemporaryFolder<T>(prefix: string, make: (folder: string) => Promise<T>): Promise<T> {
  const folder = await mkdtemp(join(tmpdir(), prefix));
  try {
    return await make(folder);
  } catch (error) {
    await rm(folder, { recursive: true, force: true });
    throw error;
  }
}
