/*
 * Carries a click on the generate button from the selection to the saved metadata. chooseAssets()
 * picks the idle assets and asks before words are overwritten, withSettings() checks the settings
 * of all, and generateAll() requests and applies each result. Each item carries the very state
 * object that GenerationStates holds, so writing to it changes what the controls show, but only a
 * refresh makes it visible. A failure of one asset is kept in its state and does not end the
 * others' work.
 */
import type { AssetRecord } from '../../../shared/records/asset.ts';
import type {
  AiSettings,
  BatchTimingReport,
  GenerationFailure,
  GenerationResult,
} from '../../../shared/records/generation.ts';
import { itemsOf, trimmedText } from '../../../shared/rules/text.ts';
import { ui } from '../../../shared/ui.ts';
import { errorText } from '../../../shared/values.ts';
import { afterNextFrame } from '../../runtime/after-frame.ts';
import type { WorkspaceContext } from '../../runtime/context.ts';
import { setText } from '../../runtime/elements.ts';
import { assetKey } from '../../runtime/keys.ts';
import { activeAsset, shownAssets, takeUpOffer } from '../../state/selected-assets.ts';
import { controlById } from '../metadata/form/form-controls.ts';
import { applyResult } from './apply-result.ts';
import { runBoundedBatch } from './bounded-batch.ts';
import type { GenerateControls } from './generate-controls.ts';
import type { AssetGenerationState, GenerationStates } from './generation-states.ts';
import { validate } from './settings/ai-settings.ts';

interface Parts {
  states: GenerationStates;
  controls: GenerateControls;
  readAiSettings(): (asset: AssetRecord) => AiSettings;
  refreshHistory(): void;
}

/** One asset of a click. */
interface Item {
  asset: AssetRecord;
  settings: AiSettings;
  state: AssetGenerationState;
}

type TimedItem = BatchTimingReport['items'][number];

