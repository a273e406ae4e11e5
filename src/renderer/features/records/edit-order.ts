import type { AssetKey } from '../../runtime/keys.ts';
import type { MetadataPatch } from '../metadata/types.ts';

/**
 * The order in which the user has made his changes. One that had to wait for an asset's details must not take back
 * what was entered after it.
 */
export function createEditOrder() {
  const newest = new Map<AssetKey, Map<string, number>>();
  let moment = 0;
  return {
    /** Of a change that is being made now. */
    nextMoment: (): number => ++moment,
    /** The patch without what was changed later. Lists stay in it: they gain or lose single items, in any order. */
    withoutOutdated(key: AssetKey, patch: MetadataPatch | null, at: number): MetadataPatch | null {
      const later = newest.get(key);
      if (!patch || !later) return patch;
      const valid = Object.entries(patch).filter(([field, value]) => {
        return Array.isArray(value) || (later.get(field) ?? 0) <= at;
      });
      return Object.fromEntries(valid);
    },
    note(key: AssetKey, fields: readonly string[], at: number): void {
      const moments = newest.get(key) ?? new Map<string, number>();
      for (const field of fields) moments.set(field, at);
      newest.set(key, moments);
    },
    move(from: AssetKey, to: AssetKey): void {
      // By then something may have been entered at its new place too.
      const moments = [...(newest.get(from) ?? []), ...(newest.get(to) ?? [])];
      newest.delete(from);
      newest.set(to, new Map(moments));
    },
  };
}
