/*
 * Judges whether a video and its texts meet VideoHive's terms, and gives the reason when they
 * don't. mediaIssue looks at the file and its measured properties, metadataIssue at category and
 * keywords; both hand rows of condition and message to firstFailure. categoryFor links the two
 * vocabularies, and its empty result is what metadataIssue reports as an unmapped category.
 */
import type { AssetMetadata } from '../../records/asset.ts';
import { itemsOf, trimmedText } from '../text.ts';
import {
  fileSize,
  firstFailure,
  isVideo,
  measuresOf,
  nameExtension,
  plainType,
  type RequirementAsset,
} from './requirement-asset.ts';

/**
 * Inclusive: 50 keywords pass, 51 don't. The message in metadataIssue spells the number out, so
 * change both together.
 */
export const MAXIMUM_KEYWORDS = 50;
export const MOTION_JPEG = /motion\s*-?\s*jpeg|\bmjpg\b/i;
/**
 * A bare "JPEG" or "PNG" counts only as the whole codec name, while "ProRes" needs its 422 or
 * 4444. Without the g flag, test() keeps no position between calls on this shared pattern.
 */
export const CODECS = /photo\s*-?\s*(?:jpeg|png)|^(?:jpeg|png)$|\bh\.?264\b|\bavc\b|prores\s*(?:422(?:\s*hq)?|4444)\b/i;

/** VideoHive's category for the name of one of ours. */
const CATEGORIES: ReadonlyMap<string, string> = new Map([
  ['Animals/Wildlife', 'Nature'],
  ['Buildings/Landmarks', 'Buildings'],
  ['Business/Finance', 'Business, Corporate'],
  ['Education', 'Education'],
  ['Food and drink', 'Food'],
  ['Food and Drink', 'Food'],
  ['Healthcare/Medical', 'Medical'],
  ['Holidays', 'Holidays'],
  ['Industrial', 'Industrial'],
  ['Nature', 'Nature'],
  ['Parks/Outdoor', 'Nature'],
  ['People', 'People'],
  ['Religion', 'Religious'],
  ['Science', 'Science'],
  ['Sports/Recreation', 'Sports'],
  ['Technology', 'Technology'],
  ['Transportation', 'Vehicles'],
  ['Beauty/Fashion', 'Lifestyle'],
  ['Celebrities', 'People'],
  ['Interiors', 'Buildings'],
]);

/** The VideoHive category of one of our category names, or the empty text. */
export function categoryFor(category: unknown): string {
  // The lookup is case-sensitive. Names without an entry, such as "Arts", give the empty text.
  return CATEGORIES.get(trimmedText(category)) ?? '';
}

/** Why VideoHive would refuse the file, or the empty text. */
export function mediaIssue(asset: RequirementAsset): string {
  const type = plainType(asset.type || asset.extension || nameExtension(asset));
  const { hasDimensions, longSide, shortSide, durationSeconds, frameRate, ...measures } = measuresOf(asset.technical);
  const codec = measures.codec.trim();
  // Every condition is computed before firstFailure runs, so no row shields a later one from
  // missing values. The negated comparisons for duration and frame rate also refuse NaN, which "<
  // 5" would let through.
  return firstFailure([
    [asset.metadata?.editorial === true, 'VideoHive does not accept editorial assets.'],
    [!isVideo(asset), 'VideoHive accepts video assets only.'],
    [type !== 'MOV' && type !== 'MP4', 'VideoHive requires a MOV or MP4 video.'],
    [codec === '', 'VideoHive video codec is unavailable.'],
    [MOTION_JPEG.test(codec), 'VideoHive does not accept Motion JPEG.'],
    [!CODECS.test(codec), 'VideoHive requires Photo JPEG, Photo PNG + Alpha, H.264, or supported ProRes encoding.'],
    [!hasDimensions, 'VideoHive video resolution is unavailable.'],
    [longSide < 1920 || shortSide < 1080, 'VideoHive requires at least 1920×1080 resolution.'],
    [!(durationSeconds >= 5), 'VideoHive requires at least 5 seconds of usable footage.'],
    [!(frameRate > 0), 'VideoHive requires the actual frame rate.'],
    [
      fileSize(asset) > 3_000_000_000,
      'VideoHive requires the final ZIP to be no larger than 3 GB; this source file already exceeds that limit.',
    ],
  ]);
}

/** Why VideoHive would refuse the texts, or the empty text. Prices are judged elsewhere. */
export function metadataIssue(metadata: AssetMetadata | null | undefined): string {
  // Blank entries don't count but repeated ones do: ['sea', ' ', 'sea'] gives 2.
  const keywords = itemsOf(metadata?.keywords).filter((keyword) => trimmedText(keyword) !== '').length;
  return firstFailure([
    [categoryFor(metadata?.category) === '', 'VideoHive requires a mapped stock footage category in Category 1.'],
    [keywords === 0, 'VideoHive requires descriptive keywords.'],
    [keywords > MAXIMUM_KEYWORDS, 'VideoHive allows no more than 50 keywords.'],
  ]);
}