/** Generates the metadata of all selected assets; answers what a click does. */
export function createGenerateClick(context: WorkspaceContext, parts: Parts): () => Promise<void> {
  const { actions, api, bindings, extensions, state } = context;
  const { states, controls, readAiSettings, refreshHistory } = parts;
  const say = (text: string) => setText(controls.feedback, text);

  /** Null when the click ends here; the feedback line says why. */
  async function chooseAssets(): Promise<AssetRecord[] | null> {
    const targets = shownAssets(state);
    const available = targets.filter((asset) => !asset.unavailable && !states.isGenerating(asset));
    if (available.length === 0) {
      // every() is true for an empty selection, too, so that case is told apart below before the
      // reason is used.
      const isGone = targets.every(({ unavailable }) => unavailable);
      const reason = isGone
        ? ui('All selected assets are unavailable and cannot be analyzed.')
        : ui('Metadata generation is already in progress for the selected asset(s).');
      say(targets.length === 0 ? ui('Select an asset first.') : reason);
      return null;
    }
    // The details must come before the check for words: a record without them could look empty and
    // be overwritten without a question.
    const assets = await withDetails(available);
    if (!assets.some(hasMetadataToOverwrite)) return stillIdle(assets);
    const question =
      assets.length === 1
        ? ui('Current metadata for this asset will be overwritten. Do you want to generate metadata anyway?')
        : ui(
            'Current metadata for one or more selected assets will be overwritten. Do you want to generate metadata anyway?',
          );
    const shown = new Set(shownAssets(state));
    // The details may have come after the user has gone on to another asset.
    const isConfirmed = targets.every((asset) => shown.has(asset)) && (await extensions.confirmTranslated?.(question));
    if (!isConfirmed) {
      // Takes away the "Preparing…" that withDetails() may have left.
      say('');
      return null;
    }
    // The question leaves the screen at once, before hundreds of assets are marked and sent.
    await new Promise<void>(afterNextFrame);
    return stillIdle(assets);
  }

  /** Another click may have taken some of them meanwhile. */
  const stillIdle = (assets: AssetRecord[]) => assets.filter((asset) => !states.isGenerating(asset));

  /** What the user has written, where a photo was taken and how long a video is stands in the details. */
  async function withDetails(assets: AssetRecord[]): Promise<AssetRecord[]> {
    // Only an explicit false means that details are missing; a record without the field counts as
    // loaded.
    if (assets.every(({ detailsLoaded }) => detailsLoaded !== false)) return assets;
    say(ui('Preparing…'));
    const loaded = await bindings.loadAssetDetails(assets.map(assetKey));
    actions.renderInspector();
    return loaded;
  }

  // For a single asset in the form the inputs are read in place of the record, so text that has
  // been typed but not yet stored counts as well. Keywords come from the record in both cases, and
  // blank ones do not count.
  function hasMetadataToOverwrite(asset: AssetRecord): boolean {
    const { title, description, category, category2, keywords } = asset.metadata ?? {};
    const isInForm = activeAsset(state) === asset && state.selection.indexes.size < 2;
    const texts = isInForm
      ? ['title', 'description', 'category', 'category2'].map((name) => controlById(`${name}-input`)?.value.trim())
      : [title, description, category, category2];
    return texts.some(Boolean) || itemsOf(keywords).some((keyword) => trimmedText(keyword) !== '');
  }

  /** With wrong settings for one asset, none is generated. */
  function withSettings(assets: readonly AssetRecord[]): Omit<Item, 'state'>[] | null {
    // Settings are read for all assets before anything is sent, so each item keeps what held at
    // the click.
    const settingsOf = readAiSettings();
    const items = assets.map((asset) => ({ asset, settings: settingsOf(asset) }));
    for (const { asset, settings } of items) {
      const message = validate(settings);
      if (!message) continue;
      console.error(`Unable to generate metadata for ${asset.name}:`, message);
      // The error is free for certain, because no request has been made yet.
      states.set(asset, { status: 'error', stage: 'failed', message, noCharge: true });
      return null;
    }
    return items;
  }

  // Runs the batch and then settles what needs all outcomes: the timing report, the shared message
  // of stopped items and the log.
  async function generateAll(items: readonly Item[], unavailable: number): Promise<void> {
    const started = performance.now();
    const report: BatchTimingReport = { batch_id: crypto.randomUUID(), elapsed_ms: 0, items: [] };
    // Kept apart from the failures, because their message needs the final number of them.
    const stopped: AssetGenerationState[] = [];
    const results: GenerationResult[] = [];

    await runBoundedBatch(items, async (item, index) => {
      // Times count from the start of the batch. The index is the item's place in the batch, while
      // the entries stand in the order in which they were started. "failed" holds until something
      // better is known.
      const entry: TimedItem = {
        index,
        kind: item.asset.isVideo ? 'video' : 'photo',
        started_ms: performance.now() - started,
        finished_ms: 0,
        outcome: 'failed',
      };
      report.items.push(entry);
      const { state: own } = item;
      // Tells a refused request from a result that came but could not be saved: after an answer,
      // the failure is no longer called free.
      let hasAnswered = false;
      try {
        const result = await api.generateAiMetadata(item.asset, item.settings, report.batch_id);
        hasAnswered = true;
        entry.job_id = result.jobId;
        Object.assign(own, { stage: 'saving', message: ui('Saving metadata…') });
        // Needed because a direct write to the state does not call the states' onChange.
        controls.refreshSoon();
        const problem = ui('Generated metadata could not be saved to the asset.');
        await applyResult(context, item.asset, result, problem, started);
        results.push(result);
        entry.outcome = 'completed';
        // Reached only when applyResult() has not thrown, so "complete" means that the result was
        // applied.
        Object.assign(own, { status: 'complete', message: '' });
      } catch (error) {
        const { code, mayBeCharged } = error as GenerationFailure;
        const isStopped = code === 'batch_stopped';
        if (isStopped) stopped.push(own);
        else console.error(`Unable to generate metadata for ${item.asset.name}:`, error);
        if (isStopped) entry.outcome = 'skipped';
        // A refusal without mayBeCharged is free; with mayBeCharged, or after an answer, it is
        // not.
        Object.assign(own, {
          status: isStopped ? 'stopped' : 'error',
          message: errorText(error),
          noCharge: !hasAnswered && !mayBeCharged,
        });
      }
      entry.finished_ms = performance.now() - started;
      controls.refreshSoon();
    });

    report.elapsed_ms = performance.now() - started;
    // Not awaited, and a failure is ignored: the report must not hold up or spoil a finished
    // batch.
    api.reportAiBatchTiming(report).catch(() => {});
    const reason = stopped[0]?.message;
    // All stopped items get the reason of the first one. With two of them and the reason "Batch
    // stopped: no", each says "Batch stopped: no · 2 items not submitted."
    for (const own of stopped) own.message = ui`${reason ?? ''} · ${stopped.length} items not submitted.`;
    refreshHistory();
    // Failed is what remains: of ten items with seven results and one stopped, two have failed.
    logBatch(results, { failed: items.length - results.length - stopped.length, stopped: stopped.length, unavailable });
    controls.refresh();
  }

  return async () => {
    const assets = await chooseAssets();
    const items = assets && withSettings(assets);
    // Null means that the click ended with a message or a refusal; an empty list means that other
    // clicks have taken all the assets.
    if (!items || items.length === 0) return;
    const unavailable = shownAssets(state).filter((asset) => asset.unavailable).length;
    // Marking all items before the first request keeps another click from taking those that still
    // wait. begin() also notes their present words, by which a later count of failures tells
    // whether any were written.
    const started = items.map((item) => ({ ...item, state: states.begin(item.asset) }));
    takeUpOffer(state, activeAsset(state));
    controls.refresh();
    await generateAll(started, unavailable);
  };
}

function logBatch(
  results: readonly GenerationResult[],
  { failed, stopped, unavailable }: Record<'failed' | 'stopped' | 'unavailable', number>,
): void {
  // A result without usage adds nothing to the sums.
  const sum = (read: (usage: NonNullable<GenerationResult['usage']>) => number) =>
    results.reduce((total, { usage }) => total + read(usage ?? {}), 0);
  const tokens = sum(({ inputTokens = 0, outputTokens = 0 }) => inputTokens + outputTokens);
  const cost = sum(({ estimatedCostUsd = 0 }) => estimatedCostUsd).toFixed(6);
  console.info(
    `[Ferlane] Batch metadata generation finished: ${results.length} generated, ${failed} failed, ${stopped} not submitted, ${unavailable} unavailable; ${tokens} tokens, estimated $${cost}.`,
  );
}
