import type { AssetMetadata, AssetRecord } from '../../../shared/records/asset.ts';
import { sameValue } from '../../../shared/rules/field-values.ts';
import { type AssetKey, assetKey } from '../../runtime/keys.ts';
import type { MetadataChange, MetadataPatch } from '../metadata/types.ts';
import { createEditOrder } from './edit-order.ts';
import { applyChange, changeBetween, valuesBefore } from './metadata-changes.ts';

/** How long an older copy of a record may still be on its way to this window after a save. */
const LATE_COPY_MS = 10_000;

/** One change, and the fields that it sets. */
interface Edit {
  change: MetadataChange;
  fields: readonly string[];
  /** What they held without it; null once it was sent. */
  before: MetadataPatch | null;
}

interface SentEdits {
  edits: readonly Edit[];
  /** The fields changed since the last sending, with what they held before. */
  before?: Readonly<Record<string, unknown>>;
}

export interface UnsavedEdits {
  /** Of a change that is being made now, to be given to `edit` if that can only apply it later. */
  nextMoment(): number;
  /**
   * Changes the record, and remembers the change until it is stored. Answers what differs now, or null. A default
   * gives way to every change of the user's, also to an earlier one that comes later.
   */
  edit(asset: AssetRecord, change: MetadataChange, moment?: number, isDefault?: boolean): MetadataPatch | null;
  /** Remembers a change that the record holds already. */
  note(asset: AssetRecord, change: MetadataChange): void;
  /** The record is shown: fields that features set in it by themselves go out with its next save too. */
  watch(asset: AssetRecord): void;
  /** Lays over the record what this copy of it lacks: copies come from scans, details and other windows. */
  layOver(asset: AssetRecord): void;
  /** The same for a record whose fields were just replaced. */
  layOverAgain(asset: AssetRecord): void;
  /** The same for a copy that may be older than the last save. */
  layOverLateCopy(asset: AssetRecord): void;
  /** The values of all fields that were changed and are not stored yet. */
  changed(asset: AssetRecord): MetadataPatch;
  /** The record is being sent: its values are what counts from now on. */
  send(asset: AssetRecord): SentEdits;
  /** These edits have reached the library. */
  markStored(sentAs: AssetKey, sent: SentEdits): void;
  /** They have not: the next sending takes them along. */
  markLost(asset: AssetRecord, sent: SentEdits): void;
  /** The library's newer values hold from now on. */
  forgetStored(key: AssetKey): void;
  /** Changes of just these fields were taken back. */
  withdraw(key: AssetKey, fields: readonly string[]): void;
  /** The records with changes that no save has taken along yet. */
  unsent(): AssetRecord[];
  move(from: AssetKey, to: AssetKey): void;
  /** The file that had this key once has that one now: it may have been moved several times. */
  follow(earlier: AssetKey, to: AssetKey): void;
}

/**
 * Records are replaced whenever a scan, a details request or the other window brings a copy.
 * This memory keeps the user's edits alive through all of that until they are stored.
 */
