import type { AssetMetadata, AssetRecord } from '../../../../shared/records/asset.ts';
import type { ChangedFields } from '../../../../shared/records/save.ts';
import { ui } from '../../../../shared/ui.ts';
import { errorText } from '../../../../shared/values.ts';
import { isDiskFullError } from '../../../diagnostics/disk-full.ts';
import type { createMetadataSaves } from './metadata-saves.ts';

/** What a page had changed as it closed, and the library could not take: its disk may be full. */
export interface UnsavedWords {
  name: string;
  changed: AssetMetadata;
  reason: string;
}

export interface LastSaves {
  /** Saves what a closing page sends; nobody else remembers it until it is stored. */
  saveLastWords(asset: AssetRecord, options: ChangedFields): Promise<void>;
  unsaved(): UnsavedWords[];
  /** Settles once everything that is unsaved has been tried again. */
  retryUnsaved(): Promise<void>;
}

const RETRY_MS = 10_000;

export function createLastSaves(
  saves: Pick<ReturnType<typeof createMetadataSaves>, 'saveMetadata' | 'saveState'>,
): LastSaves {
  const kept = new Map<UnsavedWords, () => Promise<void>>();
  let isWaiting = false;

  /** Answers why the library has not taken it; empty when it has. */
  async function save(asset: AssetRecord, options: ChangedFields): Promise<string> {
    const refusal = ui('Metadata could not be saved to the database.');
    try {
      if (asset.unavailable && asset.detailsLoaded !== false) {
        return (await saves.saveState(asset, options)) ? '' : refusal;
      }
      const { databaseSaved, error } = await saves.saveMetadata(asset, options);
      return databaseSaved ? '' : (error ?? refusal);
    } catch (error) {
      return isDiskFullError(error) ? 'Disk is full' : errorText(error) || refusal;
    }
  }

  async function retryUnsaved(): Promise<void> {
    await Promise.all([...kept.values()].map((tryAgain) => tryAgain()));
  }

  function retryLater(): void {
    if (isWaiting || kept.size === 0) return;
    isWaiting = true;
    setTimeout(async () => {
      await retryUnsaved();
      isWaiting = false;
      retryLater();
    }, RETRY_MS).unref();
  }

  return {
    saveLastWords: async (asset, options) => {
      const reason = await save(asset, options);
      if (!reason) return;
      const fields = Object.keys(options.before ?? {}).map((field) => [field, asset.metadata?.[field]]);
      const words = { name: asset.name, changed: Object.fromEntries(fields), reason };
      kept.set(words, async () => {
        // Whatever another page has changed since is newer.
        words.reason = await save(asset, { ...options, isUndo: true });
        if (!words.reason) kept.delete(words);
      });
      retryLater();
    },
    unsaved: () => [...kept.keys()],
    retryUnsaved,
  };
}
