import type { AssetMetadata } from '../records/asset.ts';
import { textOf, trimmedText } from './text.ts';

/** The longest title and description that count as ready, in Unicode code points. */
export const limits = Object.freeze({ title: 200, description: 70 });

/** An asset with its metadata, or the metadata itself. */
type AssetOrMetadata = { metadata?: AssetMetadata | null | undefined } | AssetMetadata | null | undefined;

/** True when title, description and keywords are complete enough for an upload. */
export function isMetadataReady(asset: AssetOrMetadata): boolean {
  const { title, description, keywords } = metadataOf(asset);
  return (
    isFilledWithin(title, limits.title) &&
    isFilledWithin(description, limits.description) &&
    Array.isArray(keywords) &&
    keywords.length > 0
  );
}

/** The number of code points, surrounding blanks included: an emoji counts one. */
export function characterCount(value: unknown): number {
  let count = 0;
  for (const _character of textOf(value)) count += 1;
  return count;
}

function metadataOf(asset: AssetOrMetadata): AssetMetadata {
  return (asset?.metadata ?? asset ?? {}) as AssetMetadata;
}

function isFilledWithin(value: unknown, maximum: number): boolean {
  // Counting takes time, and most texts are short enough however their length is measured.
  return trimmedText(value) !== '' && (textOf(value).length <= maximum || characterCount(value) <= maximum);
}
