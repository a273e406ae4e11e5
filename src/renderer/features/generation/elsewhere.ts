import type { GenerationElsewhere } from '../../../shared/records/generation.ts';
import { ui } from '../../../shared/ui.ts';
import { errorText } from '../../../shared/values.ts';
import type { WorkspaceContext } from '../../runtime/context.ts';
import { pathKey } from '../../runtime/keys.ts';
import { activeAsset, takeUpOffer } from '../../state/selected-assets.ts';
import { applyResult } from './apply-result.ts';
import type { GenerationStates } from './generation-states.ts';

/**
 * Shows what the other window generates. When that window closes meanwhile, the workspace saves the words: they are
 * paid for, and the user sees the photo here.
 */
export function followOtherWindow(
  context: WorkspaceContext,
  states: GenerationStates,
  refreshHistory: () => void,
): void {
  const { api, bindings, state: page } = context;

  async function takeOver({ asset, result }: NonNullable<GenerationElsewhere['orphan']>): Promise<void> {
    try {
      await applyResult(context, asset, result, ui('Generated metadata could not be saved to the asset.'));
    } catch (error) {
      console.error(`Unable to save the generated metadata of ${asset.name}:`, error);
      states.set(asset, { status: 'error', stage: 'failed', message: errorText(error) });
    }
    refreshHistory();
  }

  api.onGenerationElsewhere(async ({ assetPath, state, orphan }) => {
    if (orphan && !bindings.inspectorPopout) await takeOver(orphan);
    states.follow(pathKey(assetPath), state);
    const active = activeAsset(page);
    if (active?.path === assetPath) takeUpOffer(page, active);
  });
  api
    .getGenerationsElsewhere()
    .then((known) => {
      for (const { assetPath, state } of known) states.follow(pathKey(assetPath), state);
    })
    .catch((error) => console.warn('Unable to ask what is being generated:', error));
}
