/** What an agency still misses, in the words of its panel. */
import type { AssetMetadata } from '../records/asset.ts';
import { ui } from '../ui.ts';
import { type DescribedAsset, isPrice } from './agency-metadata.ts';
import { countryFromLocation } from './country-from-location.ts';
import { characterCount, limits as readinessLimits } from './metadata-readiness.ts';
import { limits as limits123rf } from './requirements/123rf.ts';
import { keywordCount } from './requirements/requirement-asset.ts';
import { limits as storyblocksLimits } from './requirements/storyblocks.ts';
import { categoryFor, MAXIMUM_KEYWORDS } from './requirements/video-hive.ts';
import { itemsOf, trimmedText } from './text.ts';

export interface MissingMetadataSummary {
  /** The number of assets asked about. */
  total: number;
  /** Each label with the number of assets it concerns, in order of first appearance. */
  items: { label: string; count: number }[];
}

/** A label, or nothing where the metadata is complete. */
type Finding = string | false;

const DESCRIPTION_TOO_LONG = ui('Description is too long');

/** The labels of what the agency misses; empty when nothing is missing. */
export function missingMetadata(asset: DescribedAsset, agency: string): string[] {
  const findings = findingsFor(agency, asset.metadata ?? {}, asset.isVideo === true);
  return findings.filter((finding) => finding !== false);
}

export function summarizeMissing(
  assets: readonly DescribedAsset[] | null | undefined,
  agency: string,
): MissingMetadataSummary {
  const counts = new Map<string, number>();
  for (const label of (assets ?? []).flatMap((asset) => missingMetadata(asset, agency))) {
    counts.set(label, (counts.get(label) ?? 0) + 1);
  }
  return { total: assets?.length ?? 0, items: [...counts].map(([label, count]) => ({ label, count })) };
}

function findingsFor(agency: string, metadata: AssetMetadata, isVideo: boolean): Finding[] {
  switch (agency) {
    case 'AmazingAerials':
      // Its website writes the texts itself.
      return [];
    case 'Getty Images / iStock':
      return gettyFindings(metadata);
    case '123RF':
      return findingsFor123rf(metadata, isVideo);
    case 'Storyblocks':
      return storyblocksFindings(metadata);
    case 'VideoHive':
      return [...generalFindings(metadata), ...videoHiveFindings(metadata)];
    default:
      return generalFindings(metadata);
  }
}

function generalFindings(metadata: AssetMetadata): Finding[] {
  return [...titleAndDescription(metadata), keywordCount(metadata) === 0 && 'Keywords'];
}

function titleAndDescription({ title, description }: AssetMetadata): Finding[] {
  return [
    textFinding(title, ui('Title'), characterCount(title) > readinessLimits.title && ui('Title is too long')),
    textFinding(
      description,
      ui('Description'),
      characterCount(description) > readinessLimits.description && DESCRIPTION_TOO_LONG,
    ),
  ];
}

const textFinding = (value: unknown, label: string, tooLong: Finding): Finding =>
  trimmedText(value) === '' ? label : tooLong;

function gettyFindings(metadata: AssetMetadata): Finding[] {
  return [
    ...titleAndDescription(metadata),
    itemsOf(metadata.gettyKeywords).every((keyword) => trimmedText(keyword) === '') && 'Getty keywords',
    countryFromLocation(metadata.location) === '' && ui('Location (country)'),
  ];
}

function findingsFor123rf(metadata: AssetMetadata, isVideo: boolean): Finding[] {
  const { descriptionCharacters, imageKeywordMinimum, keywords: maximum } = limits123rf;
  const minimum = isVideo ? 1 : imageKeywordMinimum;
  const { description } = metadata;
  return [
    textFinding(
      description,
      ui('Description'),
      trimmedText(description).length > descriptionCharacters && DESCRIPTION_TOO_LONG,
    ),
    keywordCount(metadata) < minimum && `Keywords (at least ${minimum})`,
    keywordCount(metadata) > maximum && `Keywords (at most ${maximum})`,
  ];
}

function storyblocksFindings(metadata: AssetMetadata): Finding[] {
  const { titleMinimum, titleMaximum, keywordMinimum, keywordMaximum } = storyblocksLimits;
  return [
    !isWithin(trimmedText(metadata.title).length, titleMinimum, titleMaximum) &&
      `Title (${titleMinimum}–${titleMaximum} characters)`,
    !isWithin(keywordCount(metadata), keywordMinimum, keywordMaximum) &&
      `Keywords (${keywordMinimum}–${keywordMaximum})`,
  ];
}

function videoHiveFindings(metadata: AssetMetadata): Finding[] {
  return [
    !isPrice(metadata.price) && 'Price (USD)',
    !isPrice(metadata.priceMultiUse) && 'Price (multi-use)',
    categoryFor(metadata.category) === '' && ui('Category'),
    keywordCount(metadata) > MAXIMUM_KEYWORDS && `Keywords (at most ${MAXIMUM_KEYWORDS})`,
  ];
}

function isWithin(value: number, minimum: number, maximum: number): boolean {
  return value >= minimum && value <= maximum;
}
