/*
 * Builds the generate button, its feedback line and the button that selects failed assets, and
 * keeps them in step with the generation states. refresh() reads the states and the selection anew
 * and sets everything from them, including the lock on the panel; refreshSoon() gathers many
 * changes into one such pass. The controls hold no generation state themselves, so a change of
 * state shows only after a refresh.
 */
import { ui } from '../../../shared/ui.ts';
import type { WorkspaceContext } from '../../runtime/context.ts';
import { element, setText } from '../../runtime/elements.ts';
import { activeAsset, shownAssets } from '../../state/selected-assets.ts';
import { createEditorLock } from './editor-lock.ts';
import { type GenerationStates, hasFailed } from './generation-states.ts';
import { renderGenerationSummary } from './stage-summary.ts';

export const LABEL = ui('Generate metadata');

export interface GenerateControls {
  button: HTMLButtonElement;
  feedback: HTMLElement;
  /** Shows how far the shown asset's generation is, and counts all of them. */
  refresh(): void;
  /** The same once for everything that happens until the next frame. */
  refreshSoon(): void;
  /** While the inspector is filled anew, its controls are as they would be without a generation. */
  whileUnlocked(render: () => void): void;
}

/** The "Generate metadata" button with its feedback line; they always speak of the shown asset. */
export function createGenerateControls(
  context: WorkspaceContext,
  states: GenerationStates,
  panel: HTMLElement,
): GenerateControls {
  const { extensions, state } = context;
  const lock = createEditorLock(panel);
  const summary = document.getElementById('metadata-generation-summary');
  const translate = (text: string) => extensions.translateText?.(text) || text;
  const feedback = element('p', { className: 'metadata-generate-feedback', role: 'status', 'aria-live': 'polite' });
  const button = element(
    'button',
    {
      type: 'button',
      className: 'button primary generate-metadata-button',
      'aria-live': 'polite',
      'aria-atomic': 'true',
      dataset: { generationError: 'false' },
    },
    LABEL,
  );
  const failures = element('button', { type: 'button', className: 'text-button generation-failures', hidden: true });
  failures.addEventListener('click', () => context.bindings.selectAssets(failedAssets()));
  summary?.after(failures);
  let frame = 0;

  const failedAssets = () => state.assets.items.filter((asset) => !asset.unavailable && states.isLeftWithout(asset));

  /** Among hundreds of photos, those without words would be hard to find. */
  function showFailures(): void {
    // Copied into an array because all() may give an iterator, which is used up after one pass,
    // and two passes follow.
    const all = [...states.all()];
    // The count waits until no asset is generating, those of other windows included.
    const isOver = all.some(hasFailed) && !all.some(({ status }) => status === 'generating');
    const count = isOver ? failedAssets().length : 0;
    failures.hidden = count === 0;
    if (count === 0) return;
    setText(failures, translate(ui`Generation failed: ${count}`));
    failures.title = translate(ui('Select the photos that got no metadata'));
  }

  function refresh(): void {
    // Drops a pass that refreshSoon() has planned, as this one does its work. The zero lets the
    // next refreshSoon() plan again.
    cancelAnimationFrame(frame);
    frame = 0;
    renderGenerationSummary(summary, states.all(), translate);
    showFailures();
    const shown = states.of(activeAsset(state));
    const isBusy = shown?.status === 'generating';
    if (isBusy) lock.lock();
    else lock.unlock();

    const targets = shownAssets(state);
    // One asset that can be read and is idle is enough, since a click leaves out the others.
    const isAvailable = targets.some((asset) => !asset.unavailable && !states.isGenerating(asset));
    button.disabled = isBusy || !isAvailable;
    button.setAttribute('aria-busy', String(isBusy));
    setText(button, translate((isBusy && shown.message) || (isBusy ? ui('Queued…') : LABEL)));

    const isFree = shown?.status === 'error' && shown.noCharge === true;
    // The event goes out only on a change, and after the mark is set, because the popup's listener
    // reads the mark.
    if (button.dataset.generationError !== String(isFree)) {
      button.dataset.generationError = String(isFree);
      button.dispatchEvent(new Event('ferlane:generation-error-changed'));
    }
    setText(feedback, hasFailed(shown) ? shown?.message || ui('Generation failed. Please retry.') : '');
  }

  return {
    button,
    feedback,
    refresh,
    refreshSoon() {
      // A frame number other than zero means a pass is planned already.
      frame ||= requestAnimationFrame(refresh);
    },
    whileUnlocked(render) {
      // The lock is not put back here: the next refresh() does that if the shown asset is still
      // generating.
      lock.unlock();
      render();
    },
  };
}
