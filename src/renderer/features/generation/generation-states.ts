import type { AssetMetadata, AssetRecord, FileMove } from '../../../shared/records/asset.ts';
import { sameValue } from '../../../shared/rules/field-values.ts';
import { ui } from '../../../shared/ui.ts';
import { type AssetKey, assetKey, pathKey } from '../../runtime/keys.ts';

/** What became of an asset's latest generation in this window. */
export interface AssetGenerationState {
  status: 'generating' | 'complete' | 'error' | 'stopped';
  stage: string;
  /** While generating, what the button says; afterwards, what went wrong. */
  message: string;
  /** It failed, and certainly cost nothing. */
  noCharge?: boolean;
  /** Another window has asked for it. */
  isElsewhere?: boolean;
  /** The asset's words when it began. */
  wordsBefore?: AssetMetadata | undefined;
}

export interface GenerationStates {
  of(asset: AssetRecord | undefined): AssetGenerationState | undefined;
  all(): Iterable<AssetGenerationState>;
  isGenerating(asset: AssetRecord | undefined): boolean;
  /** Its generation brought no words, and nobody has written any since. */
  isLeftWithout(asset: AssetRecord): boolean;
  /** Marks the asset as generating until its state is changed. */
  begin(asset: AssetRecord): AssetGenerationState;
  set(asset: AssetRecord, state: AssetGenerationState): void;
  /** Forgets a state, wherever its asset is by now. */
  remove(state: AssetGenerationState): void;
  /** The main process tells how far a generation is. */
  advance(key: AssetKey, stage: string): void;
  /** The same for what another window has asked for; "ended" forgets it. */
  follow(key: AssetKey, stage: string): void;
  /** Their assets have other paths now. */
  move(moves: readonly FileMove[]): void;
}

export const hasFailed = (state: AssetGenerationState | undefined): boolean =>
  state?.status === 'error' || state?.status === 'stopped';

const WORDS = ['title', 'description', 'keywords'] as const;
const QUEUED = ui('Queued…');
const MESSAGES: Record<string, string> = {
  preparing: ui('Preparing…'),
  queued: QUEUED,
  rate_wait: QUEUED,
  processing: ui('Processing…'),
  generating_metadata: ui('Generating metadata…'),
  generating_getty: ui('Generating Getty keywords…'),
  completed: ui('Saving metadata…'),
  failed: ui('Generation failed.'),
};

export function createGenerationStates(onChange: () => void): GenerationStates {
  const states = new Map<AssetKey, AssetGenerationState>();
  const of = (asset: AssetRecord | undefined) => asset && states.get(assetKey(asset));

  function set(asset: AssetRecord, state: AssetGenerationState): void {
    state.wordsBefore = asset.metadata;
    states.set(assetKey(asset), state);
    onChange();
  }

  return {
    of,
    all: () => states.values(),
    isGenerating: (asset) => of(asset)?.status === 'generating',
    isLeftWithout(asset) {
      const state = of(asset);
      if (!hasFailed(state)) return false;
      const { metadata, detailsLoaded } = asset;
      return detailsLoaded === false || WORDS.every((name) => sameValue(metadata?.[name], state?.wordsBefore?.[name]));
    },
    begin(asset) {
      const state: AssetGenerationState = { status: 'generating', stage: 'queued', message: QUEUED };
      set(asset, state);
      return state;
    },
    set,
    remove(state) {
      for (const [key, known] of states) if (known === state) states.delete(key);
      onChange();
    },
    advance(key, stage) {
      const state = states.get(key);
      if (state?.status !== 'generating') return;
      state.stage = stage === 'completed' ? 'saving' : stage;
      state.message = MESSAGES[stage] ?? ui('Processing…');
      onChange();
    },
    follow(key, stage) {
      const known = states.get(key);
      const isOwn = known !== undefined && !known.isElsewhere;
      if (stage === 'ended' ? isOwn : isOwn && known.status === 'generating') return;
      if (stage === 'ended') states.delete(key);
      else {
        const message = MESSAGES[stage] ?? ui('Processing…');
        states.set(key, { status: 'generating', stage, message, isElsewhere: true });
      }
      onChange();
    },
    move(moves) {
      const moved = moves.map(({ from, to }) => ({ from: pathKey(from), to, state: states.get(pathKey(from)) }));
      for (const { from } of moved) states.delete(from);
      for (const { to, state } of moved) if (state) states.set(pathKey(to), state);
    },
  };
}
