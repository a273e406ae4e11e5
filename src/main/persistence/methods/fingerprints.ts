/*
 * Finds records that may belong to the same file as another path, and stores what is known by
 * fingerprint. A search by size, name and dimensions needs no fingerprint; its rows are then
 * narrowed by folder and film length. Fingerprints hang on asset ids, so saving one needs a
 * registered record, while looks and former words are keyed by the fingerprint itself. Pairs
 * marked as distinct are written and read in one fixed order.
 */
import { dirname } from 'node:path';
import type { AssetRecord } from '../../../shared/records/asset.ts';
import type { AssetStore, LibraryContext } from '../database/asset-store.ts';
import { isSameFile } from '../database/path-aliases.ts';
import type { AssetRow } from '../database/rows.ts';
import { parseJsonRecord } from '../helpers/json.ts';
import type { FingerprintCandidate, FingerprintOperations } from '../operations.ts';

/**
 * Both fingerprint fields are null for an asset without a fingerprint, because findSameSize uses a
 * LEFT JOIN.
 */
type CandidateRow = AssetRow & { fingerprint: string | null; fingerprint_version: number | null };

/**
 * The name is compared with NOCASE, which folds ASCII letters only: HARBOUR.jpg equals
 * harbour.jpg, but Ä and ä stay different.
 */
interface SoughtFile {
  size: number;
  name: string;
  kind: AssetRow['media_kind'];
  width: number;
  height: number;
}

/** Recognises files that were moved, copied or replaced outside the program. */
export function createFingerprints(
  { db, statements }: LibraryContext,
  store: AssetStore,
): Omit<FingerprintOperations, 'reconcileAssetPath'> {
  // The size alone leaves a handful of records; the other conditions must not tempt SQLite to another index.
  const findSameSize = db.prepare<SoughtFile, CandidateRow>(`
    SELECT assets.*, fingerprint, version AS fingerprint_version
    FROM assets LEFT JOIN asset_fingerprints ON asset_id = id
    WHERE assets.file_size_bytes = @size AND original_filename = @name COLLATE NOCASE AND +media_kind = @kind
      AND pixel_width = @width AND pixel_height = @height`);
  // Several assets may share a fingerprint; the one scanned last comes first.
  const findPicture = db.prepare<[fingerprint: string], CandidateRow>(`
    SELECT assets.*, fingerprint, version AS fingerprint_version
    FROM asset_fingerprints JOIN assets ON id = asset_id
    WHERE fingerprint = ?
    ORDER BY scanned_at DESC`);
  const findLook = db
    .prepare<[fingerprint: string], Buffer>('SELECT look FROM picture_looks WHERE fingerprint = ?')
    .pluck();
  // The first look stored for a fingerprint stays; later ones are ignored. Former words, in
  // contrast, are replaced by each save.
  const insertLook = db.prepare<[fingerprint: string, look: Buffer]>(
    'INSERT INTO picture_looks (fingerprint, look) VALUES (?, ?) ON CONFLICT DO NOTHING',
  );
  const findWords = db
    .prepare<[fingerprint: string], string>('SELECT words FROM former_words WHERE fingerprint = ?')
    .pluck();
  const saveWords = db.prepare<[fingerprint: string, words: string]>(
    'INSERT OR REPLACE INTO former_words (fingerprint, words) VALUES (?, ?)',
  );
  const insertExclusion = db.prepare<[a: string, b: string, fingerprint: string, now: string]>(`
    INSERT INTO asset_fingerprint_exclusions (path_a, path_b, fingerprint, created_at) VALUES (?, ?, ?, ?)
    ON CONFLICT DO NOTHING`);
  const findExclusion = db.prepare<[a: string, b: string, fingerprint: string]>(
    'SELECT 1 FROM asset_fingerprint_exclusions WHERE path_a = ? AND path_b = ? AND fingerprint = ?',
  );

  return {
    findFingerprintCandidates(asset) {
      const { path, name, size, isVideo } = asset;
      const width = Number(asset.technical?.width);
      const height = Number(asset.technical?.height);
      // Missing dimensions become NaN and are caught here together with 0. Otherwise two files of
      // unknown dimensions could match on 0 = 0.
      if (!path || !name || !size || !width || !height) return [];
      const kind = isVideo ? 'video' : 'photo';
      const rows = findSameSize.all({ size, name, kind, width, height });
      return rows.filter((row) => isElsewhere(row, asset) && hasSameLength(row, asset)).map(candidate);
    },

    findPictures: (fingerprint) => findPicture.all(fingerprint).map(candidate),

    // A registered record takes precedence: if it has no fingerprint the answer is null, and the
    // alias is not consulted. An alias supplies no version here, so its fingerprint is reported as
    // version 1.
    getStoredFingerprint(sourcePath) {
      const record = store.at(sourcePath);
      if (record) return statements.getFingerprint.get(record.id) ?? null;
      const alias = statements.getAlias.get(sourcePath);
      if (!alias) return null;
      const { asset_id, fingerprint, file_size_bytes, modified_at } = alias;
      return { asset_id, fingerprint, version: 1, file_size_bytes, modified_at };
    },

    saveFingerprint(sourcePath, fingerprint, version = 1, isSettled = true) {
      const record = store.at(sourcePath);
      if (!record || !fingerprint) return false;
      const { id: asset_id, file_size_bytes } = record;
      // A fingerprint that is not settled is stored with an empty time in place of the record's,
      // so its row does not claim to describe the file as of that modification time.
      const modified_at = isSettled ? record.modified_at : '';
      // The columns take no NULL: a record without a size is refused by SQLite, and an empty file has no fingerprint.
      statements.upsertFingerprint.run({ asset_id, fingerprint, version, file_size_bytes, modified_at });
      return true;
    },

    getLook: (fingerprint) => findLook.get(fingerprint) ?? null,
    saveLook: (fingerprint, look) => void insertLook.run(fingerprint, look),

    getFormerWords(fingerprint) {
      const words = findWords.get(fingerprint);
      return words ? parseJsonRecord(words) : null;
    },
    saveFormerWords: (fingerprint, words) => void saveWords.run(fingerprint, JSON.stringify(words)),

    // True needs a stored fingerprint, a file that differs from it by isSameFile, equal versions
    // and two different fingerprints. Stored version 1 against version 2 gives false, whatever the
    // fingerprints are.
    isAssetReplacement(asset, fingerprint, version = 1) {
      const record = store.at(asset.path);
      const stored = record && statements.getFingerprint.get(record.id);
      // Another version of a decoder may draw the same file with slightly different samples.
      if (!stored || isSameFile(stored, asset)) return false;
      return stored.version === version && Boolean(fingerprint) && stored.fingerprint !== fingerprint;
    },

    removePathAlias: store.removeAlias,

    markFingerprintPairDistinct(pathA, pathB, fingerprint) {
      // Sorting the pair lets (a, b) and (b, a) share one row. isFingerprintPairDistinct has to
      // sort the same way or it would miss it.
      insertExclusion.run(...ordered(pathA, pathB), fingerprint, new Date().toISOString());
    },

    isFingerprintPairDistinct: (pathA, pathB, fingerprint) =>
      findExclusion.get(...ordered(pathA, pathB), fingerprint) !== undefined,
  };
}

