import { createHash, generateKeyPairSync, sign } from 'node:crypto';
import { readFileSync } from 'node:fs';

/** For each slot, its files: the path the program knows it by, and where it lies. */
export type Dictionaries = Record<string, Record<string, string>>;

export interface PublishedUpdate {
  version: string;
  minimumVersion?: string;
  notes?: string;
  /** The same bytes for every system. */
  installer: Buffer;
}

/** Signs manifests with a key pair of its own. */
interface Publisher {
  publicKey: string;
  envelope(manifest: unknown): string;
}

export function createPublisher(): Publisher {
  const { publicKey, privateKey } = generateKeyPairSync('ed25519');
  return {
    publicKey: publicKey.export({ type: 'spki', format: 'pem' }).toString(),
    envelope: (value) => {
      const manifest = JSON.stringify(value);
      const signature = sign(null, Buffer.from(manifest), privateKey).toString('base64');
      return JSON.stringify({ algorithm: 'ed25519', manifest, signature });
    },
  };
}

/** A slot's version follows from its content, so that unchanged data are not downloaded again. */
export function dictionaryManifest(dictionaries: Dictionaries) {
  const slots = Object.entries(dictionaries).map(([slot, paths]) => {
    const files = Object.entries(paths).map(([path, source]) => ({ path, ...described(readFileSync(source)) }));
    return [slot, { version: sha256(JSON.stringify(files)).slice(0, 12), files }] as const;
  });
  return { schema: 1, product: 'ferlane-dictionaries', slots: Object.fromEntries(slots) };
}

const systems = { darwin: 'dmg', win32: 'nsis', linux: 'appimage' };

/** Without an update: a version that everybody has. */
export function updateManifest(origin: string, update?: PublishedUpdate) {
  const { version, minimumVersion = '0.0.0', notes } = update ?? { version: '0.0.0' };
  const artifacts = Object.entries(update ? systems : {}).flatMap(([system, kind]) =>
    ['arm64', 'x64'].map((architecture) => [
      `${system}-${architecture}`,
      { kind, url: `${origin}/updates/installer`, ...described(update?.installer ?? Buffer.alloc(0)) },
    ]),
  );
  return {
    schema: 1,
    product: 'ferlane',
    version,
    minimumVersion,
    ...(notes !== undefined && { notes }),
    artifacts: Object.fromEntries(artifacts),
  };
}

const described = (data: Buffer) => ({ sha256: sha256(data), size: data.length });
const sha256 = (data: string | Buffer) => createHash('sha256').update(data).digest('hex');
