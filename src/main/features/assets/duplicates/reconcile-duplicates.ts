import { isDeepStrictEqual } from 'node:util';
import type { AssetMetadata, AssetRecord } from '../../../../shared/records/asset.ts';
import { errorText } from '../../../../shared/values.ts';
import type { FingerprintCandidate, GetDatabase, Library } from '../../../persistence/operations.ts';
import { exists } from '../../../platform/exists.ts';
import { hasMovedAway } from '../../../platform/moved-away.ts';
import { type WrittenFields, writtenFields } from '../../metadata/written-tags.ts';
import type { FileTurns } from '../files/file-turns.ts';
import { withFileWords, withUnwritten } from '../saves/page-words.ts';
import type { ScanContext } from '../scan/scan-context.ts';
import { KEEP_EXISTING, KEEP_SEPARATE, USE_NEW } from './duplicate-question.ts';
import { type createMatchSearch, findMovedPictures } from './fingerprint-matches.ts';
import { type Fingerprints, isSettled } from './fingerprint-pass.ts';
import { FINGERPRINT_VERSION } from './picture-fingerprint.ts';
import {
  addsUserMetadata,
  changedUserWords,
  type Described,
  deliveredIn,
  hasUserMetadata,
  mergeDeliveryState,
  withOtherFields,
} from './user-metadata.ts';

interface ReconciliationDependencies {
  getDatabase: GetDatabase;
  turns: Pick<FileTurns, 'fileAt' | 'runOn'>;
  matchingFingerprintCandidates: ReturnType<typeof createMatchSearch>;
  chooseDuplicateMetadataOption(
    record: AssetRecord,
    existingPath: string,
    count: number,
    scan: ScanContext,
  ): Promise<number>;
  /** Resolves when nobody is writing: a question would take the next keys. */
  whenKeysRest?(): Promise<void>;
  /** Writes the library's metadata of a file into the file, which holds `inFile` so far. */
  writeBack(record: AssetRecord, inFile: AssetMetadata): Promise<void>;
}

/** Answers the records that the user has to be asked about, unless it may ask. */
export type Reconcile = (
  scanned: readonly AssetRecord[],
  fingerprints: Fingerprints,
  scan: ScanContext,
  mayAsk?: boolean,
) => Promise<AssetRecord[]>;

interface Match {
  record: AssetRecord;
  fingerprint: string;
  candidates: FingerprintCandidate[];
}

/**
 * Reconnects files that were moved outside the program with the records of their former places. A file whose former
 * place still has one is a copy: its own record begins with the same words, and with what agencies hold of the picture.
 * One that is settled has a record of its own, whatever has changed in it: it has come from nowhere.
 * Changes the `id`, `metadata` and `delivery` of the records that it is given.
 */
