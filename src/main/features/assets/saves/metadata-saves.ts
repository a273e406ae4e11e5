import { resolve } from 'node:path';
import type { AssetMetadata, AssetRecord, DeliveryState, MetadataUpdate } from '../../../../shared/records/asset.ts';
import type {
  ChangedFields,
  ColorGroupResult,
  MetadataSaveOptions,
  MetadataSaveResult,
  StateSaveOptions,
} from '../../../../shared/records/save.ts';
import { isMetadataReady } from '../../../../shared/rules/metadata-readiness.ts';
import type { GetDatabase, Library } from '../../../persistence/operations.ts';
import { exists } from '../../../platform/exists.ts';
import { mergeDeliveryState } from '../duplicates/user-metadata.ts';
import type { FileTurns } from '../files/file-turns.ts';
import { keepAgencies } from '../stored-state.ts';
import { createFileWrites, type FileWritesDependencies } from './file-writes.ts';
import { withPageChanges, withStoredFields } from './page-words.ts';
import { haveSameTags, takesTags } from './tag-writer.ts';
import { writeProblem } from './write-problem.ts';

interface MetadataSavesDependencies extends FileWritesDependencies {
  getDatabase: GetDatabase;
  turns: FileTurns;
  /** The words that a file itself holds; null when it cannot be read. */
  readWords(path: string): Promise<AssetMetadata | null>;
  publish(update: MetadataUpdate): void;
}

/** One save while it has the file's turn. */
interface Turn {
  revision: number;
  /** Whether no later save of the file is waiting. */
  isCurrent(): boolean;
  /** Whether no later save is waiting that writes the file. */
  isLastWrite(): boolean;
}

type Save<Result> = (asset: AssetRecord, delivery: DeliveryState | null | undefined, turn: Turn) => Result;

const NO_ASSET = 'Select an asset first.';

/**
 * Saves what the pages change: first in the library, of which every window hears, then in the file. The saves
 * of one file run in their order of arrival.
 */
