/*
 * Changes many assets in one go, saves them and keeps what an undo needs. The keys are split
 * first: records that have their details are changed at once and saved in slices, while the rest
 * are read by a few workers and changed as they arrive. Both ways run through the same inner
 * steps, share one moment and end in one report of failures. An undo is another run of the same
 * change routine over the keys that really changed.
 */
import type { AssetRecord } from '../../../shared/records/asset.ts';
import { type AssetKey, assetKey } from '../../runtime/keys.ts';
import { lastSegment } from '../folders/folder-paths.ts';
import type { ChangedAssets, ChangeOptions, MetadataPatch, MetadataSaves } from '../metadata/types.ts';
import type { AssetDetails } from './asset-details.ts';
import type { FindAsset } from './asset-lookup.ts';
import { reverted, valuesBefore } from './metadata-changes.ts';
import type { AssetSaves } from './metadata-saves.ts';
import type { PageRecords } from './page-records.ts';
import type { SaveProgress } from './save-progress.ts';
import { brokenSave, refusedSave, reportFailures, type SaveFailure } from './save-reports.ts';
import { inSlices, withWorkers } from './slices.ts';

/** Details are read from the files themselves: a few at a time leave the disk to the gallery. */
const READERS = 6;

interface Parts {
  records: PageRecords;
  details: AssetDetails;
  findAsset: FindAsset;
  save: AssetSaves['save'];
  saveInLibrary: AssetSaves['persistAssetState'];
  progress: SaveProgress;
  /** What is drawn of the asset has to follow. */
  onChanged(asset: AssetRecord, isDefault: boolean): void;
  showMessage(message: string, durationMs: number): void;
}

/**
 * Both halves name the same fields, since the old values are looked up by the new ones' keys. A
 * field that did not exist before is kept as undefined, which removes it again on undo.
 */
type Applied = { before: MetadataPatch; after: MetadataPatch };

