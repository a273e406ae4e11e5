import type { AssetMetadata, AssetRecord } from '../../../shared/records/asset.ts';
import type { WorkspaceContext } from '../../runtime/context.ts';
import { type AssetKey, assetKey } from '../../runtime/keys.ts';
import type { MetadataDependencies } from '../metadata/dependencies.ts';
import type { MetadataSaves, SaveOptions } from '../metadata/types.ts';
import type { AssetDetails } from './asset-details.ts';
import type { FindAsset } from './asset-lookup.ts';
import { createPageChanges } from './page-changes.ts';
import { brokenSave, refusedSave, reportFailures, type SaveFailure } from './save-reports.ts';
import type { UnsavedEdits } from './unsaved-edits.ts';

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
  edits: UnsavedEdits;
  details: AssetDetails;
  findAsset: FindAsset;
  /** The file has another size and date since its tags were written. */
  onFileWritten(asset: AssetRecord): void;
}

export interface AssetSaves
  extends Pick<MetadataSaves, 'persistAssetMetadata' | 'persistAssetState' | 'sendWaitingSaves'> {
  /** As `persistAssetMetadata`, without a message: answers the failure, or null. */
  save(asset: AssetRecord, gettyOnly?: boolean, isUndo?: boolean): Promise<SaveFailure | null>;
  /** Remembers an incomplete record as it is shown, to know later what was changed in it. */
  noteShown(asset: AssetRecord): void;
}

/** A save that waits for the asset's details; later ones of the asset join it. */
interface WaitingSave {
  withMetadata: boolean;
  gettyOnly: boolean;
  outcome: Promise<SaveFailure | null>;
}

type SaveDependencies = Pick<MetadataDependencies, 'showMoveToast'>;