export function createMetadataSaves(dependencies: MetadataSavesDependencies) {
  const { getDatabase, turns, readWords, publish } = dependencies;
  const files = createFileWrites(dependencies);
  const latestRevisions = new Map<string, number>();
  const latestWrites = new Map<string, number>();
  /** Files that a save is writing: until it has ended, nothing moves them. */
  const beingWritten = new Set<string>();
  /** What saves that still wait have stored already, with their files. */
  const storedAhead = new Map<() => void, string>();
  let lastRevision = 0;

  return { saveMetadata, saveState, setColorGroup, finishInterruptedWrites: files.finishInterrupted };

  async function saveMetadata(
    asset: AssetRecord,
    delivery?: DeliveryState | null,
    options?: MetadataSaveOptions,
  ): Promise<MetadataSaveResult> {
    if (!asset?.path) return { ok: false, databaseSaved: false, error: NO_ASSET };
    const gettyOnly = options?.gettyOnly === true;
    const save: Save<Promise<MetadataSaveResult>> = async (sent, copiedDelivery, turn) => {
      const library = getDatabase();
      const copy = merged(sent, options);
      const skipsFile = !takesTags(copy) || (gettyOnly && hasSavedTags(copy, library));
      if (!store(copy, copiedDelivery, !skipsFile)) {
        const error = 'Metadata could not be saved to the database.';
        return { ok: false, databaseSaved: false, revision: turn.revision, error };
      }
      // The other window must not go on with the old words while a large file is written.
      if (turn.isCurrent()) publishState(copy, copiedDelivery, turn);
      const result = skipsFile ? { ok: true, embeddedMetadata: false } : await writeFile(copy, turn);
      return { ...result, databaseSaved: true, revision: turn.revision, superseded: !turn.isCurrent() };
    };
    if (asset.detailsLoaded === false) {
      return enqueue(asset, delivery, async (copy, copiedDelivery, turn) => {
        const { stored, words } = await readKnown(copy.path);
        if (!words) throw new Error('The file could not be read.');
        // A page that closed before it knew the file's words has sent only what was changed.
        const changed = Object.keys(copy.metadata ?? {});
        const before = Object.fromEntries(changed.map((field) => [field, options?.before?.[field] ?? null]));
        copy.metadata = withPageChanges(words, copy.metadata, { before });
        const state = copiedDelivery ?? stored?.delivery ?? keepAgencies();
        return save(copy, { ...state, metadataReady: isMetadataReady(copy) }, turn);
      });
    }
    if (gettyOnly) return enqueue(asset, delivery, save);
    return enqueue(asset, delivery, save, (sent, copiedDelivery, turn) => {
      const copy = merged(sent, options);
      if (store(copy, copiedDelivery, true)) publishState(copy, copiedDelivery, turn);
    });
  }

  /** The library's record of a file, and its words: the file's own while there is no record. */
  async function readKnown(path: string) {
    const inFile = getDatabase()?.readAsset(path) ? null : await readWords(path);
    // A scan may have taken the file in meanwhile.
    const stored = getDatabase()?.readAsset(path) ?? null;
    return { stored, words: stored?.metadata ?? inFile };
  }

  /** The record with what the library knows by now of the fields that the page has not changed. */
  function merged(asset: AssetRecord, changes: ChangedFields = {}): AssetRecord {
    const stored = changes.before && getDatabase()?.readAsset(asset.path)?.metadata;
    return stored ? { ...asset, metadata: withPageChanges(stored, asset.metadata, changes) } : asset;
  }

  function store(asset: AssetRecord, delivery: DeliveryState | null | undefined, needsWrite: boolean): boolean {
    const library = getDatabase();
    const isStored = library?.inOneCommit(() => {
      if (needsWrite) library.noteUnwritten(asset.path);
      return library.saveAssetState(asset, delivery);
    });
    if (isStored) turns.noteSave(asset.path);
    return isStored === true;
  }

  async function saveState(
    asset: AssetRecord,
    delivery?: DeliveryState | null,
    options?: StateSaveOptions,
  ): Promise<boolean> {
    if (!asset?.path && !asset?.id) return false;
    const preserved = options?.preserveMetadata === true ? 'all' : preservedKeys(options?.preserveMetadataKeys);
    return enqueue(asset, delivery, async (copy, copiedDelivery, turn) => {
      const library = getDatabase();
      if (!library) return false;
      if (preserved === null) return storeState(merged(copy, options), copiedDelivery, library);
      // A record with the page's metadata would hide the file's own tags from the scan that is about to read them.
      const stored = library.readAsset(copy.path);
      if (!stored) return false;
      const isDerived = preserved === 'all';
      const sent = merged(copy, options).metadata;
      copy.metadata = isDerived ? stored.metadata : withStoredFields(sent, stored.metadata, preserved);
      // The page may not have heard yet what has happened to the file's uploads.
      const known =
        copiedDelivery && isDerived ? mergeDeliveryState(stored.delivery, copiedDelivery, true) : copiedDelivery;
      const state = known && { ...known, metadataReady: isMetadataReady(copy) };
      const saved = storeState(copy, state, library);
      if (saved && turn.isCurrent()) publishState(copy, state, turn, isDerived);
      return saved;
    });
  }

  /** The page saves the words of a file whose disk is away like this: they are written once it is back. */
  function storeState(asset: AssetRecord, delivery: DeliveryState | null | undefined, library: Library): boolean {
    const lacksWords = asset.unavailable === true && takesTags(asset) && !hasSavedTags(asset, library);
    if (!lacksWords) return library.saveAssetState(asset, delivery);
    files.awaitDisk(asset.path);
    return store(asset, delivery, true);
  }

  async function setColorGroup(asset: AssetRecord, groupId: string): Promise<ColorGroupResult> {
    if (typeof asset?.path !== 'string' || typeof groupId !== 'string') return { ok: false, error: NO_ASSET };
    return enqueue(asset, asset.delivery, async (copy, pageDelivery, turn) => {
      const library = getDatabase();
      if (!library) return { ok: false, error: NO_ASSET };
      if (groupId !== '' && !hasColorGroup(library, groupId)) {
        return { ok: false, error: 'This color group no longer exists.' };
      }
      const { stored, words } = await readKnown(copy.path);
      copy.metadata = { ...copy.metadata, ...words, colorGroupId: groupId };
      const delivery = stored?.delivery ?? pageDelivery;
      // Without the file's tags, a new record would hide them from the scan.
      if (!words || !library.saveAssetState(copy, stored ? keepAgencies(stored.delivery) : delivery))
        return { ok: false, error: 'Could not save color group.' };
      if (turn.isCurrent()) publishState(copy, delivery, turn);
      return { ok: true, revision: turn.revision, superseded: !turn.isCurrent() };
    });
  }

  /**
   * Runs a save of a copy of the page's record when all earlier work on the file has ended. A save that writes the
   * file names what it does ahead of that while the file is being written: a large one takes seconds, and by then
   * the program may have been killed.
   */
  async function enqueue<Result>(
    asset: AssetRecord,
    delivery: DeliveryState | null | undefined,
    save: Save<Promise<Result>>,
    storeAhead?: Save<void>,
  ): Promise<Result> {
    const copy = structuredClone(asset);
    const copiedDelivery = structuredClone(delivery);
    copy.path = turns.currentPath(copy.path || copy.id);
    const key = resolve(copy.path);
    const revision = ++lastRevision;
    latestRevisions.set(key, revision);
    if (storeAhead) latestWrites.set(key, revision);
    const turn: Turn = {
      revision,
      isCurrent: () => latestRevisions.get(key) === revision,
      isLastWrite: () => (latestWrites.get(key) ?? 0) <= revision,
    };
    const ahead = () => {
      copy.path = turns.currentPath(copy.path);
      storeAhead?.(copy, copiedDelivery, turn);
    };
    try {
      if (storeAhead && beingWritten.has(copy.path)) {
        ahead();
        storedAhead.set(ahead, key);
      }
      return await turns.runAt(copy.path, (path) => {
        storedAhead.delete(ahead);
        copy.path = path;
        const saving = save(copy, copiedDelivery, turn);
        // It may just have stored older words than those.
        for (const [again, file] of storedAhead) if (file === key) again();
        return saving;
      });
    } finally {
      storedAhead.delete(ahead);
      if (turn.isCurrent()) for (const latest of [latestRevisions, latestWrites]) latest.delete(key);
    }
  }

  /** The last of several waiting saves writes for all of them: a file may be large, and its disk slow. */
  async function writeFile(asset: AssetRecord, turn: Turn): Promise<Partial<MetadataSaveResult> & { ok: boolean }> {
    const { path } = asset;
    beingWritten.add(path);
    try {
      const written = await files.write(asset, turn.isLastWrite);
      return written ? { ok: true, embeddedMetadata: true, ...written } : { ok: true, embeddedMetadata: false };
    } catch (error) {
      if (!(await exists(path))) files.awaitDisk(path);
      return { ok: false, error: await writeProblem(path, error) };
    } finally {
      beingWritten.delete(path);
    }
  }

  /** Whether the file already holds everything that this save could write into it. */
  function hasSavedTags(asset: AssetRecord, library: Library | null): boolean {
    const stored = library?.readAsset(asset.path);
    if (!stored || library?.isUnwritten(asset.path)) return false;
    return haveSameTags(stored.metadata, asset.metadata);
  }

  function publishState(
    { path, metadata }: AssetRecord,
    delivery: DeliveryState | null | undefined,
    { revision }: Turn,
    isDerived = false,
  ): void {
    publish({
      path,
      revision,
      ...(metadata && { metadata }),
      ...(delivery && { delivery }),
      ...(isDerived && { isDerived }),
    });
  }
}

/** Null when nothing is to be preserved. */
function preservedKeys(keys: unknown): string[] | null {
  return Array.isArray(keys) ? keys.filter((key) => typeof key === 'string' && key.length <= 100) : null;
}

function hasColorGroup(library: Library, id: string): boolean {
  const groups = library.getPreference('colorGroups');
  return Array.isArray(groups) && groups.some((group) => group?.id === id);
}
