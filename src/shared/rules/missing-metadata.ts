import { agencyNamed } from '../agencies/index.ts';
import { generalFindings, labelsOf } from '../agencies/words.ts';
import type { DescribedAsset } from './agency-metadata.ts';

export interface MissingMetadataSummary {
  /** The number of assets asked about. */
  total: number;
  /** Each label with the number of assets it concerns, in order of first appearance. */
  items: { label: string; count: number }[];
}

/** The labels of what the agency misses, in the words of its panel; empty when nothing is missing. */
export function missingMetadata({ metadata, isVideo = false }: DescribedAsset, agency: string): string[] {
  const words = metadata ?? {};
  return agencyNamed(agency)?.words?.missing(words, isVideo) ?? labelsOf(generalFindings(words));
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
