/*
 * Decides which database rows belong to which local file. Rows are grouped by normalized file
 * name, scored against the file's technical data and reduced to the best one for each agency; a
 * tie is reported as ambiguous instead of being settled by chance. `mergeInsightsMatches` does
 * this separately for published rows and submissions, then joins the two results agency by agency.
 */
import { basename } from 'node:path';
import type { InsightsLocalAsset, InsightsMatch, InsightsRow } from '../../../shared/records/insights.ts';
import { insightsAgencyId } from '../../../shared/rules/insights-agencies.ts';
import { textOf, trimmedText } from '../../../shared/rules/text.ts';
import { FILE_COLUMNS } from './published-row.ts';

/** What makes two rows one record. Their dates may differ. */
const IDENTITY = [...FILE_COLUMNS, 'source_id', 'insightsStatus', 'description', 'category1', 'category2', 'location'];
/** A submission without these keeps what was published. */
const KEPT_WHEN_EMPTY = ['title', 'description', 'keywords', 'insightsOnlineAt', 'insightsUploadAt'] as const;

/** The name under which files and rows are compared. */
export const normalizeFilename = (value: unknown): string =>
  basename(trimmedText(value)).normalize('NFC').toLowerCase();

/**
 * Video is tested first, so "Motion picture" is a video although it also contains an image word.
 * An unknown type such as "Vector" gives an empty text, which fits no file.
 */
export function normalizeMediaType(value: unknown): 'video' | 'image' | '' {
  const type = trimmedText(value).toLowerCase();
  if (/video|motion|clip/.test(type)) return 'video';
  return /image|photo|still|picture/.test(type) ? 'image' : '';
}

/** For each file the one best row of each agency. */
export function matchInsightsAssets(
  assets: readonly InsightsLocalAsset[],
  rows: readonly InsightsRow[],
): InsightsMatch[] {
  // Grouped once for all files, so that each file is compared only with its namesakes.
  const namesakes = groupByName(rows);
  return assets.map((asset) => {
    const byAgency = new Map<string, { row: InsightsRow; score: number }[]>();
    for (const row of namesakes.get(normalizeFilename(asset.name)) ?? []) {
      const score = scoreNamesake(asset, row);
      const agencyId = insightsAgencyId(row.agency_id);
      if (score === null || !agencyId) continue;
      const group = byAgency.get(agencyId) ?? [];
      byAgency.set(agencyId, group);
      // A repeated record would tie with itself and make the agency ambiguous. The first copy
      // stays, with its dates.
      if (!group.some((known) => isSameRecord(known.row, row))) group.push({ row, score });
    }
    const best = [...byAgency].map(([agencyId, group]) => {
      // No group is empty here: the first row of an agency is always pushed, so there is a real
      // maximum.
      const highest = Math.max(...group.map(({ score }) => score));
      return { agencyId, rows: group.filter(({ score }) => score === highest).map(({ row }) => row) };
    });
    return matchOf(
      asset,
      best.flatMap(({ rows: equal }) => (equal.length === 1 ? equal : [])),
      best.filter(({ rows: equal }) => equal.length > 1).map(({ agencyId }) => agencyId),
    );
  });
}

/** The published rows together with the submissions, which are newer where both know an agency. */
export function mergeInsightsMatches(
  assets: readonly InsightsLocalAsset[],
  publishedRows: readonly InsightsRow[],
  submissionRows: readonly InsightsRow[],
): InsightsMatch[] {
  // Both calls keep the order of `assets`, so the same index means the same file, even when two
  // files share a name.
  const submissions = matchInsightsAssets(assets, submissionRows);
  return matchInsightsAssets(assets, publishedRows).map((published, index) => {
    const submitted = submissions[index];
    if (!submitted) return published;
    const publishedRow = new Map(published.rows.map((row) => [insightsAgencyId(row.agency_id), row]));
    // Ambiguous agencies belong here too: once several submissions compete, the published row is
    // no longer shown as the answer.
    const submittedTo = new Set([
      ...submitted.rows.map((row) => insightsAgencyId(row.agency_id)),
      ...submitted.ambiguousAgencyIds,
    ]);
    return matchOf(
      published,
      [
        ...published.rows.filter((row) => !submittedTo.has(insightsAgencyId(row.agency_id))),
        ...submitted.rows.map((row) => mergedRow(publishedRow.get(insightsAgencyId(row.agency_id)), row)),
      ],
      [...new Set([...published.ambiguousAgencyIds, ...submitted.ambiguousAgencyIds])],
    );
  });
}

