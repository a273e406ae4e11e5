import type { AssetMetadata, AssetRecord } from '../../../shared/records/asset.ts';
import { mergedValue, sameValue } from '../../../shared/rules/field-values.ts';
import type { MetadataChange, MetadataPatch } from '../metadata/types.ts';
import { withCategoryIds, withFittingCategories } from './category-ids.ts';

type Fields = Record<string, unknown>;

/** Changes the record's metadata; answers the fields that really differ, or null when none does. */
export function applyChange(asset: AssetRecord, change: MetadataChange): MetadataPatch | null {
  const wanted = change(asset);
  const changed = differences(asset.metadata, wanted && withFittingCategories(asset, wanted));
  const patch = changed && withCategoryIds(changed);
  if (patch) asset.metadata = patched(asset.metadata, patch);
  return patch;
}

/** A new record, so that whoever holds the old one keeps it. */
function patched(metadata: AssetMetadata | undefined, patch: MetadataPatch): AssetMetadata {
  const fields: Fields = { ...metadata, ...patch };
  for (const [field, value] of Object.entries(patch)) if (value === undefined) delete fields[field];
  return fields;
}

/** The old values of the fields that a patch is about to set. */
export function valuesBefore(metadata: AssetMetadata | undefined, patch: MetadataPatch): MetadataPatch {
  return Object.fromEntries(Object.keys(patch).map((field) => [field, metadata?.[field]]));
}

/**
 * Takes a change back: lists lose what it added and get what it removed, other fields their old value, unless somebody
 * has changed them since.
 */
export function reverted(asset: AssetRecord, { before, after }: { before: MetadataPatch; after: MetadataPatch }) {
  const values = Object.keys(after).map((field) => {
    const [old, own, current] = [before[field], after[field], asset.metadata?.[field]];
    if (sameValue(own, current)) return [field, old];
    return [field, mergedValue(own, old ?? (Array.isArray(own) ? [] : old), current, true)];
  });
  return Object.fromEntries(values) as MetadataPatch;
}

/**
 * What somebody changed between two states of one record, as a change that fits a newer copy too:
 * lists gain and lose items, other fields take their new value. Without an earlier state, every
 * field that holds something counts.
 */
export function changeBetween(earlier: Fields = {}, later: Fields = {}): MetadataChange | null {
  const fields = Object.keys({ ...earlier, ...later }).filter((field) => !sameValue(earlier[field], later[field]));
  if (fields.length === 0) return null;
  return (asset) =>
    Object.fromEntries(
      fields.map((field) => [field, mergedValue(earlier[field], later[field], asset.metadata?.[field])]),
    );
}

function differences(metadata: AssetMetadata | undefined, patch: MetadataPatch | null): MetadataPatch | null {
  const fields = Object.entries(patch ?? {}).filter(([field, value]) => !sameValue(metadata?.[field], value));
  return fields.length > 0 ? Object.fromEntries(fields) : null;
}
