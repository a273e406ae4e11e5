import type { AssetRecord } from '../../../../shared/records/asset.ts';
import type { FingerprintCandidate, GetDatabase, Library } from '../../../persistence/operations.ts';
import { exists } from '../folder-listing.ts';
import type { MediaReaders } from '../scan/media-readers.ts';
import { FINGERPRINT_VERSION } from './fingerprint.ts';

export interface MatchDependencies {
  getDatabase: GetDatabase;
  computeFingerprint(asset: Pick<AssetRecord, 'path' | 'isVideo'>): Promise<string | null>;
  readVideoTechnicalMetadata: MediaReaders['readVideoTechnicalMetadata'];
}

/** Readers differ by this much about one film's length. */
const DURATION_TOLERANCE_SECONDS = 0.05;

/** Finds the stored records that hold the same content as a scanned file. */
export function createMatchSearch({ getDatabase, computeFingerprint, readVideoTechnicalMetadata }: MatchDependencies) {
  return async (record: AssetRecord, fingerprint: string): Promise<FingerprintCandidate[]> => {
    const library = getDatabase();
    const matches: FingerprintCandidate[] = [];
    for (const candidate of library?.findFingerprintCandidates(record) ?? []) {
      if (!library || (record.isVideo && !(await hasSameLength(record, candidate)))) continue;
      const isSame = (await currentFingerprint(candidate, library)) === fingerprint;
      const isKnownDistinct = isSame && library.isFingerprintPairDistinct(candidate.path, record.path, fingerprint);
      if (isSame && !isKnownDistinct) matches.push(candidate);
    }
    return matches;
  };

  async function hasSameLength(
    record: AssetRecord,
    { path, duration_seconds }: FingerprintCandidate,
  ): Promise<boolean> {
    const stored = duration_seconds || (await readVideoTechnicalMetadata(path).catch(() => null))?.duration;
    return (
      Number(stored) > 0 && Math.abs(Number(stored) - Number(record.technical?.duration)) <= DURATION_TOLERANCE_SECONDS
    );
  }

  /** A file that has moved away matches by the fingerprint that is stored. */
  async function currentFingerprint(candidate: FingerprintCandidate, library: Library): Promise<string | null> {
    const { path, version, media_kind } = candidate;
    if (candidate.fingerprint && version === FINGERPRINT_VERSION) return candidate.fingerprint;
    if (!(await exists(path))) return null;
    const fingerprint = await computeFingerprint({ path, isVideo: media_kind === 'video' }).catch(() => null);
    if (fingerprint) library.saveFingerprint(path, fingerprint, FINGERPRINT_VERSION);
    return fingerprint;
  }
}