/** Changes and saves many assets: each one's current record, with its details, in slices. */
export function createAssetChanges(parts: Parts) {
  const { records, details, findAsset, save, saveInLibrary, progress, onChanged, showMessage } = parts;
  /** Changes of assets whose details are still being read. */
  const waiting = new Set<() => void>();

  // One unreadable file does not stop the others: its error becomes a failure in the answer, and
  // its key goes into the caller's set. What `use` throws is caught here too.
  async function readMissing(
    keys: readonly AssetKey[],
    use: (asset: AssetRecord, key: AssetKey) => void,
    failed: Set<AssetKey> = new Set(),
  ): Promise<SaveFailure[]> {
    const failures: SaveFailure[] = [];
    await withWorkers(keys, READERS, async (key) => {
      const known = findAsset(key);
      try {
        use(await details.load(known?.path ?? key, known), key);
      } catch (error) {
        failed.add(key);
        failures.push(brokenSave(known?.name ?? lastSegment(key), error));
      }
    });
    return failures;
  }

  async function makeChange(
    keys: readonly AssetKey[],
    change: (asset: AssetRecord, key: AssetKey) => MetadataPatch | null,
    { isUndo = false, isDefault = false, inLibraryOnly = false }: ChangeOptions & { isUndo?: boolean } = {},
  ): Promise<ChangedAssets> {
    const failed = new Set<AssetKey>();
    const applied = new Map<AssetKey, Applied>();
    const saves: Promise<SaveFailure | null>[] = [];
    // Taken once, before anything is awaited: an asset read much later still carries the moment of
    // the user's action, so newer entries can win over it.
    const moment = records.nextMoment();

    function apply(asset: AssetRecord, key: AssetKey): boolean {
      // Held before the edit: applyChange puts a new metadata object in place, so this one still
      // shows the old values.
      const before = asset.metadata;
      const after = records.edit(asset, (current) => change(current, key), moment, isDefault);
      if (!after) return false;
      applied.set(assetKey(asset), { before: valuesBefore(before, after), after });
      onChanged(asset, isDefault);
      return true;
    }

    async function saveChange(asset: AssetRecord, key: AssetKey): Promise<SaveFailure | null> {
      const saving = inLibraryOnly
        ? saveInLibrary(asset).then((isSaved) => (isSaved ? null : refusedSave(asset.name, undefined)))
        : save(asset, isUndo);
      const failure = await saving;
      if (failure) failed.add(key);
      return failure;
    }

    function start(asset: AssetRecord, key: AssetKey): void {
      // The save is collected, not awaited, so a reader can go on to its next file.
      saves.push(saveChange(asset, key).finally(progress.countOne));
    }

    // The set drops repeated keys, so a change that adds something runs once for an asset named
    // twice.
    const { loaded, missing } = sortByDetails(new Set(keys), findAsset);
    // The filter does the changing as well: these records are all edited before the first await,
    // and those that the change left as they were are not saved.
    const changed = loaded.filter((asset) => apply(asset, assetKey(asset)));
    const unread = new Map(missing.map((key) => [key, findAsset(key)]));
    const changeUnread = () => {
      for (const [key, known] of unread) {
        const asset = findAsset(key) ?? known;
        if (asset) records.edit(asset, (current) => change(current, key), moment, isDefault);
      }
    };
    waiting.add(changeUnread);
    // With ten keys, six of them loaded and four of those changed, this expects 4 + 4 = 8. A
    // missing one counts whether it gets saved, stays unchanged or cannot be read.
    progress.expect(changed.length + missing.length);
    await inSlices(changed, (asset) => start(asset, assetKey(asset)));
    const readAndChange = (asset: AssetRecord, key: AssetKey) => {
      // Has to come before the edit, or a closing page would run the change a second time on this
      // record.
      unread.delete(key);
      if (apply(asset, key)) start(asset, key);
      else progress.countOne();
    };
    const unreadable = await readMissing(missing, readAndChange, failed);
    waiting.delete(changeUnread);
    unreadable.forEach(progress.countOne);
    const ended = reportWhenSaved(saves, unreadable);
    // Answers while saves may still be running; `failed` settles after the last of them. The keys
    // include assets whose save fails, and undo covers those too.
    return { keys: [...applied.keys()], failed: ended.then(() => failed), undo: () => undo(applied) };
  }

  function undo(applied: ReadonlyMap<AssetKey, Applied>): Promise<ChangedAssets> {
    /** By the key it had then: the file may have been moved since. */
    const takeBack = (asset: AssetRecord, key: AssetKey) => {
      const values = applied.get(key);
      return values ? reverted(asset, values) : null;
    };
    // The result has an undo of its own, which brings the change back.
    return makeChange([...applied.keys()], takeBack, { isUndo: true });
  }

  async function reportWhenSaved(saves: Promise<SaveFailure | null>[], unreadable: SaveFailure[]): Promise<void> {
    const outcomes = await Promise.all(saves);
    reportFailures([...unreadable, ...outcomes.filter((outcome) => outcome !== null)], showMessage);
  }

  async function loadAssetDetails(keys: readonly AssetKey[]): Promise<AssetRecord[]> {
    const { missing } = sortByDetails(new Set(keys), findAsset);
    const read = new Map<AssetKey, AssetRecord>();
    const failures = await readMissing(missing, (asset) => read.set(assetKey(asset), asset));
    reportFailures(failures, showMessage);
    // Keeps the order of the keys asked for; those that could not be read are left out.
    return keys.flatMap((key) => read.get(key) ?? loadedOnly(findAsset(key)) ?? []);
  }

  return {
    changeAssets: makeChange,
    loadAssetDetails,
    /** The page closes: what waits for details goes out without them. */
    changeUnread() {
      for (const change of waiting) change();
    },
  } satisfies Partial<MetadataSaves> & { changeUnread(): void };
}

function sortByDetails(keys: ReadonlySet<AssetKey>, findAsset: FindAsset) {
  const loaded: AssetRecord[] = [];
  const missing: AssetKey[] = [];
  for (const key of keys) {
    const asset = loadedOnly(findAsset(key));
    if (asset) loaded.push(asset);
    else missing.push(key);
  }
  return { loaded, missing };
}

function loadedOnly(asset: AssetRecord | undefined): AssetRecord | undefined {
  // Only an explicit false means that details are to come; a record without the flag counts as
  // loaded.
  return asset?.detailsLoaded === false ? undefined : asset;
}
