import type { AssetMetadata, AssetRecord } from '../../../shared/records/asset.ts';
import { sameValue } from '../../../shared/rules/field-values.ts';
import { type AssetKey, assetKey, pathKey } from '../../runtime/keys.ts';
import type { MetadataChange, MetadataPatch, RecordIntake } from '../metadata/types.ts';
import type { FindAsset } from './asset-lookup.ts';
import { applyChange, changeBetween } from './metadata-changes.ts';

const MOST_EARLY = 100;

/** One change of a photo's words, until the library has it. */
interface Edit {
  change: MetadataChange;
  /** The save that took it along; null until one does. */
  saveId: string | null;
}

/** What the page knows of a photo besides its record. */
interface Photo {
  asset: AssetRecord;
  /** The words that came last, without what is edited here. */
  base: AssetMetadata;
  /** The record's words as they were put there: whoever puts others has edited them. */
  shown: AssetMetadata | undefined;
  edits: Edit[];
  /** When the user has last changed each field: what had to wait for details must not take back what came after it. */
  moments: Map<string, number>;
  /** From which readings of the library its words, its statuses and all the rest come. */
  readings: { words: number; statuses: number; facts: number };
}

/** The words that a save takes along. */
export interface SentWords {
  saveId: string;
  /** The fields changed since the last sending, with what they held before. The bridge would lose undefined values. */
  before: Readonly<Record<string, unknown>>;
}

export interface PageRecords extends RecordIntake {
  /** The file's state after a save has written it. */
  takeFileState(asset: AssetRecord, state: { size?: number; modified?: string; revision?: number }): void;
  /** Of a change that is being made now, to be given to `edit` if that can only apply it later. */
  nextMoment(): number;
  /**
   * Changes the record, and remembers the change until it is stored. Answers what differs now, or null. A default
   * gives way to every change of the user's, also to an earlier one that comes later.
   */
  edit(asset: AssetRecord, change: MetadataChange, moment?: number, isDefault?: boolean): MetadataPatch | null;
  /** The record's words are being sent. */
  send(asset: AssetRecord): SentWords;
  /** They have reached the library. */
  markStored(asset: AssetRecord, sent: SentWords): void;
  /** They have not: the next sending takes them along. */
  markLost(asset: AssetRecord, sent: SentWords): void;
  /** What is being sent may fail with nobody left to hear of it: the next sending takes all of it along again. */
  recall(): void;
  /** The records with changes that no save has taken along yet. */
  unsent(): AssetRecord[];
  /** Files have other paths: their edits follow. */
  move(targets: ReadonlyMap<AssetKey, AssetKey>): void;
}

/**
 * Holds one record for each photo, whose words change only here: they are those that came last, with the edits that
 * the library does not have yet.
 */
