import { errorText } from '../../shared/values.ts';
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
    return readLimited(response);
  });
  return validateManifest(verifySignedManifest(text, publicKey), options);
}

async function reached<T>(exchange: () => Promise<T>): Promise<T> {
  try {
    return await exchange();
  } catch (error) {
    if (error instanceof UpdateError) throw error;
    throw new UpdateError('network', `The update server could not be reached: ${errorText(error)}`);
  }
}

async function readLimited(response: Response): Promise<string> {
  const chunks: Uint8Array[] = [];
  let length = 0;
  // Leaving the loop early also ends the transfer.
  for await (const chunk of response.body ?? []) {
    length += chunk.length;
    if (length > MAX_MANIFEST_BYTES) throw new UpdateError('invalid-manifest', 'The update manifest is too large.');
    chunks.push(chunk);
  }
  return Buffer.concat(chunks).toString('utf8');
}
