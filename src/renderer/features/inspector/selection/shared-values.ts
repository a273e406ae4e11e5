import type { AssetRecord } from '../../../../shared/records/asset.ts';
import { sameValue } from '../../../../shared/rules/field-values.ts';

/** Whether all assets have the same value; a missing one equals an empty one. */
export function isUniform(assets: readonly AssetRecord[], read: (asset: AssetRecord) => unknown): boolean {
  const [first] = assets;
  if (!first || assets.length === 1) return true;
  const value = read(first);
  return assets.every((asset) => sameValue(read(asset), value));
}