/** How well a row of the same name fits the file, from 0 (the type alone) to 10; null when it cannot be the file. */
export function scoreNamesake(asset: InsightsLocalAsset, row: InsightsRow): number | null {
  // A row of unknown type is rejected as well, whatever else agrees.
  if (normalizeMediaType(row.asset_type) !== (asset.isVideo ? 'video' : 'image')) return null;
  let score = 0;
  const sizes = [asset.width, asset.height, row.width_px, row.height_px].map(numberOf);
  // Sizes count only if all four numbers are known. Then they must agree side by side: 1080 x 1920
  // rules out a file of 1920 x 1080.
  if (sizes.every(Boolean)) {
    if (sizes[0] !== sizes[2] || sizes[1] !== sizes[3]) return null;
    score += 4;
  }
  const [duration, rowDuration] = [numberOf(asset.duration), numberOf(row.duration_seconds)];
  if (asset.isVideo && duration && rowDuration) {
    // Up to 50 s the fixed quarter of a second is the larger allowance; beyond that it grows with
    // the length, to 0.3 s at 60 s.
    if (Math.abs(duration - rowDuration) > Math.max(0.25, duration * 0.005)) return null;
    score += 4;
  }
  const fileSize = numberOf(asset.fileSize);
  // File size and frame rate can only add a point; a difference does not rule the row out. Frame
  // rates of 29.97 and 30 count as equal.
  if (fileSize && fileSize === numberOf(row.file_size_bytes)) score += 1;
  const [fps, rowFps] = [numberOf(asset.fps), numberOf(row.fps)];
  if (asset.isVideo && fps && rowFps && Math.abs(fps - rowFps) <= 0.1) score += 1;
  return score;
}

function groupByName(rows: readonly InsightsRow[]): Map<string, InsightsRow[]> {
  const groups = new Map<string, InsightsRow[]>();
  for (const row of rows) {
    const name = normalizeFilename(row.original_filename);
    const group = groups.get(name);
    if (group) group.push(row);
    else groups.set(name, [row]);
  }
  return groups;
}

/** "1920" and 1920 differ, and so do null and a missing column. */
const isSameRecord = (one: InsightsRow, other: InsightsRow) => IDENTITY.every((field) => one[field] === other[field]);

function mergedRow(published: InsightsRow | undefined, submission: InsightsRow): InsightsRow {
  if (!published) return submission;
  // It is still online there.
  if (submission.insightsStatus === 'Gone') return published;
  // The submission wins wherever it has the key, even with null. Keys it lacks, such as the pixel
  // size or price, stay as published, and the next step restores the listed texts that it left
  // empty.
  const merged = { ...published, ...submission };
  const kept = KEPT_WHEN_EMPTY.filter((field) => textOf(submission[field]) === '');
  return Object.assign(merged, Object.fromEntries(kept.map((field) => [field, published[field]])));
}

function matchOf(
  { path, name }: Pick<InsightsLocalAsset, 'path' | 'name'>,
  rows: InsightsRow[],
  ambiguousAgencyIds: string[],
): InsightsMatch {
  // A file whose agencies are all ambiguous has no rows and so counts as not matched.
  return { path, name, rows, ambiguousAgencyIds, matched: rows.length > 0 };
}

/**
 * Missing values, zero and texts that are no number all become 0, which the scoring treats as
 * unknown. Numbers stored as text, such as "1080", are converted.
 */
const numberOf = (value: unknown): number => Number(value) || 0;
