/*
 * Fetches the update manifest and returns it after checking the address, the answer, the signature
 * and the contents, in that order. The network part runs inside reached, which turns foreign
 * errors into a network UpdateError. Verification and validation come after it, so their errors
 * pass through unchanged.
 */
import { errorText } from '../../shared/values.ts';
import { readLimited } from '../platform/read-limited.ts';
import { verifySignedManifest } from './signed-manifest.ts';
import { UpdateError } from './update-error.ts';
import { type AddressOptions, isAllowedUrl, type UpdateManifest, validateManifest } from './update-manifest.ts';

const MAX_MANIFEST_BYTES = 256 * 1024;

interface ManifestRequest extends AddressOptions {
  url: string;
  publicKey: string;
  timeoutMs?: number;
}

/** The newest version's manifest, verified. */
export async function fetchSignedManifest(request: ManifestRequest): Promise<UpdateManifest> {
  // What remains in options goes to both address checks and to the validation, so one setting
  // governs all three.
  const { url, publicKey, timeoutMs = 8000, ...options } = request;
  if (!url) throw new UpdateError('not-configured', 'No update URL is configured.');
  if (!isAllowedUrl(url, options)) throw new UpdateError('insecure-url', 'The update URL must use HTTPS.');
  const text = await reached(async () => {
    const response = await fetch(url, {
      headers: { Accept: 'application/json' },
      cache: 'no-store',
      signal: AbortSignal.timeout(timeoutMs),
    });
    if (!isAllowedUrl(response.url, options))
      throw new UpdateError('insecure-url', 'The update URL redirected to a non-HTTPS address.');
    if (!response.ok) throw new UpdateError('network', `The update server answered with status ${response.status}.`);
    const tooLarge = () => new UpdateError('invalid-manifest', 'The update manifest is too large.');
    // Reading the body in here keeps it under the same timeout signal and error handling as the
    // request.
    return readLimited(response, MAX_MANIFEST_BYTES, tooLarge);
  });
  return validateManifest(verifySignedManifest(text, publicKey), options);
}

async function reached<T>(exchange: () => Promise<T>): Promise<T> {
  try {
    // Without this await, a rejected promise would leave the try block and bypass the catch.
    return await exchange();
  } catch (error) {
    if (error instanceof UpdateError) throw error;
    throw new UpdateError('network', `The update server could not be reached: ${errorText(error)}`);
  }
}
