/*
 * Merges a stored update into the record that the gallery has for its path, then lays the unsaved
 * edits over it again, so that typed words survive. The caller gets the record back only if a
 * field differs afterwards, and null otherwise. A record that arrives late takes the other way: it
 * is copied, and the edits are laid over the copy.
 */
import type { AssetMetadata, MetadataUpdate } from '../../../shared/records/asset.ts';
import { sameValue } from '../../../shared/rules/field-values.ts';
import { pathKey } from '../../runtime/keys.ts';
import type { MetadataSaves } from '../metadata/types.ts';
import type { FindAsset } from './asset-lookup.ts';
import type { UnsavedEdits } from './unsaved-edits.ts';

/** Absent from a saved record, these say that the asset follows the global settings again. */
const SETTINGS = ['aiSettings', 'aiPresetId'];

/** Takes in what other saves stored, without losing what is edited here. */
export function createMetadataUpdates(
  edits: UnsavedEdits,
  findAsset: FindAsset,
): Pick<MetadataSaves, 'applyMetadataUpdate' | 'withLatestEdits'> {
  return {
    applyMetadataUpdate(update) {
      const asset = findAsset(pathKey(update.path));
      // Stands before the null check, so it also happens for an asset that the gallery does not
      // hold.
      if (update.revision !== undefined) edits.forgetStored(pathKey(update.path));
      if (!asset) return null;
      const before = [asset.metadata, asset.delivery];
      if (update.metadata) asset.metadata = updatedMetadata(asset.metadata, update);
      if (update.delivery) asset.delivery = update.delivery;
      edits.layOverAgain(asset);
      return sameRecord(before, [asset.metadata, asset.delivery]) ? null : asset;
    },

    withLatestEdits(asset) {
      const copy = { ...asset };
      edits.layOverLateCopy(copy);
      return copy;
    },
  };
}

function updatedMetadata(current: AssetMetadata | undefined, { metadata = {}, revision }: MetadataUpdate) {
  const updated: AssetMetadata = { ...current, ...metadata };
  // With a revision, { title } over { title, aiPresetId } drops the preset; without one, the
  // preset stays.
  for (const field of SETTINGS) if (revision !== undefined && !(field in metadata)) delete updated[field];
  return updated;
}

/** The order of their fields may differ. */
function sameRecord(before: readonly unknown[], after: readonly unknown[]): boolean {
  return before.every((record, place) => {
    // A missing record counts as an empty one, so going from undefined to {} is no change.
    const [one, other] = [Object(record ?? {}), Object(after[place] ?? {})];
    return Object.keys({ ...one, ...other }).every((field) => sameValue(one[field], other[field]));
  });
}