export function createPageRecords(find: FindAsset): PageRecords {
  const photos = new WeakMap<AssetRecord, Photo>();
  /** Those with edits: they outlive the list that held them. */
  const edited = new Map<AssetKey, Photo>();
  /** What was told last of photos that are not here: the window that sends their records may not have heard it yet. */
  const early = new Map<AssetKey, Partial<AssetRecord>>();
  const page = Math.random().toString(36).slice(2);
  let saves = 0;
  let lastMoment = 0;

  const ownOf = (key: AssetKey) => find(key) ?? edited.get(key)?.asset;

  /** Of the page's own record, whoever still holds an earlier one. */
  function photoOf(asset: AssetRecord): Photo {
    const own = ownOf(assetKey(asset)) ?? asset;
    const photo = photos.get(own) ?? takeUp(own);
    notice(photo);
    return photo;
  }

  function takeUp(asset: AssetRecord): Photo {
    const { metadata, revision = 0 } = asset;
    const readings = { words: revision, statuses: revision, facts: revision };
    const known = edited.get(assetKey(asset));
    const photo = {
      asset,
      base: metadata ?? {},
      shown: metadata,
      edits: known?.edits ?? [],
      moments: known?.moments ?? new Map(),
      readings,
    };
    photos.set(asset, photo);
    if (known) {
      edited.set(assetKey(asset), photo);
      show(photo);
    }
    return photo;
  }

  /** Features may set the words of a record by themselves. */
  function notice(photo: Photo): void {
    const { metadata } = photo.asset;
    if (metadata === photo.shown) return;
    const change = changeBetween(photo.shown, metadata);
    photo.shown = metadata;
    if (change) remember(photo, { change, saveId: null });
  }

  function remember(photo: Photo, edit: Edit): void {
    photo.edits.push(edit);
    edited.set(assetKey(photo.asset), photo);
  }

  function forget(photo: Photo, isMeant: (edit: Edit) => boolean): void {
    const left = photo.edits.filter((edit) => !isMeant(edit));
    photo.edits.splice(0, photo.edits.length, ...left);
    if (left.length === 0) edited.delete(assetKey(photo.asset));
  }

  function join(earlier: Photo, photo: Photo): void {
    earlier.edits.push(...photo.edits);
    photo.edits = earlier.edits;
    photo.moments = earlier.moments = new Map([...earlier.moments, ...photo.moments]);
    show(photo);
  }

  function nextMoment(): number {
    lastMoment += 1;
    return lastMoment;
  }

  function show(photo: Photo): void {
    photo.asset.metadata = photo.shown = Object.freeze(withEdits(photo, photo.edits));
  }

  /** Answers whether the copy's words are no older than the record's. */
  function takeNews({ asset, readings, ...photo }: Photo, { metadata, delivery, revision }: Partial<AssetRecord>) {
    if (delivery && isNews(revision, readings.statuses)) {
      asset.delivery = delivery;
      readings.statuses = revision ?? readings.statuses;
    }
    if (!metadata || !isNews(revision, readings.words)) return photo.base;
    readings.words = revision ?? readings.words;
    // Only the library knows them all.
    return revision === undefined ? { ...photo.base, ...metadata } : metadata;
  }

  function takeFacts({ asset, readings }: Photo, copy: AssetRecord): void {
    const completes = asset.detailsLoaded === false && copy.detailsLoaded === true;
    if (!completes && !isNews(copy.revision, readings.facts)) return;
    readings.facts = copy.revision ?? readings.facts;
    // Of a missing file the page knows as much as anybody.
    if (copy.unavailable && !completes) asset.unavailable = true;
    else takeFile(asset, copy);
  }

  return {
    take(copy) {
      const photo = photoOf(copy);
      if (photo.asset !== copy) {
        photo.base = takeNews(photo, copy);
        takeFacts(photo, copy);
      }
      const key = assetKey(copy);
      photo.base = takeNews(photo, early.get(key) ?? {});
      early.delete(key);
      show(photo);
      return photo.asset;
    },

    applyMetadataUpdate({ path, saveId, ...news }) {
      const asset = ownOf(pathKey(path));
      if (!asset) {
        early.set(pathKey(path), news);
        const [oldest] = early.keys();
        if (early.size > MOST_EARLY && oldest !== undefined) early.delete(oldest);
        return null;
      }
      const photo = photoOf(asset);
      const before = [asset.metadata, asset.delivery];
      photo.base = takeNews(photo, news);
      if (saveId) forget(photo, (edit) => edit.saveId === saveId);
      show(photo);
      if (news.technical) asset.technical = news.technical;
      const isKnown = isSame(before[0], asset.metadata) && isSame(before[1], asset.delivery) && !news.technical;
      return isKnown ? null : asset;
    },

    takeFileState(saved, { revision = 0, ...state }) {
      const { asset, readings } = photoOf(saved);
      if (revision < readings.facts) return;
      readings.facts = revision;
      Object.assign(asset, state);
    },

    nextMoment,

    edit(shown, wanted, moment = nextMoment(), isDefault = false) {
      const photo = photoOf(shown);
      const { asset } = photo;
      const { metadata } = asset;
      const change: MetadataChange = (copy) => withoutOutdated(photo, wanted(copy), moment);
      const patch = applyChange(asset, change);
      if (!patch) return null;
      if (!isDefault) for (const field of Object.keys(patch)) photo.moments.set(field, moment);
      photo.shown = Object.freeze(asset.metadata);
      // Over details still to come the change itself must run again; otherwise what it changed is enough.
      const lasting = asset.detailsLoaded === false ? change : outcome(metadata, asset.metadata);
      remember(photo, { change: lasting, saveId: null });
      return patch;
    },

    send(sent) {
      const photo = photoOf(sent);
      const { asset } = photo;
      const earlier = withEdits(photo, photo.edits.filter(isSent));
      const fields = differences(earlier, asset.metadata);
      saves += 1;
      const saveId = `${page}-${saves}`;
      forget(photo, (edit) => !isSent(edit));
      if (fields.length > 0) remember(photo, { change: outcome(earlier, asset.metadata), saveId });
      return { saveId, before: Object.fromEntries(fields.map((field) => [field, earlier[field] ?? null])) };
    },

    markStored(asset, { saveId }) {
      const photo = photoOf(asset);
      const stored = photo.edits.filter((edit) => edit.saveId === saveId);
      // Usually the library's own words have come before its answer.
      if (stored.length > 0) photo.base = withEdits(photo, stored);
      forget(photo, (edit) => stored.includes(edit));
    },

    markLost(asset, { saveId }) {
      for (const edit of photoOf(asset).edits) if (edit.saveId === saveId) edit.saveId = null;
    },

    recall() {
      for (const { edits } of edited.values()) for (const edit of edits) edit.saveId = null;
    },

    unsent() {
      const waiting = [...edited.values()].filter((photo) => {
        const isUnread = photo.asset.detailsLoaded === false;
        return photo.edits.some((edit) => !isSent(edit)) && (isUnread || isChanged(photo));
      });
      return waiting.map(({ asset }) => asset);
    },

    move(targets) {
      const moved = [...edited].filter(([key]) => targets.has(key));
      for (const [key] of moved) edited.delete(key);
      for (const [from, photo] of moved) {
        const to = targets.get(from) ?? from;
        if (assetKey(photo.asset) === from) Object.assign(photo.asset, { path: to, id: to });
        const other = edited.get(to);
        edited.set(to, other ?? photo);
        // By then something may have been entered at its new place too.
        if (other) join(photo, other);
      }
    },
  };
}

