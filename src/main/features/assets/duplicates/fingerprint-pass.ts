import { stat } from 'node:fs/promises';
import type { AssetRecord } from '../../../../shared/records/asset.ts';
import { errorText } from '../../../../shared/values.ts';
import type { GetDatabase, Library } from '../../../persistence/operations.ts';
import type { BatchProgress, ScanContext } from '../scan/scan-context.ts';
import { isCutPhoto } from './cut-photo.ts';
import { createAssetFingerprint, type FingerprintedAsset } from './fingerprint.ts';
import { FINGERPRINT_VERSION, type KeepLook } from './picture-fingerprint.ts';

interface FingerprintOptions extends BatchProgress {
  /** The files are new or changed: stored fingerprints don't count. */
  forceRecompute?: boolean;
}

/** By path. A file that cannot be read has none; that of a photo whose end is missing is empty. */
export type Fingerprints = Map<string, string>;

/** Answers the fingerprints that the library does not hold yet. */
export type CreateFingerprints = (
  assets: readonly AssetRecord[],
  scan: ScanContext,
  options: FingerprintOptions,
) => Promise<Fingerprints>;

const WORKERS = 2;

interface FingerprinterDependencies {
  getDatabase: GetDatabase;
  locateFfmpeg(): string;
  fingerprintSvg?(path: string): Promise<string>;
  whenScreenIsServed?(): Promise<void>;
}

export function createFingerprinter(dependencies: FingerprinterDependencies) {
  const { getDatabase, locateFfmpeg, fingerprintSvg, whenScreenIsServed } = dependencies;
  const jobs = new Map<string, Promise<string | null>>();
  return { createFingerprints, computeFingerprint };

  /** Computes each once, whoever asks at the same time. Another file may have taken the path since the last one asked. */
  function computeFingerprint(asset: FingerprintedAsset & Partial<AssetRecord>): Promise<string | null> {
    const key = [asset.path, asset.size, asset.modified].join('\0');
    const running = jobs.get(key);
    if (running) return running;
    const keepLook: KeepLook = (fingerprint, look) => getDatabase()?.saveLook(fingerprint, look);
    const ffmpeg = asset.isVideo ? locateFfmpeg() : null;
    const job = createAssetFingerprint(asset, ffmpeg, fingerprintSvg, keepLook).finally(() => jobs.delete(key));
    jobs.set(key, job);
    return job;
  }

  async function createFingerprints(
    assets: readonly AssetRecord[],
    scan: ScanContext,
    { offset, total, counter, forceRecompute = false }: FingerprintOptions,
  ): Promise<Fingerprints> {
    const computed: Fingerprints = new Map();
    const waiting = [...assets];
    const work = async () => {
      for (let asset = waiting.shift(); asset && !scan.isCancelled(); asset = waiting.shift()) {
        if (forceRecompute || !isStored(asset)) {
          await whenScreenIsServed?.();
          const drawn = await computeFingerprint(asset).catch(warnOf(asset));
          const isCut = await isCutPhoto(asset.path, drawn !== null).catch(() => false);
          const fingerprint = isCut ? '' : drawn;
          if (fingerprint !== null && (forceRecompute || (await isAsFound(asset)))) {
            computed.set(asset.path, fingerprint);
          }
        }
        counter.value += 1;
        scan.events.progress('fingerprinting', Math.min(offset + counter.value, total), total);
      }
    };
    await Promise.all(Array.from({ length: WORKERS }, work));
    return computed;
  }

  /** Whether the library holds the fingerprint of the file as it is now. */
  function isStored({ path, size, modified }: AssetRecord): boolean {
    const stored = getDatabase()?.getStoredFingerprint(path);
    return (
      stored?.version === FINGERPRINT_VERSION && stored.file_size_bytes === size && stored.modified_at === modified
    );
  }
}

/** Another picture may have come meanwhile: its fingerprint would give it the record of the one before. */
const isAsFound = ({ path, size, modified }: AssetRecord): Promise<boolean> =>
  stat(path).then(
    (found) => found.size === size && found.mtime.toISOString() === modified,
    () => false,
  );

/** Whether a scan has found out if the file is known from another place. A new one may lie where a known one was. */
export const isSettled = (library: Library, path: string): boolean =>
  Boolean(library.getStoredFingerprint(path)?.modified_at) && library.readAsset(path) !== null;

const warnOf = (asset: AssetRecord) => (error: unknown) => {
  console.warn(`Unable to fingerprint ${asset.name}: ${errorText(error)}`);
  return null;
};
