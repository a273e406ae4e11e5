import { agencyNamed } from '../agencies/index.ts';
import type { AssetMetadata } from '../records/asset.ts';
import { isMetadataReady } from './metadata-readiness.ts';

/** What of an asset its metadata is judged by. */
export interface DescribedAsset {
  metadata?: AssetMetadata | null | undefined;
  isVideo?: boolean | undefined;
}

/**
 * Whether an asset's texts and prices are complete enough for one agency. `generallyReady` is `isMetadataReady` of the
 * asset, for callers that know it already.
 */
export function agencyMetadataReady(
  { metadata, isVideo = false }: DescribedAsset,
  agency: string,
  generallyReady: boolean = isMetadataReady({ metadata }),
): boolean {
  return agencyNamed(agency)?.words?.isReady?.(metadata ?? {}, isVideo, generallyReady) ?? generallyReady;
}

/** What an agency with rules of its own for prices and words objects to, or the empty text. */
export const agencyMetadataIssue = ({ metadata, isVideo = false }: DescribedAsset, agency: string): string =>
  agencyNamed(agency)?.words?.issue?.(metadata ?? {}, isVideo) ?? '';
