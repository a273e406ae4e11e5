import type { AssetRecord } from '../../../shared/records/asset.ts';
import { type AssetKey, assetKey } from '../../runtime/keys.ts';
import { lastSegment } from '../folders/folder-paths.ts';
import type { ChangedAssets, MetadataChange, MetadataPatch, MetadataSaves } from '../metadata/types.ts';
import type { AssetDetails } from './asset-details.ts';
import type { FindAsset } from './asset-lookup.ts';
import { reverted, valuesBefore } from './metadata-changes.ts';
import type { AssetSaves } from './metadata-saves.ts';
import type { SaveProgress } from './save-progress.ts';
import { brokenSave, reportFailures, type SaveFailure } from './save-reports.ts';
import { inSlices, withWorkers } from './slices.ts';
import type { UnsavedEdits } from './unsaved-edits.ts';

/** Details are read from the files themselves: a few at a time leave the disk to the gallery. */
const READERS = 6;

interface Parts {
  edits: UnsavedEdits;
  details: AssetDetails;
  findAsset: FindAsset;
  save: AssetSaves['save'];
  progress: SaveProgress;
  showMessage(message: string): void;
}

type Applied = { before: MetadataPatch; after: MetadataPatch };

/** Changes and saves many assets: each one's current record, with its details, in slices. */
export function createAssetChanges({ edits, details, findAsset, save, progress, showMessage }: Parts) {
  /** Changes of assets whose details are still being read. */
  const waiting = new Set<() => void>();

  async function readMissing(
    keys: readonly AssetKey[],
    use: (asset: AssetRecord, key: AssetKey) => void,
  ): Promise<SaveFailure[]> {
    const failures: SaveFailure[] = [];
    await withWorkers(keys, READERS, async (key) => {
      const known = findAsset(key);
      try {
        use(await details.load(known?.path ?? key, known), key);
      } catch (error) {
        failures.push(brokenSave(known?.name ?? lastSegment(key), error));
      }
    });
    return failures;
  }

  const changeAssets = (keys: readonly AssetKey[], change: MetadataChange, isDefault = false) =>
    makeChange(keys, change, { isDefault });

  async function makeChange(
    keys: readonly AssetKey[],
    change: (asset: AssetRecord, key: AssetKey) => MetadataPatch | null,
    { isUndo = false, isDefault = false },
  ): Promise<ChangedAssets> {
    const applied = new Map<AssetKey, Applied>();
    const saves: Promise<SaveFailure | null>[] = [];
    const moment = edits.nextMoment();

    function apply(asset: AssetRecord, key: AssetKey): boolean {
      edits.layOver(asset);
      const before = asset.metadata;
      const after = edits.edit(asset, (current) => change(current, key), moment, isDefault);
      if (!after) return false;
      applied.set(assetKey(asset), { before: valuesBefore(before, after), after });
      return true;
    }

    function start(asset: AssetRecord): void {
      saves.push(save(asset, false, isUndo).finally(progress.countOne));
    }

    const { loaded, missing } = sortByDetails(new Set(keys), findAsset);
    const changed = loaded.filter((asset) => apply(asset, assetKey(asset)));
    const unread = new Map(missing.map((key) => [key, findAsset(key)]));
    const changeUnread = () => {
      for (const [key, known] of unread) {
        const asset = findAsset(key) ?? known;
        if (asset) edits.edit(asset, (current) => change(current, key), moment, isDefault);
      }
    };
    waiting.add(changeUnread);
    progress.expect(changed.length + missing.length);
    await inSlices(changed, start);
    const unreadable = await readMissing(missing, (asset, key) => {
      unread.delete(key);
      if (apply(asset, key)) start(asset);
      else progress.countOne();
    });
    waiting.delete(changeUnread);
    unreadable.forEach(progress.countOne);
    void reportWhenSaved(saves, unreadable);
    return { keys: [...applied.keys()], undo: () => undo(applied) };
  }

  function undo(applied: ReadonlyMap<AssetKey, Applied>): Promise<ChangedAssets> {
    /** By the key it had then: the file may have been moved since. */
    const takeBack = (asset: AssetRecord, key: AssetKey) => {
      const values = applied.get(key);
      return values ? reverted(asset, values) : null;
    };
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
    return keys.flatMap((key) => read.get(key) ?? loadedOnly(findAsset(key)) ?? []);
  }

  return {
    changeAssets,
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
  return asset?.detailsLoaded === false ? undefined : asset;
}
