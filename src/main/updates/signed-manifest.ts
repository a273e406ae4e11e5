/*
 * Unpacks an envelope and returns the parsed manifest only if the Ed25519 signature over its text
 * holds. JSON is parsed twice, first the envelope and, after verification, the text inside it. The
 * result is still unknown in type, so checking its fields is left to the caller.
 */
import { createPublicKey, verify } from 'node:crypto';
import { isRecord } from '../../shared/values.ts';
import { UpdateError } from './update-error.ts';

/**
 * Gives the manifest inside a signed envelope. The signature covers the manifest's text exactly as it came,
 * so nothing of it is read before it is verified.
 */
export function verifySignedManifest(envelopeText: string, publicKey: string): unknown {
  if (!publicKey) throw new UpdateError('not-configured', 'No update public key is configured.');
  const envelope = readJson(envelopeText, 'The update manifest is not valid JSON.');
  if (!isEnvelope(envelope)) throw new UpdateError('invalid-manifest', 'The update manifest envelope is malformed.');
  if (!isSigned(envelope, publicKey))
    throw new UpdateError('bad-signature', 'The update manifest signature is invalid.');
  return readJson(envelope.manifest, 'The signed manifest is not valid JSON.');
}

interface SignedEnvelope {
  algorithm: 'ed25519';
  manifest: string;
  signature: string;
}

const isEnvelope = (value: unknown): value is SignedEnvelope =>
  isRecord(value) &&
  value.algorithm === 'ed25519' &&
  typeof value.manifest === 'string' &&
  typeof value.signature === 'string';

function isSigned({ manifest, signature }: SignedEnvelope, publicKey: string): boolean {
  try {
    const key = createPublicKey(publicKey);
    // verify takes its scheme from the key, so a key of another type is refused whatever the
    // envelope's algorithm says.
    if (key.asymmetricKeyType !== 'ed25519') return false;
    // The digest is null because Ed25519 does its own hashing. The manifest is encoded as UTF-8,
    // so even one added space changes the verified bytes.
    return verify(null, Buffer.from(manifest), key, Buffer.from(signature, 'base64'));
  } catch {
    // createPublicKey throws on a text that is no key, which the caller then reports as a bad
    // signature.
    return false;
  }
}

function readJson(text: string, message: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    throw new UpdateError('invalid-manifest', message);
  }
}
