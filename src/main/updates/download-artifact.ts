/*
 * Downloads an installer and hands back its path only after its length and SHA-256 match the
 * artifact's entry. The bytes go to a .part file, which is renamed after that check, so a file
 * under the final name has passed it. One silence guard spans the transfer: its signal aborts the
 * fetch, saveBody reports arriving chunks to it, and it is stopped on success and failure alike.
 */
import { createHash } from 'node:crypto';
import { chmod, mkdir, readdir, rename, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { errorText } from '../../shared/values.ts';
import { createSilenceGuard, type SilenceGuard, saveBody } from './save-body.ts';
import { UpdateError } from './update-error.ts';
import { type AddressOptions, type InstallerKind, isAllowedUrl, type UpdateArtifact } from './update-manifest.ts';

const extensions: Record<InstallerKind, string> = { dmg: 'dmg', nsis: 'exe', appimage: 'AppImage' };

interface ArtifactDownload extends AddressOptions {
  artifact: UpdateArtifact;
  version: string;
  platformKey: string;
  directory: string;
  onProgress(progress: { received: number; total: number }): void;
}

/** Downloads an installer and gives its path once its size and checksum are right. */
export async function downloadArtifact(download: ArtifactDownload): Promise<string> {
  const { artifact, version, platformKey, directory, allowLocalhost = false } = download;
  if (!isAllowedUrl(artifact.url, { allowLocalhost }))
    throw new UpdateError('insecure-url', 'The download URL must use HTTPS.');
  await removeEarlierInstallers(directory);
  const path = join(directory, `Ferlane-${version}-${platformKey}.${extensions[artifact.kind]}`);
  const partial = `${path}.part`;
  const guard = createSilenceGuard();
  try {
    await transfer(download, partial, guard);
    // The mode is set under the partial name, so the AppImage is already executable when it
    // appears under its final one.
    if (artifact.kind === 'appimage') await chmod(partial, 0o755);
    await rename(partial, path);
    return path;
  } catch (error) {
    await rm(partial, { force: true });
    // An UpdateError keeps its own code, such as bad-download; other errors, such as an abort by
    // the guard, become network.
    if (error instanceof UpdateError) throw error;
    throw new UpdateError('network', `The download failed: ${errorText(error)}`);
  } finally {
    guard.stop();
  }
}

async function transfer(download: ArtifactDownload, partial: string, guard: SilenceGuard): Promise<void> {
  const { artifact, onProgress, allowLocalhost = false } = download;
  const { url, size, sha256 } = artifact;
  const response = await fetch(url, { signal: guard.signal });
  // fetch follows redirects, so the address that finally answered is checked as well as the one
  // asked for.
  if (!isAllowedUrl(response.url, { allowLocalhost }))
    throw new UpdateError('insecure-url', 'The download redirected to a non-HTTPS address.');
  if (!response.ok) throw new UpdateError('network', `The download server answered with status ${response.status}.`);
  const hash = createHash('sha256');
  let received = 0;
  await saveBody({
    response,
    path: partial,
    size,
    tooLarge: 'The download is larger than announced.',
    guard,
    onChunk: (chunk) => {
      // saveBody has already appended this chunk to the file, so hash and count cover what was
      // written without reading it again.
      hash.update(chunk);
      received += chunk.length;
      onProgress({ received, total: size });
    },
  });
  // saveBody itself stops a body that is too long; the count also catches a short one, such as 900
  // bytes of an announced 1000. The hex digest is lowercase, so sha256 has to be lowercase to
  // match.
  if (received !== size || hash.digest('hex') !== sha256)
    throw new UpdateError('bad-download', 'The downloaded file did not match its checksum.');
}

async function removeEarlierInstallers(directory: string): Promise<void> {
  await mkdir(directory, { recursive: true });
  for (const entry of await readdir(directory)) {
    // The prefix also matches a .part file left by an interrupted run; other entries stay. Two
    // downloads into one directory must not overlap, since the second would remove the first one's
    // partial file.
    if (entry.startsWith('Ferlane-')) await rm(join(directory, entry), { recursive: true, force: true });
  }
}