export function createUnsavedEdits(now: () => number = Date.now): UnsavedEdits {
  const unsaved = new Map<AssetKey, readonly Edit[]>();
  /** The record that was changed last, for each key in `unsaved`. */
  const edited = new Map<AssetKey, AssetRecord>();
  const stored = new Map<AssetKey, { edits: readonly Edit[]; at: number }>();
  /** What each copy of a record holds already; somebody may have changed it further since. */
  const held = new WeakMap<AssetRecord, Set<Edit>>();
  /** What the watched records held when they were last shown, sent or replaced. */
  const watched = new WeakMap<AssetRecord, AssetMetadata>();
  /** Where the files went that had these keys. */
  const moved = new Map<AssetKey, AssetKey>();
  const order = createEditOrder();

  const of = (key: AssetKey): readonly Edit[] => unsaved.get(key) ?? [];

  function set(key: AssetKey, edits: readonly Edit[]): void {
    if (edits.length > 0) unsaved.set(key, edits);
    else {
      unsaved.delete(key);
      edited.delete(key);
    }
  }

  function markHeld(asset: AssetRecord, edit: Edit): void {
    held.set(asset, (held.get(asset) ?? new Set()).add(edit));
  }

  function remember(asset: AssetRecord, edit: Edit): void {
    set(assetKey(asset), [...of(assetKey(asset)), edit]);
    edited.set(assetKey(asset), asset);
    markHeld(asset, edit);
  }

  function takeForeignChanges(asset: AssetRecord): void {
    const before = watched.get(asset);
    if (!before) return;
    const unsent = new Set(of(assetKey(asset)).flatMap((edit) => (edit.before ? edit.fields : [])));
    const fields = Object.keys({ ...before, ...asset.metadata }).filter(
      (field) => !unsent.has(field) && !sameValue(before[field], asset.metadata?.[field]),
    );
    const values = valuesOf(asset, fields);
    const earlier = valuesBefore(before, values);
    if (fields.length > 0) remember(asset, { change: outcome(earlier, values), fields, before: earlier });
  }

  function watchAgain(asset: AssetRecord): void {
    if (watched.has(asset)) watched.set(asset, { ...asset.metadata });
  }

  function layOver(asset: AssetRecord, edits = of(assetKey(asset))): void {
    for (const edit of edits) {
      if (held.get(asset)?.has(edit)) continue;
      const { metadata } = asset;
      const patch = applyChange(asset, edit.change);
      // A copy that has something of the edit already may have it from this page only.
      if (patch && edit.before) edit.before = { ...edit.before, ...valuesBefore(metadata, patch) };
      markHeld(asset, edit);
    }
  }

  function changed(asset: AssetRecord): MetadataPatch {
    layOver(asset);
    return valuesOf(
      asset,
      of(assetKey(asset)).flatMap((edit) => edit.fields),
    );
  }

  /** The file had this key once. */
  function placeOf(earlier: AssetKey): AssetKey {
    let place = earlier;
    for (let next = moved.get(place); next !== undefined; next = moved.get(place)) place = next;
    return place;
  }

  function dropOldCopies(): void {
    for (const [key, { at }] of stored) {
      if (now() - at < LATE_COPY_MS) return;
      stored.delete(key);
    }
  }

  function move(from: AssetKey, to: AssetKey): void {
    const asset = edited.get(to) ?? edited.get(from);
    set(to, [...of(from), ...of(to)]);
    if (asset) edited.set(to, assetKey(asset) === to ? asset : { ...asset, path: to, id: to });
    set(from, []);
    stored.delete(from);
    order.move(from, to);
    moved.delete(to);
    moved.set(from, to);
  }

  return {
    nextMoment: order.nextMoment,
    edit(asset, wanted, moment = order.nextMoment(), isDefault = false) {
      // Earlier edits first: this copy of the record may lack them.
      layOver(asset);
      const { metadata } = asset;
      const change: MetadataChange = (copy) => order.withoutOutdated(assetKey(copy), wanted(copy), moment);
      const patch = applyChange(asset, change);
      if (!patch) return null;
      const fields = Object.keys(patch);
      if (!isDefault) order.note(assetKey(asset), fields, moment);
      // Over details still to come the change itself must run again; otherwise what it changed is enough.
      const lasting = asset.detailsLoaded === false ? change : outcome(metadata, asset.metadata);
      remember(asset, { change: lasting, fields, before: valuesBefore(metadata, patch) });
      return patch;
    },
    note(asset, change) {
      const before = valuesBefore({}, change(asset) ?? {});
      layOver(asset);
      applyChange(asset, change);
      remember(asset, { change, fields: Object.keys(before), before });
    },
    watch(asset) {
      if (!watched.has(asset)) watched.set(asset, { ...asset.metadata });
    },
    layOver: (asset) => layOver(asset),
    layOverAgain(asset) {
      held.delete(asset);
      layOver(asset);
      watchAgain(asset);
    },
    layOverLateCopy(asset) {
      dropOldCopies();
      layOver(asset, [...(stored.get(assetKey(asset))?.edits ?? []), ...of(assetKey(asset))]);
    },
    changed,
    send(asset) {
      takeForeignChanges(asset);
      const values = changed(asset);
      watchAgain(asset);
      const fields = Object.keys(values);
      if (fields.length === 0) return { edits: [] };
      const before = earliest(of(assetKey(asset)));
      const edit = { change: () => values, fields, before: null };
      set(assetKey(asset), []);
      remember(asset, edit);
      return { edits: [edit], ...(before && { before }) };
    },
    markStored(sentAs, sent) {
      // The file may have got a new name meanwhile.
      const key = of(sentAs).some((edit) => sent.edits.includes(edit)) ? sentAs : placeOf(sentAs);
      set(
        key,
        of(key).filter((edit) => !sent.edits.includes(edit)),
      );
      dropOldCopies();
      const earlier = stored.get(key)?.edits ?? [];
      stored.delete(key);
      if (sent.edits.length > 0) stored.set(key, { edits: [...earlier, ...sent.edits], at: now() });
    },
    markLost(asset, { before = {} }) {
      const fields = Object.keys(before);
      const values = valuesOf(asset, fields);
      if (fields.length > 0) remember(asset, { change: outcome(before, values), fields, before });
    },
    forgetStored: (key) => void stored.delete(key),
    withdraw(key, fields) {
      set(
        key,
        of(key).filter((edit) => !edit.fields.every((field) => fields.includes(field))),
      );
    },
    unsent: () =>
      [...unsaved].flatMap(([key, all]) => (all.every(({ before }) => before === null) ? [] : (edited.get(key) ?? []))),
    move,
    follow(earlier, to) {
      const place = placeOf(earlier);
      if (place !== to) move(place, to);
    },
  };
}

/** What was changed, for copies that hold by now what another window has saved. */
const outcome = (...states: Parameters<typeof changeBetween>): MetadataChange =>
  changeBetween(...states) ?? (() => null);

const valuesOf = ({ metadata }: AssetRecord, fields: readonly string[]): MetadataPatch =>
  Object.fromEntries(fields.map((field) => [field, metadata?.[field]]));

/** What the fields of the unsent edits held before the first of them. The bridge would lose undefined values. */
function earliest(edits: readonly Edit[]): Record<string, unknown> | null {
  const before: object = Object.assign({}, ...edits.map((edit) => edit.before).reverse());
  const entries = Object.entries(before).map(([field, value]) => [field, value ?? null]);
  return entries.length > 0 ? Object.fromEntries(entries) : null;
}
