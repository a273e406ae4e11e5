import type { AssetRecord } from '../../../shared/records/asset.ts';
import type { WorkspaceContext } from '../../runtime/context.ts';
import { activeAsset } from '../../state/selected-assets.ts';

/** The detached inspector follows quick steps through the gallery: only where they end details are read. */
const PAUSE_MS = 120;

type LoadDetails = (asset: AssetRecord) => Promise<void>;

/** Asks for the details of the asset that is shown without them. */
export function createDetailsRequest(
  { state }: Pick<WorkspaceContext, 'state'>,
  deps: { readonly inspectorPopout: boolean },
  loadDetails: LoadDetails,
  onAnswer: () => void,
): (asset: AssetRecord) => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let askedFor: string | null = null;

  const ask = (asset: AssetRecord) => void loadDetails(asset).then(onAnswer);
  const isAlone = () => state.selection.indexes.size === 1;

  function askAfterPause(asset: AssetRecord): void {
    if (askedFor === asset.path) return;
    clearTimeout(timer);
    askedFor = asset.path;
    timer = setTimeout(() => {
      const active = activeAsset(state);
      if (isAlone() && active?.path === asset.path) ask(active);
    }, PAUSE_MS);
  }

  return (asset) => {
    const needsDetails = Boolean(asset.path) && asset.detailsLoaded === false;
    if (!deps.inspectorPopout) {
      if (needsDetails) ask(asset);
    } else if (needsDetails && isAlone()) {
      askAfterPause(asset);
    } else {
      askedFor = null;
    }
  };
}
