import type { AssetRecord } from '../../../shared/records/asset.ts';
import type { MetadataSaveResult } from '../../../shared/records/save.ts';
import type { WorkspaceContext } from '../../runtime/context.ts';
import { type AssetKey, assetKey } from '../../runtime/keys.ts';
import type { MetadataDependencies } from '../metadata/dependencies.ts';
import type { MetadataSaves, SaveOptions } from '../metadata/types.ts';
import type { AssetDetails } from './asset-details.ts';
import type { FindAsset } from './asset-lookup.ts';
import type { PageRecords } from './page-records.ts';
import { brokenSave, refusedSave, reportFailures, type SaveFailure } from './save-reports.ts';

/** Generated fields that a state save leaves as the library holds them. */
const GENERATED_FIELDS = [
  'title',
  'description',
  'keywords',
  'category',
  'category2',
  'gettyKeywords',
  'gettyKeywordMappings',
  'gettyKeywordExclusions',
  'gettyKeywordRejections',
  'gettyDictionaryVersion',
];

/** A full disk is not freed at once. */
const RETRY_MS = 10_000;

interface SaveParts {
  records: PageRecords;
  details: AssetDetails;
  findAsset: FindAsset;
  /** The file has another size and date since its tags were written. */
  onFileWritten(asset: AssetRecord): void;
}

export interface AssetSaves
  extends Pick<MetadataSaves, 'persistAssetMetadata' | 'persistAssetState' | 'sendLastSaves'> {
  /** Into the library alone, while the user goes on typing: a window that crashes loses nothing. */
  keepTyped(asset: AssetRecord): void;
  /** As `persistAssetMetadata`, without a message: answers the failure, or null. */
  save(asset: AssetRecord, isUndo?: boolean): Promise<SaveFailure | null>;
}

type SaveDependencies = Pick<MetadataDependencies, 'showMoveToast'>;

/** Sends records to be stored: always the newest copy, and never one whose details are still missing. */
export function createAssetSaves(
  { api }: Pick<WorkspaceContext, 'api'>,
  deps: SaveDependencies,
  { records, details, findAsset, onFileWritten }: SaveParts,
): AssetSaves {
  /** The saves that wait for the asset's details; later ones of the asset join them. */
  const waiting = new Map<AssetKey, Promise<SaveFailure | null>>();
  let isRetrying = false;
  /** What is changed now goes out with the last saves. */
  let isGathering = false;

  async function save(asset: AssetRecord, isUndo = false): Promise<SaveFailure | null> {
    if (!asset.path || isGathering) return null;
    return asset.detailsLoaded === false ? saveLater(asset) : send(asset, isUndo);
  }

  /** The call to the bridge happens at once, so that a later edit belongs to a later save. */
  async function send(asset: AssetRecord, isUndo = false): Promise<SaveFailure | null> {
    if (asset.unavailable) return (await sendState(asset, false)) ? null : refusedSave(asset.name, undefined);
    // Without changes too: the library may know more by now than this record.
    const sent = records.send(asset);
    try {
      const answer = await api.saveAssetMetadata(asset, { ...sent, ...(isUndo && { isUndo }) });
      if (answer.ok || answer.databaseSaved) records.markStored(asset, sent);
      else records.markLost(asset, sent);
      if (!answer.ok) return refusedSave(asset.name, answer.error, answer.databaseSaved);
      takeFileState(asset, answer);
      return null;
    } catch (error) {
      records.markLost(asset, sent);
      retryLater();
      return brokenSave(asset.name, error);
    }
  }

  function sendLast(asset: AssetRecord): void {
    const sent = records.send(asset);
    const changed = Object.keys(sent.before).map((field) => [field, asset.metadata?.[field]]);
    // The library makes the changes to the words of the file where this page does not know those yet.
    const metadata = asset.detailsLoaded === false ? Object.fromEntries(changed) : asset.metadata;
    api.saveLastWords({ ...asset, metadata }, sent);
  }

  /** The user has been told; what could not be read or stored is tried again until it can. */
  function retryLater(): void {
    if (isRetrying) return;
    isRetrying = true;
    setTimeout(() => {
      isRetrying = false;
      for (const asset of records.unsent()) void save(asset);
    }, RETRY_MS);
  }

  function takeFileState(asset: AssetRecord, { size, modified, revision }: MetadataSaveResult): void {
    if (size === undefined) return;
    records.takeFileState(asset, { size, ...(modified && { modified }), ...(revision && { revision }) });
    onFileWritten(asset);
  }

  async function sendState(asset: AssetRecord, preserveGenerated: boolean, isTyping = false): Promise<boolean> {
    const sent = preserveGenerated ? null : records.send(asset);
    try {
      const options = {
        preserveMetadataKeys: preserveGenerated ? GENERATED_FIELDS : [],
        before: {},
        ...sent,
        ...(isTyping && { isTyping }),
      };
      const saved = await api.saveAssetState(asset, options);
      if (saved && sent) records.markStored(asset, sent);
      else if (sent) records.markLost(asset, sent);
      return saved;
    } catch (error) {
      if (sent) records.markLost(asset, sent);
      retryLater();
      console.warn('Unable to persist asset data:', error);
      return false;
    }
  }

  function saveLater(asset: AssetRecord): Promise<SaveFailure | null> {
    const key = assetKey(asset);
    const current = findAsset(key) ?? asset;
    if (current.detailsLoaded !== false) return send(current);
    const saving = waiting.get(key) ?? sendOnceRead(current, key);
    waiting.set(key, saving);
    return saving;
  }

  async function sendOnceRead(asset: AssetRecord, key: AssetKey): Promise<SaveFailure | null> {
    try {
      const ready = await details.load(asset.path, asset);
      // What is changed from now on belongs to a save of its own.
      waiting.delete(key);
      return await send(ready);
    } catch (error) {
      waiting.delete(key);
      retryLater();
      return brokenSave(asset.name, error);
    }
  }

  async function report(saving: Promise<SaveFailure | null>, { reportFailure = false }: SaveOptions) {
    const failure = await saving;
    if (!failure) return true;
    reportFailures([failure], deps.showMoveToast);
    // Whoever took them back would take them from the library too.
    if (failure.isStored) return true;
    if (reportFailure) throw failure.error;
    return false;
  }

  async function persistAssetState(asset: AssetRecord, preserveGenerated = false): Promise<boolean> {
    if (!asset.path || isGathering) return false;
    if (asset.detailsLoaded !== false) return sendState(asset, preserveGenerated);
    return (await saveLater(asset)) === null;
  }

  return {
    save,
    persistAssetState,

    keepTyped(asset) {
      if (asset.path && !isGathering && asset.detailsLoaded !== false) void sendState(asset, false, true);
    },

    persistAssetMetadata(asset, options = {}) {
      if (!asset.path) return undefined;
      if (!asset.unavailable) return report(save(asset), options);
      void persistAssetState(asset);
      return undefined;
    },

    sendLastSaves(finishEditing) {
      records.recall();
      isGathering = true;
      try {
        finishEditing();
      } finally {
        // The page may stay: who leaves it for another address can be held back.
        isGathering = false;
      }
      for (const asset of records.unsent()) sendLast(asset);
    },
  };
}