export function createReconciliation(dependencies: ReconciliationDependencies): Reconcile {
  const { getDatabase, turns, matchingFingerprintCandidates, chooseDuplicateMetadataOption, writeBack } = dependencies;
  const { whenKeysRest = async () => {} } = dependencies;

  return async (scanned, fingerprints, scan, mayAsk = false) => {
    const library = getDatabase();
    if (!library) return [];
    const records = scanned.filter(({ path }) => !isSettled(library, path));
    const all: Match[] = [];
    const sought = records.map(({ path }) => fingerprints.get(path)).filter((fingerprint) => fingerprint !== undefined);
    const moved = await findMovedPictures(library, sought);
    // One may have got its latest words just before it was moved.
    await Promise.all(moved.map(({ path }) => turns.runOn(turns.fileAt(path), async () => {})));
    for (const record of records) {
      if (scan.isCancelled()) return [];
      const fingerprint = fingerprints.get(record.path);
      if (!fingerprint) continue;
      all.push({ record, fingerprint, candidates: await matchingFingerprintCandidates(record, fingerprint, moved) });
    }
    const matches = all.filter(({ candidates }) => candidates.length > 0);
    const asked: AssetRecord[] = [];
    const writes: Promise<void>[] = [];
    /** A file may have to rest before it is written: the others do not wait for it. */
    const settleWritten = (match: Match, inFile: WrittenFields) =>
      void writes.push(embed(match.record, inFile).then(() => markSettled(library, match)));
    library.inOneCommit(() => {
      for (const match of all.filter((each) => !matches.includes(each))) {
        const inFile = takeFormerWords(library, match, isSaved(match.record));
        if (inFile) settleWritten(match, inFile);
        else markSettled(library, match);
      }
    });
    for (const match of matches) {
      if (isOver(scan)) break;
      const ask = mayAsk ? (path: string) => answerOf(match.record, path, matches.length, scan) : null;
      const outcome = await reconnectWithFirst(library, match, ask, scan);
      if (outcome === 'asks') asked.push(match.record);
      if (typeof outcome === 'object') settleWritten(match, outcome);
      if (outcome === 'settled') markSettled(library, match);
    }
    await Promise.all(writes);
    return asked;
  };

  /** Null when nobody has to be asked any more: another program may have gone on with the files. */
  async function answerOf(
    record: AssetRecord,
    existingPath: string,
    questions: number,
    scan: ScanContext,
  ): Promise<number | null> {
    if (scan.duplicateMetadataChoice === undefined) await whenKeysRest();
    const areThere = (await exists(record.path)) && !(await hasMovedAway(existingPath));
    return areThere && !isOver(scan) ? chooseDuplicateMetadataOption(record, existingPath, questions, scan) : null;
  }

  /**
   * Answers what the file holds when it lacks some of its words. What stays 'open' has to be done again, because nobody has
   * answered.
   */
  async function reconnectWithFirst(
    library: Library,
    match: Match,
    ask: ((existingPath: string) => Promise<number | null>) | null,
    scan: ScanContext,
  ): Promise<WrittenFields | 'settled' | 'asks' | 'open'> {
    const { record, candidates, fingerprint } = match;
    for (const candidate of candidates) {
      const isCopy = !(await hasMovedAway(candidate.path));
      const isAsked = isCopy && needsQuestion(library, record, candidate);
      if (isAsked && !ask) return 'asks';
      const choice = isAsked && ask ? await ask(candidate.path) : unasked(library, candidate);
      if (choice === null && !isOver(scan) && (await exists(record.path))) {
        return reconnectWithFirst(library, match, ask, scan);
      }
      // A question that ended with its window was not answered.
      if (choice === null || (choice === KEEP_SEPARATE && isOver(scan)) || !isCurrent(library, match)) return 'open';
      if (choice === KEEP_SEPARATE) {
        library.markFingerprintPairDistinct(candidate.path, record.path, fingerprint);
        continue;
      }
      const inFile = writtenFields(wordsInside(library, record));
      const keepsExisting = choice === KEEP_EXISTING;
      if (isCopy) beginAsCopy(library, match, library.placeOf(candidate.path), keepsExisting);
      else if (!reconnect(library, match, candidate, keepsExisting, isSaved(record))) continue;
      else {
        console.info(`Reconnected matching asset record: ${candidate.path} → ${record.path}`);
        // What comes to that place is another file.
        turns.fileAt(candidate.path).savedAt = 0;
      }
      // A file that was only moved has its words already.
      return isDeepStrictEqual(inFile, writtenFields(record.metadata ?? {})) ? 'settled' : inFile;
    }
    return 'settled';
  }

  /** Whether the user has changed words of the file at its new place. */
  function isSaved({ path }: AssetRecord): boolean {
    return turns.fileAt(path).savedAt > 0;
  }

  async function embed(record: AssetRecord, inFile: AssetMetadata): Promise<void> {
    try {
      await writeBack(record, inFile);
    } catch (error) {
      const problem = 'Metadata was recovered in the database but could not be embedded in';
      console.warn(`${problem} ${record.name}: ${errorText(error)}`);
    }
  }
}

function markSettled(library: Library, match: Match): void {
  if (isCurrent(library, match)) library.saveFingerprint(match.record.path, match.fingerprint, FINGERPRINT_VERSION);
}

/** False once the file has been edited and read again by a save, or renamed: then the next scan looks for it. */
const isCurrent = (library: Library, { record, fingerprint }: Match): boolean =>
  library.readAsset(record.path) !== null && library.getStoredFingerprint(record.path)?.fingerprint === fingerprint;

const isOver = ({ window, isCancelled }: ScanContext) => isCancelled() || window?.isDestroyed() === true;

/** Of two files that both exist. One that has only moved keeps its record. */
function needsQuestion(library: Library, record: AssetRecord, { path }: FingerprintCandidate): boolean {
  const existing = library.readAsset(path) ?? {};
  // What was typed last may never have reached the file, which holds the words from before.
  const metadata = wordsInside(library, { path });
  return hasUserMetadata(existing) && addsUserMetadata(current(library, record), { metadata });
}