function isElsewhere(row: AssetRow, asset: AssetRecord): boolean {
  // Only the folders are compared, so /photos/Harbour.jpg is not elsewhere than
  // /photos/harbour.jpg.
  return dirname(row.source_path) !== dirname(asset.path);
}

/**
 * The two sides are treated differently: a sought film needs a known length, while a stored length
 * of null or 0 is accepted.
 */
function hasSameLength(row: AssetRow, { isVideo, technical }: AssetRecord): boolean {
  if (!isVideo) return true;
  const duration = Number(technical?.duration);
  // Written as a negation so that NaN, from a missing duration, is refused as well.
  if (!(duration > 0)) return false;
  return !row.duration_seconds || isSameLength(row.duration_seconds, duration);
}

/** Readers differ a little about one film's length. */
export const isSameLength = (seconds: number, others: number): boolean => Math.abs(seconds - others) <= 0.05;

/**
 * Keeps the columns of the row and adds the names that callers use; an unknown size becomes 0.
 */
function candidate(row: CandidateRow): FingerprintCandidate {
  return {
    ...row,
    path: row.source_path,
    name: row.original_filename,
    size: row.file_size_bytes ?? 0,
    version: row.fingerprint_version,
  };
}

/** By UTF-16 code units, as libraries have always stored the pairs. */
function ordered(pathA: string, pathB: string): [string, string] {
  return pathA < pathB ? [pathA, pathB] : [pathB, pathA];
}
