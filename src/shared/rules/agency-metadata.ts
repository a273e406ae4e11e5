/** Whether an asset's texts and prices are complete enough for one agency. */

import type { AssetMetadata } from '../records/asset.ts';
import { ui } from '../ui.ts';
import { countryFromLocation } from './country-from-location.ts';
import { isMetadataReady } from './metadata-readiness.ts';
import * as rules123rf from './requirements/123rf.ts';
import * as storyblocks from './requirements/storyblocks.ts';
import * as videoHive from './requirements/video-hive.ts';
import { itemsOf, trimmedText } from './text.ts';

/** What of an asset its metadata is judged by. */
export interface DescribedAsset {
  metadata?: AssetMetadata | null | undefined;
  isVideo?: boolean | undefined;
}

/** `generallyReady` is `isMetadataReady` of the asset, for callers that know it already. */
export function agencyMetadataReady(
  asset: DescribedAsset,
  agency: string,
  generallyReady: boolean = isMetadataReady(asset),
): boolean {
  const metadata = asset.metadata ?? {};
  switch (agency) {
    case '123RF':
    case 'Storyblocks':
      return checkedAgencyMetadataIssue(agency, metadata, asset.isVideo) === '';
    case 'VideoHive':
      return generallyReady && videoHivePriceIssue(metadata) === '' && videoHive.metadataIssue(metadata) === '';
    case 'Getty Images / iStock':
      return gettyMetadataReady(metadata);
    default:
      return generallyReady;
  }
}

/** Getty has keywords of its own and takes nothing whose location names no country. */
export function gettyMetadataReady(metadata: AssetMetadata): boolean {
  const keywords = itemsOf(metadata.gettyKeywords).map(trimmedText);
  return (
    keywords.some((keyword) => keyword !== '') &&
    isMetadataReady({ ...metadata, keywords }) &&
    countryFromLocation(metadata.location) !== ''
  );
}

/** What the two agencies whose own rules replace the general readiness object to, or the empty text. */
export function checkedAgencyMetadataIssue(agency: string, metadata: AssetMetadata = {}, isVideo = false): string {
  if (agency === '123RF') return rules123rf.metadataIssue(metadata, { isVideo });
  return agency === 'Storyblocks' ? storyblocks.metadataIssue(metadata) : '';
}

export function videoHivePriceIssue(metadata: AssetMetadata = {}): string {
  if (!isPrice(metadata.price)) return ui('VideoHive requires Price (USD) before upload.');
  return isPrice(metadata.priceMultiUse) ? '' : ui('VideoHive requires Price Multi-use (USD) before upload.');
}

/** True for a plain number above 0, or its text. */
export function isPrice(value: unknown): boolean {
  const amount = Number(trimmedText(value));
  return Number.isFinite(amount) && amount > 0;
}