const unasked = (library: Library, { path }: FingerprintCandidate): number =>
  hasUserMetadata(library.readAsset(path) ?? {}) ? KEEP_EXISTING : USE_NEW;

/** What the library knows of the words in the file itself. */
const wordsInside = (library: Library, { path, metadata }: Pick<AssetRecord, 'path' | 'metadata'>): AssetMetadata =>
  library.getWordsInside(path) ?? library.readAsset(path)?.metadata ?? metadata ?? {};

/** While a question was open, the user may have changed it. */
const current = (library: Library, record: AssetRecord) => library.readAsset(record.path) ?? record;

/** From now on each of them has its own words, whatever becomes of the other. */
function beginAsCopy(
  library: Library,
  { record, fingerprint, candidates }: Match,
  path: string,
  keepsExisting: boolean,
): void {
  const existing = library.readAsset(path);
  const metadata = chosenWords(existing ?? {}, current(library, record), keepsExisting);
  library.inOneCommit(() => {
    library.saveAssetState({ ...record, metadata });
    library.changeStatuses(record.path, deliveredIn(existing?.delivery));
    for (const other of candidates) library.markFingerprintPairDistinct(other.path, record.path, fingerprint);
  });
  Object.assign(record, library.readAsset(record.path));
}

function chosenWords(existing: Described, incoming: Described, keepsExisting: boolean): AssetMetadata {
  const words = keepsExisting ? withOtherFields(existing.metadata, incoming.metadata) : incoming.metadata;
  // No file holds its colour group: the new record has one only if the user has just given it.
  const colorGroupId = incoming.metadata?.colorGroupId || existing.metadata?.colorGroupId;
  return { ...words, ...(colorGroupId && { colorGroupId }) };
}

/**
 * The words of a file that has left its place, where the library had `stored` for it, and the file itself `before`: other programs may have added some on the way, and the user may
 * have saved some at the new place before the file was known again.
 */
function movedWords(
  library: Library,
  { stored, before }: { stored: AssetMetadata; before: AssetMetadata },
  record: AssetRecord,
  isSaved: boolean,
): AssetMetadata {
  const own = withUnwritten(withFileWords(before, wordsInside(library, record)), stored, before);
  const incoming = current(library, record);
  // The scan itself may have named the nearest place.
  const scanned = { metadata: { ...before, location: record.metadata?.location ?? '' } };
  const typed = isSaved ? changedUserWords(incoming, scanned) : {};
  const metadata = withUnwritten(own, { ...before, ...typed }, before);
  return chosenWords({ metadata }, incoming, true);
}

/**
 * Another file may have taken the place of a renamed one at once: then its words wait for it, see `saveFormerWords`. Answers
 * what the file holds when it lacks some of them.
 */
function takeFormerWords(library: Library, { record, fingerprint }: Match, isSaved: boolean): WrittenFields | null {
  const former = library.getFormerWords(fingerprint);
  // A copy of a photo that has its record says itself what it shows.
  if (!former || library.findPictures(fingerprint).some(({ path }) => path !== record.path)) return null;
  const inFile = writtenFields(wordsInside(library, record));
  const metadata = movedWords(library, { stored: former, before: former }, record, isSaved);
  if (isDeepStrictEqual(writtenFields(metadata), writtenFields(current(library, record).metadata ?? {}))) return null;
  library.saveAssetState({ ...record, metadata });
  Object.assign(record, library.readAsset(record.path));
  return isDeepStrictEqual(inFile, writtenFields(metadata)) ? null : inFile;
}

function reconnect(
  library: Library,
  { record, fingerprint }: Match,
  { path }: FingerprintCandidate,
  keepsExisting: boolean,
  isSaved: boolean,
): boolean {
  const existing = library.readAsset(path);
  const incoming = current(library, record);
  const former = { stored: existing?.metadata ?? {}, before: wordsInside(library, { path }) };
  const metadata = movedWords(library, former, record, isSaved);
  const delivery = mergeDeliveryState(existing?.delivery, incoming.delivery, !keepsExisting);
  const kept = library.inOneCommit(() => {
    library.noteWritten(path);
    return library.reconcileAssetPath(path, record, metadata, delivery, fingerprint, FINGERPRINT_VERSION);
  });
  if (!kept) return false;
  Object.assign(record, { id: kept.id, metadata }, delivery && { delivery });
  return true;
}
