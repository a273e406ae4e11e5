import type { AssetRecord, TechnicalMetadata } from '../../../../shared/records/asset.ts';
import { isSameLength } from '../../../persistence/methods/fingerprints.ts';
import type { FingerprintCandidate, GetDatabase, Library } from '../../../persistence/operations.ts';
import { exists } from '../../../platform/exists.ts';
import { hasMovedAway } from '../../../platform/moved-away.ts';
import { holdsSameWords } from '../../metadata/written-tags.ts';
import type { MediaReaders } from '../scan/media-readers.ts';
import { isSettled } from './fingerprint-pass.ts';
import { FINGERPRINT_VERSION } from './picture-fingerprint.ts';

interface MatchDependencies {
  getDatabase: GetDatabase;
  computeFingerprint(asset: Pick<AssetRecord, 'path' | 'isVideo'>): Promise<string | null>;
  readVideoTechnicalMetadata: MediaReaders['readVideoTechnicalMetadata'];
}

/** Finds the stored records that hold the same content as a scanned file; `moved` are those of `findMovedPictures`. */
export function createMatchSearch({ getDatabase, computeFingerprint, readVideoTechnicalMetadata }: MatchDependencies) {
  return async (
    record: AssetRecord,
    fingerprint: string,
    moved: readonly FingerprintCandidate[],
  ): Promise<FingerprintCandidate[]> => {
    const library = getDatabase();
    const matches: FingerprintCandidate[] = [];
    for (const candidate of library ? findCandidates(library, record, fingerprint, moved) : []) {
      if (!library || (record.isVideo && !(await hasSameLength(record, candidate)))) continue;
      const isSame = (await currentFingerprint(candidate, library)) === fingerprint;
      // A file that has moved may have taken the place of the one that was told apart from it.
      const isKnownDistinct =
        !moved.includes(candidate) && library.isFingerprintPairDistinct(candidate.path, record.path, fingerprint);
      if (isSame && !isKnownDistinct) matches.push(candidate);
    }
    return library ? likeliestFirst(library, record, matches, moved) : [];
  };

  /** The library has compared the lengths that it knows. */
  async function hasSameLength(
    { technical }: AssetRecord,
    { path, duration_seconds }: FingerprintCandidate,
  ): Promise<boolean> {
    if (duration_seconds) return true;
    const { duration } = await readVideoTechnicalMetadata(path).catch((): TechnicalMetadata => ({}));
    return isSameLength(Number(duration), Number(technical?.duration));
  }

  /** A file that has moved away matches by the fingerprint that is stored. */
  async function currentFingerprint(candidate: FingerprintCandidate, library: Library): Promise<string | null> {
    const { path, version, media_kind } = candidate;
    if (candidate.fingerprint && version === FINGERPRINT_VERSION) return candidate.fingerprint;
    if (!(await exists(path))) return null;
    const fingerprint = await computeFingerprint({ path, isVideo: media_kind === 'video' }).catch(() => null);
    if (fingerprint) library.saveFingerprint(path, fingerprint, FINGERPRINT_VERSION, isSettled(library, path));
    return fingerprint;
  }
}

/**
 * The records with one of these pictures whose files have left their places. They are looked for together: a folder can
 * hold hundreds of copies, and each look at the disk waits for the photos that are being read.
 */
export async function findMovedPictures(
  library: Library,
  fingerprints: Iterable<string>,
): Promise<FingerprintCandidate[]> {
  const pictures = [...new Set(fingerprints)].flatMap((fingerprint) => library.findPictures(fingerprint));
  const areAway = await Promise.all(pictures.map(({ path }) => hasMovedAway(path)));
  return pictures.filter((_, place) => areAway[place]);
}

/** First those that have left their places: the file may also have got another name and other words. */
function findCandidates(
  library: Library,
  record: AssetRecord,
  fingerprint: string,
  moved: readonly FingerprintCandidate[],
): FingerprintCandidate[] {
  const same = moved.filter((candidate) => candidate.fingerprint === fingerprint && isOfItsKind(candidate, record));
  const isMoved = new Set(same.map(({ id }) => id));
  return [...same, ...library.findFingerprintCandidates(record).filter(({ id }) => !isMoved.has(id))];
}

/** Of several copies that are gone, a renamed file is the one with its size and time, or at least with its words. */
function likeliestFirst(
  library: Library,
  { size, modified, metadata }: AssetRecord,
  matches: FingerprintCandidate[],
  moved: readonly FingerprintCandidate[],
): FingerprintCandidate[] {
  if (matches.length < 2) return matches;
  const ranked = matches.map((match) => {
    const inside = library.getWordsInside(match.path) ?? library.readAsset(match.path)?.metadata;
    const isSameFile = match.size === size && match.modified_at === modified;
    const signs = [moved.includes(match), isSameFile, holdsSameWords(metadata, inside)];
    return { match, rank: signs.map(Number).join('') };
  });
  return ranked.sort((a, b) => b.rank.localeCompare(a.rank)).map(({ match }) => match);
}

/** Many films begin with the same black frame. */
const isOfItsKind = (candidate: FingerprintCandidate, { path, type, size, isVideo }: AssetRecord): boolean =>
  candidate.path !== path && candidate.extension === type && (!isVideo || candidate.size === size);