/** All but the words and the statuses. */
function takeFile(asset: AssetRecord, copy: AssetRecord): void {
  const { metadata: _, delivery: __, ...facts } = copy;
  const isSameFile = asset.size === copy.size && asset.modified === copy.modified;
  const staysComplete = asset.detailsLoaded === true && isSameFile;
  const technical = copy.replaced ? {} : asset.technical;
  // A complete copy that names no damage has none: the photo may have been copied here anew.
  const healed = copy.detailsLoaded === true && { isCut: undefined, isDamaged: undefined };
  Object.assign(
    asset,
    facts,
    technical && { technical: { ...technical, ...healed, ...copy.technical } },
    staysComplete && { detailsLoaded: true },
  );
  // A copy finds only what is there, perhaps again.
  if (!copy.replaced) delete asset.replaced;
  if (!copy.unavailable) delete asset.unavailable;
}

/** Without what was changed later. Lists stay in it: they gain or lose single items, in any order. */
function withoutOutdated({ moments }: Photo, patch: MetadataPatch | null, at: number): MetadataPatch | null {
  if (!patch || moments.size === 0) return patch;
  const valid = Object.entries(patch).filter(
    ([field, value]) => Array.isArray(value) || (moments.get(field) ?? 0) <= at,
  );
  return Object.fromEntries(valid);
}

const isSent = ({ saveId }: Edit): boolean => saveId !== null;

/** What has no number is taken as it comes. */
const isNews = (revision: number | undefined, known: number): boolean => revision === undefined || revision >= known;

function withEdits({ asset, base }: Photo, edits: readonly Edit[]): AssetMetadata {
  if (edits.length === 0) return base;
  const copy: AssetRecord = { ...asset, metadata: base };
  for (const { change } of edits) applyChange(copy, change);
  return copy.metadata ?? {};
}

const isChanged = (photo: Photo): boolean =>
  differences(withEdits(photo, photo.edits.filter(isSent)), photo.asset.metadata).length > 0;

/** What was changed, for copies that hold by now what another window has saved. */
const outcome = (...states: Parameters<typeof changeBetween>): MetadataChange =>
  changeBetween(...states) ?? (() => null);

function differences(one: AssetMetadata = {}, other: AssetMetadata = {}): string[] {
  return Object.keys({ ...one, ...other }).filter((field) => !sameValue(one[field], other[field]));
}

/** The order of their fields may differ. */
function isSame(one: object = {}, other: object = {}): boolean {
  return one === other || differences(one as AssetMetadata, other as AssetMetadata).length === 0;
}
