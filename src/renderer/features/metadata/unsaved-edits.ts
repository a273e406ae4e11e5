import type { AssetRecord } from '../../../shared/records/asset.ts';
import { type AssetKey, assetKey } from '../../runtime/keys.ts';
import { applyChange } from './metadata-changes.ts';
import type { MetadataChange } from './types.ts';

/** How long an older copy of a record may still be on its way to this window after a save. */
const LATE_COPY_MS = 10_000;

export interface UnsavedEdits {
  /** Changes the record, and remembers the change until it is stored. */
  edit(asset: AssetRecord, change: MetadataChange): void;
  /** Remembers a change that the record holds already. */
  note(asset: AssetRecord, change: MetadataChange): void;
  of(key: AssetKey): readonly MetadataChange[];
  /** These changes have reached the library. */
  markStored(key: AssetKey, changes: readonly MetadataChange[]): void;
  /** Lays what is not stored yet over the record, which may come from anywhere. */
  layOver(asset: AssetRecord): void;
  /** As `layOver`, for a copy that may be older than the last save. */
  layOverLateCopy(asset: AssetRecord): void;
  /** The library's newer values hold from now on. */
  forgetStored(key: AssetKey): void;
  move(from: AssetKey, to: AssetKey): void;
}

/**
 * Records are replaced whenever a scan, a details request or the other window brings a copy.
 * This memory keeps the user's edits alive through all of that until they are stored.
 */
export function createUnsavedEdits(now: () => number = Date.now): UnsavedEdits {
  const unsaved = new Map<AssetKey, MetadataChange[]>();
  const stored = new Map<AssetKey, { changes: MetadataChange[]; at: number }>();

  const of = (key: AssetKey) => unsaved.get(key) ?? [];
  const note = (asset: AssetRecord, change: MetadataChange) => {
    unsaved.set(assetKey(asset), [...of(assetKey(asset)), change]);
  };
  const layAll = (asset: AssetRecord, changes: readonly MetadataChange[]) => {
    for (const change of changes) applyChange(asset, change);
  };

  function dropOldCopies(): void {
    for (const [key, { at }] of stored) {
      if (now() - at < LATE_COPY_MS) return;
      stored.delete(key);
    }
  }

  return {
    of,
    edit(asset, change) {
      const patch = applyChange(asset, change);
      // Over details still to come the change itself must run again; otherwise its outcome is enough.
      if (patch) note(asset, asset.detailsLoaded === false ? change : () => patch);
    },
    note,
    markStored(key, changes) {
      const rest = of(key).filter((change) => !changes.includes(change));
      if (rest.length > 0) unsaved.set(key, rest);
      else unsaved.delete(key);
      dropOldCopies();
      const earlier = stored.get(key)?.changes ?? [];
      stored.delete(key);
      if (changes.length > 0) stored.set(key, { changes: [...earlier, ...changes], at: now() });
    },
    layOver: (asset) => layAll(asset, of(assetKey(asset))),
    layOverLateCopy(asset) {
      dropOldCopies();
      layAll(asset, [...(stored.get(assetKey(asset))?.changes ?? []), ...of(assetKey(asset))]);
    },
    forgetStored: (key) => void stored.delete(key),
    move(from, to) {
      const changes = of(from);
      unsaved.delete(from);
      stored.delete(from);
      if (changes.length > 0) unsaved.set(to, [...of(to), ...changes]);
    },
  };
}
