/*
 * Builds the function that carries a generation's answer from arrival to display. It finds the
 * present record, merges the answer, edits the record in memory and then saves it. A save that
 * throws is undone and the error passed on; otherwise the gallery is refreshed, and the form too
 * if the asset is still the active one. The result is true only after a successful save.
 */
import type { AssetRecord } from '../../../../shared/records/asset.ts';
import type { WorkspaceContext } from '../../../runtime/context.ts';
import { assetKey } from '../../../runtime/keys.ts';
import { activeAsset } from '../../../state/selected-assets.ts';
import type { FindAsset } from '../../records/asset-lookup.ts';
import { reverted, valuesBefore } from '../../records/metadata-changes.ts';
import type { PageRecords } from '../../records/page-records.ts';
import type { MetadataDependencies } from '../dependencies.ts';
import type { MetadataSaves } from '../types.ts';
import { type GenerationResult, mergeGenerated } from './generated-metadata.ts';

interface Parts extends Pick<MetadataSaves, 'persistAssetMetadata' | 'loadAssetDetails'> {
  records: PageRecords;
  findAsset: FindAsset;
  /** The asset is the one in the inspector: its generated fields replace what the form shows. */
  showGenerated(asset: AssetRecord): void;
}

/** Merges a generation's answer into an asset, saves it and shows it. */
export function createGeneratedSaves(
  { extensions, state }: Pick<WorkspaceContext, 'extensions' | 'state'>,
  deps: Pick<MetadataDependencies, 'refreshMetadataGallery'>,
  { records, findAsset, showGenerated, persistAssetMetadata, loadAssetDetails }: Parts,
) {
  /** The list may have been built anew while the answer was on its way. */
  async function currentRecord(asset: AssetRecord): Promise<AssetRecord> {
    const current = findAsset(assetKey(asset)) ?? asset;
    // Only an explicit false means that details are still unread. They are loaded first because
    // the merge starts from the metadata the record holds.
    if (current.detailsLoaded !== false) return current;
    const [loaded] = await loadAssetDetails([assetKey(current)]);
    return loaded ?? current;
  }

  return async (asset: AssetRecord | undefined, result: GenerationResult | undefined): Promise<boolean> => {
    if (!asset || !result) return false;
    const target = await currentRecord(asset);
    const { metadata, inferred, notInferred } = mergeGenerated(target, result);
    const earlier = target.metadata;
    const after = records.edit(target, () => metadata) ?? {};

    const isSaved = await Promise.resolve(persistAssetMetadata(target, { reportFailure: true })).catch(
      (error: unknown) => {
        // The undo works on the metadata as it stands now, given the values before and after,
        // instead of putting `earlier` back whole.
        const before = valuesBefore(earlier, after);
        records.edit(target, (current) => reverted(current, { before, after }));
        throw error;
      },
    );

    // Looked up again, since the record may have been replaced during the save.
    const current = findAsset(assetKey(target)) ?? target;
    deps.refreshMetadataGallery(current);
    const active = activeAsset(state);
    if (active && assetKey(active) === assetKey(current)) showGenerated(current);
    // A false result, unlike an error, leaves the merged values in the record and on show; only
    // the hints are skipped.
    if (!isSaved) return false;
    extensions.clearVideoInferenceHint?.(current, inferred);
    extensions.showVideoInferenceHint?.(current, notInferred);
    return true;
  };
}
