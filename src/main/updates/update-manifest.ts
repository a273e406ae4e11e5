import { isRecord } from '../../shared/values.ts';
import { UpdateError } from './update-error.ts';
import { compareVersions, parseVersion } from './version.ts';

export const MAX_INSTALLER_BYTES = 3 * 1024 ** 3;
const MAX_NOTES = 4000;

export type InstallerKind = 'dmg' | 'nsis' | 'appimage';

export interface UpdateArtifact {
  kind: InstallerKind;
  url: string;
  sha256: string;
  size: number;
}

export interface UpdateManifest {
  schema: 1;
  product: 'ferlane';
  version: string;
  /** The oldest version that may still run. */
  minimumVersion: string;
  notes?: string;
  /** By system and architecture, for example "darwin-arm64". */
  artifacts: Record<string, UpdateArtifact>;
}

export interface AddressOptions {
  /** Also admits plain http to this computer, for development. */
  allowLocalhost?: boolean;
}

/** Gives a manifest back unchanged, or fails at the first rule it breaks. */
export function validateManifest(value: unknown, options: AddressOptions = {}): UpdateManifest {
  if (!isRecord(value)) throw invalid('The manifest is not an object.');
  if (value.schema !== 1) throw invalid('Unsupported manifest schema.');
  if (value.product !== 'ferlane') throw invalid('The manifest is for a different product.');
  parseVersion(value.version);
  if (compareVersions(value.minimumVersion, value.version) > 0)
    throw invalid('The minimum version is newer than the release version.');
  if ('notes' in value && !(typeof value.notes === 'string' && value.notes.length <= MAX_NOTES))
    throw invalid('The release notes are invalid.');
  if (!isRecord(value.artifacts)) throw invalid('No artifacts listed.');
  for (const [key, artifact] of Object.entries(value.artifacts)) validateArtifact(key, artifact, options);
  return value as unknown as UpdateManifest;
}

function validateArtifact(key: string, artifact: unknown, options: AddressOptions): void {
  if (!/^(darwin|win32|linux)-(arm64|x64)$/.test(key)) throw invalid(`Unknown platform key: ${key}`);
  if (!isRecord(artifact) || !['dmg', 'nsis', 'appimage'].includes(String(artifact.kind)))
    throw invalid(`Unknown installer kind for ${key}.`);
  if (!isAllowedUrl(artifact.url, options)) throw invalid(`The download URL for ${key} must use HTTPS.`);
  if (!isSha256(artifact.sha256)) throw invalid(`Invalid checksum for ${key}.`);
  if (!isSize(artifact.size, MAX_INSTALLER_BYTES)) throw invalid(`Invalid size for ${key}.`);
}

const loopback = ['localhost', '127.0.0.1', '[::1]'];

export function isAllowedUrl(address: unknown, { allowLocalhost = false }: AddressOptions = {}): address is string {
  if (typeof address !== 'string' || !URL.canParse(address)) return false;
  const { protocol, hostname } = new URL(address);
  return protocol === 'https:' || (allowLocalhost && protocol === 'http:' && loopback.includes(hostname));
}

export const isSha256 = (value: unknown): boolean => typeof value === 'string' && /^[0-9a-f]{64}$/.test(value);

/** A whole number of bytes, at least one. */
export const isSize = (value: unknown, most: number): boolean =>
  Number.isSafeInteger(value) && Number(value) >= 1 && Number(value) <= most;

const invalid = (message: string) => new UpdateError('invalid-manifest', message);