/** Sends records to be stored: always the newest copy, and never one whose details are still missing. */
export function createAssetSaves(
  { api }: Pick<WorkspaceContext, 'api'>,
  deps: SaveDependencies,
  { edits, details, findAsset, onFileWritten }: SaveParts,
): AssetSaves {
  const pageChanges = createPageChanges();
  const waiting = new Map<AssetKey, WaitingSave>();
  let isRetrying = false;

  async function save(asset: AssetRecord, gettyOnly = false, isUndo = false): Promise<SaveFailure | null> {
    if (!asset.path) return null;
    if (asset.detailsLoaded !== false) return send(asset, gettyOnly, isUndo);
    const metadata = pageChanges.of(asset);
    if (metadata) edits.note(asset, metadata);
    return saveLater(asset, { withMetadata: true, gettyOnly });
  }

  /** The call to the bridge happens at once, so that a later edit belongs to a later save. */
  async function send(asset: AssetRecord, gettyOnly: boolean, isUndo = false): Promise<SaveFailure | null> {
    if (asset.unavailable) return (await sendState(asset, false)) ? null : refusedSave(asset.name, undefined);
    const key = assetKey(asset);
    const sent = edits.send(asset);
    // Without changes too: the library may know more by now than this record.
    const { before = {} } = sent;
    try {
      const options = { gettyOnly, before, ...(isUndo && { isUndo }) };
      const answer = await api.saveAssetMetadata(asset, options);
      const current = findAsset(key) ?? asset;
      edits.layOver(current);
      if (answer.ok || answer.databaseSaved) edits.markStored(key, sent);
      else edits.markLost(current, sent);
      if (!answer.ok) return refusedSave(asset.name, answer.error);
      if (!answer.superseded) takeFileFacts(current, answer);
      return null;
    } catch (error) {
      edits.markLost(findAsset(key) ?? asset, sent);
      retryLater();
      return brokenSave(asset.name, error);
    }
  }

  /** The library makes them to the words of the file, which this page does not know yet. */
  function sendChanges(asset: AssetRecord): void {
    const { before = {} } = edits.send(asset);
    const changes = { ...asset, metadata: edits.changed(asset) as AssetMetadata };
    const saving = api.saveAssetMetadata(changes, { before });
    saving.catch((error) => console.warn('Unable to save the last changes:', error));
  }

  /** The user has been told; what could not be read or stored is tried again until it can. */
  function retryLater(): void {
    if (isRetrying) return;
    isRetrying = true;
    setTimeout(() => {
      isRetrying = false;
      for (const asset of unsentAssets()) void save(asset);
    }, RETRY_MS);
  }

  const unsentAssets = () => edits.unsent().map((edited) => findAsset(assetKey(edited)) ?? edited);

  function takeFileFacts(asset: AssetRecord, { size, modified }: { size?: number; modified?: string }): void {
    if (size !== undefined) asset.size = size;
    if (modified !== undefined) asset.modified = modified;
    onFileWritten(asset);
  }

  async function sendState(asset: AssetRecord, preserveGenerated: boolean): Promise<boolean> {
    const sent = preserveGenerated ? { edits: [] } : edits.send(asset);
    const { before = {} } = sent;
    try {
      const options = { preserveMetadataKeys: preserveGenerated ? GENERATED_FIELDS : [], before };
      const saved = await api.saveAssetState(asset, options);
      if (saved) edits.markStored(assetKey(asset), sent);
      else edits.markLost(asset, sent);
      return saved;
    } catch (error) {
      edits.markLost(asset, sent);
      retryLater();
      console.warn('Unable to persist asset data:', error);
      return false;
    }
  }

  function saveLater(
    asset: AssetRecord,
    { withMetadata, gettyOnly = true }: { withMetadata: boolean; gettyOnly?: boolean },
  ): Promise<SaveFailure | null> {
    const key = assetKey(asset);
    const joined = waiting.get(key);
    if (joined) {
      joined.gettyOnly &&= gettyOnly;
      joined.withMetadata ||= withMetadata;
      return joined.outcome;
    }
    const save: WaitingSave = { withMetadata, gettyOnly, outcome: Promise.resolve(null) };
    waiting.set(key, save);
    save.outcome = sendWhenReady(asset, save);
    return save.outcome;
  }

  async function sendWhenReady(asset: AssetRecord, save: WaitingSave): Promise<SaveFailure | null> {
    const key = assetKey(asset);
    try {
      const current = findAsset(key) ?? asset;
      const ready = current.detailsLoaded === false ? await details.load(current.path, current) : current;
      waiting.delete(key);
      if (save.withMetadata) return await send(ready, save.gettyOnly);
      return (await sendState(ready, true)) ? null : refusedSave(ready.name, undefined);
    } catch (error) {
      retryLater();
      return brokenSave(asset.name, error);
    } finally {
      waiting.delete(key);
    }
  }

  async function report(saving: Promise<SaveFailure | null>, { reportFailure = false }: SaveOptions) {
    const failure = await saving;
    if (!failure) return true;
    reportFailures([failure], deps.showMoveToast);
    if (reportFailure) throw failure.error;
    return false;
  }

  async function persistAssetState(asset: AssetRecord, preserveGenerated = false): Promise<boolean> {
    if (!asset.path) return false;
    if (asset.detailsLoaded !== false) return sendState(asset, preserveGenerated);
    const metadata = pageChanges.of(asset);
    if (!metadata) return false;
    edits.note(asset, metadata);
    return (await saveLater(asset, { withMetadata: true })) === null;
  }

  return {
    save,
    persistAssetState,
    noteShown: pageChanges.noteShown,

    persistAssetMetadata(asset, options = {}) {
      if (!asset.path) return undefined;
      if (!asset.unavailable) return report(save(asset, options.gettyOnly), options);
      void persistAssetState(asset);
      return undefined;
    },

    sendWaitingSaves() {
      for (const asset of unsentAssets()) {
        if (asset.detailsLoaded === false) sendChanges(asset);
        else void send(asset, false);
      }
    },
  };
}
