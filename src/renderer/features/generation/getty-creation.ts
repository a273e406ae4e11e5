/*
 * Adds a button to the Getty panel that requests keywords for the shown and selected assets as one
 * batch. A click first holds the assets through the function that generation.ts registers, then
 * runs one task per asset, which loads missing details, calls the server, checks that the user's
 * words are unchanged and applies the result. Each task releases its own hold, whatever its
 * outcome. Counts and failures are gathered along the way and told in one message at the end.
 */
import type { AssetRecord } from '../../../shared/records/asset.ts';
import type { GenerationFailure } from '../../../shared/records/generation.ts';
import { itemsOf, trimmedText } from '../../../shared/rules/text.ts';
import { ui } from '../../../shared/ui.ts';
import { errorText } from '../../../shared/values.ts';
import type { WorkspaceContext } from '../../runtime/context.ts';
import { assetKey } from '../../runtime/keys.ts';
import { activeAsset, selectedAssets } from '../../state/selected-assets.ts';
import { applyResult } from './apply-result.ts';
import { runBoundedBatch } from './bounded-batch.ts';
import type {} from './generation.ts';

const AT_ONCE = 2;

interface Target {
  asset: AssetRecord;
  release(): void;
}

/** Lets the server choose Getty keywords for the selected assets, from the button of the Getty keywords panel. */
export function initialize(context: WorkspaceContext): void {
  const { api, bindings, extensions, state } = context;
  const { gettyCreation: panel, holdAssetForGeneration, getAiSettingsForAsset } = extensions;
  // Read once at start, so the panel and the hold function must have been registered before this
  // runs; otherwise no button is made.
  if (!panel || !holdAssetForGeneration) return;
  const button = panel.createWith(() => void refreshMatches());

  /** The shown asset first, each once, without those that are being generated already. */
  function holdTargets(): Target[] {
    const shown = activeAsset(state);
    const selected = selectedAssets(state);
    // With A shown and B and A selected this gives A, B. A selection of one is ignored in favour
    // of the shown asset, and without a shown asset there is nothing to do.
    const assets = shown ? [...new Set([shown, ...(selected.length > 1 ? selected : [])])] : [];
    return assets.flatMap((asset) => {
      const release = holdAssetForGeneration?.(asset);
      return release ? [{ asset, release }] : [];
    });
  }

  /** A scan may have replaced the record meanwhile. */
  const current = (asset: AssetRecord, path = asset.path): AssetRecord =>
    state.assets.items.find((item) => item.path === path) ?? asset;

  async function createFor(listed: AssetRecord, batchId: string, clickedAt: number): Promise<void> {
    // The listed record itself is used when its details are there already, or when loading them
    // brings back an empty list.
    const [asset = listed] = listed.detailsLoaded === false ? await bindings.loadAssetDetails([assetKey(listed)]) : [];
    const metadata = panel?.metadataNow(asset) ?? asset.metadata ?? {};
    // Taken after the details have arrived, so that loading them does not count as a change by the
    // user.
    const before = wordsOf(current(asset));
    const settings = { ...getAiSettingsForAsset?.(asset), generateGetty: true, generationMode: 'getty' } as const;
    const result = await api.generateAiMetadata({ ...asset, metadata }, settings, batchId);
    // Looked up by the path in the result, since the file may have been moved while the server
    // worked.
    const now = current(asset, result.assetPath);
    const after = wordsOf(now);
    // Keywords are compared as one JSON string, so a different order counts as a change too.
    const changed = Object.keys(before).filter((name) => before[name] !== after[name]);
    if (changed.length > 0) {
      throw new Error(
        ui`Metadata changed during generation (${changed.join(', ')}). The result was retained on the server; existing metadata was preserved.`,
      );
    }
    await applyResult(context, now, result, ui('Generated Getty keywords could not be saved.'), clickedAt);
  }

  async function refreshMatches(): Promise<void> {
    // The disabled button doubles as the lock against a second run; no await stands between this
    // check and the line that disables it.
    if (button.disabled) return;
    const targets = holdTargets();
    if (targets.length === 0) return;
    button.disabled = true;
    panel?.say(ui('Generating Getty keywords on the server…'));
    const batchId = crypto.randomUUID();
    const clickedAt = performance.now();
    const failures: string[] = [];
    let completed = 0;
    let stopReason = '';

    const task = async ({ asset, release }: Target) => {
      try {
        // Returning here still passes through finally, so an asset that is never sent is released
        // as well.
        if (stopReason) return;
        await createFor(asset, batchId, clickedAt);
        completed++;
      } catch (error) {
        const isStopped = (error as GenerationFailure).code === 'batch_stopped';
        // The asset that met the stop is counted neither as completed nor as failed, which leaves
        // it among those not submitted.
        if (isStopped) stopReason = errorText(error);
        else failures.push(ui`${asset.name || ui('Asset')}: ${errorText(error)}`);
      } finally {
        release();
      }
    };
    await runBoundedBatch(targets, task, AT_ONCE);
    // With 5 assets, 2 completed, 1 failed and a stop at the fourth, 5 - 2 - 1 leaves 2: the
    // fourth and the fifth.
    const left = targets.length - completed - failures.length;
    const done = ui`${completed}/${targets.length} assets completed.`;
    const rest = stopReason ? ui`${left} not submitted. ${stopReason}` : '';
    panel?.say([done, rest, ...failures].filter(Boolean).join(' '));
    button.disabled = false;
  }
}

/** What the user may have changed while the server was at work. */
function wordsOf({ metadata }: AssetRecord): Record<string, string> {
  const { title, description, keywords } = metadata ?? {};
  return {
    title: trimmedText(title),
    description: trimmedText(description),
    keywords: JSON.stringify(itemsOf(keywords)),
  };
}
