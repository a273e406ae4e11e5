/*
 * Counts the running generations by stage and draws the counts as one line.
 * `summarizeGenerationStages` folds the reported stages into the known ones and lists them in the
 * order of `STAGES`, without the empty ones. `renderGenerationSummary` puts the total in front and
 * keeps the text it has drawn on the host itself, to compare with the next time.
 */
import { ui } from '../../../shared/ui.ts';
import { element } from '../../runtime/elements.ts';
import type { AssetGenerationState } from './generation-states.ts';

/** In the order in which they are shown. */
const STAGES: Readonly<Record<string, string>> = {
  queued: ui('Queued'),
  preparing: ui('Preparing'),
  processing: ui('Processing'),
  generating_metadata: ui('Generating metadata'),
  generating_getty: ui('Getty keywords'),
  saving: ui('Saving'),
};
/**
 * A generation that reports no stage yet counts as queued, and one whose stage is `completed`
 * while its status is still `generating` counts as saving.
 */
const OTHER_NAMES: Readonly<Record<string, string>> = { '': 'queued', rate_wait: 'queued', completed: 'saving' };

type StageState = Pick<AssetGenerationState, 'status'> & { stage?: string };

interface StageSummary {
  total: number;
  stages: { stage: string; label: string; count: number }[];
}

/** How many generations run, and where they are. */
export function summarizeGenerationStages(states: Iterable<StageState>): StageSummary {
  const counts = new Map<string, number>();
  for (const { status, stage = '' } of states) {
    if (status !== 'generating' || stage === 'failed') continue;
    const known = OTHER_NAMES[stage] ?? stage;
    // A stage not listed above counts as processing, so it is not lost from the total. Stages of
    // '', `rate_wait` and an unlisted one give Queued 2, Processing 1 and a total of 3.
    const counted = Object.hasOwn(STAGES, known) ? known : 'processing';
    counts.set(counted, (counts.get(counted) ?? 0) + 1);
  }
  const stages = Object.entries(STAGES).flatMap(([stage, label]) => {
    const count = counts.get(stage);
    return count ? [{ stage, label, count }] : [];
  });
  return { total: stages.reduce((sum, { count }) => sum + count, 0), stages };
}

/** Draws the line in the library's header, only when it says something else than before. */
export function renderGenerationSummary(
  host: HTMLElement | null,
  states: Iterable<StageState>,
  translate: (text: string) => string = (text) => text,
): void {
  if (!host) return;
  const { total, stages } = summarizeGenerationStages(states);
  const items = total === 0 ? [] : [{ label: ui('Generating metadata'), count: total }, ...stages];
  const texts = items.map(({ label, count }) => `${translate(label)}: ${count}`);
  const key = texts.join('|');
  // On a fresh host `shown` is undefined, which differs even from the empty key, so a first call
  // with nothing running still hides the host.
  if (host.dataset.shown === key) return;
  host.dataset.shown = key;
  host.hidden = total === 0;
  host.replaceChildren(...texts.map((text, place) => element(place === 0 ? 'b' : 'span', {}, text)));
}
