import type { AssetRecord, TechnicalMetadata } from '../../../../shared/records/asset.ts';
import type { WorkspaceContext } from '../../../runtime/context.ts';
import { activeAsset } from '../../../state/selected-assets.ts';
import { showTechnicalRows } from '../../inspector/technical-rows.ts';
import { createRequirementFlags } from './requirement-flags.ts';
import { createRequirementChecks } from './requirement-issues.ts';

/** Shows in the inspector what of a file agencies object to, and tells the rest of the page. */
export function initialize(context: WorkspaceContext): void {
  const rows = document.querySelector('.technical-card .technical-rows');
  if (!rows) return;
  const { actions, bindings, extensions, state } = context;
  const checks = createRequirementChecks({
    agencyInclusion: () => state.delivery.agencyInclusion,
    technicalOf: createTechnicalLookup(state.assets),
  });
  const showFlags = createRequirementFlags(context, rows, checks);

  function showChecks(asset: AssetRecord | undefined): void {
    if (rows) showTechnicalRows(rows, asset);
    // What has not been read yet is not missing.
    showFlags(asset?.detailsLoaded === false ? undefined : asset);
  }

  /** The player was faster than the library with the details of its film. */
  let early: HTMLVideoElement | null = null;

  /** The player measures films whose length their file does not tell, or tells wrongly. */
  function takePlayerDuration(video: HTMLVideoElement): boolean {
    // A copy made for playing may be shorter or longer than its film.
    const { sourcePath, usingProxy } = video.dataset;
    const asset = usingProxy === 'true' ? undefined : state.assets.items.find(({ path }) => path === sourcePath);
    const { duration } = video;
    const isNews = Number.isFinite(duration) && duration > 0 && duration !== asset?.technical?.duration;
    if (!asset?.isVideo || !isNews) return false;
    early = asset.detailsLoaded === false ? video : null;
    if (early) return false;
    asset.technical = { ...asset.technical, duration };
    void bindings.persistAssetState(asset);
    return asset === activeAsset(state);
  }

  extensions.ferlaneHasTechnicalIssues = checks.hasIssues;
  extensions.ferlaneAgencyTechnicalIssues = checks.agencyIssues;

  actions.extend('renderInspector', (previous) => () => {
    previous();
    if (early) takePlayerDuration(early);
    showChecks(activeAsset(state));
  });
  // Media events do not bubble; the player comes with the first film that is shown.
  document.addEventListener(
    'loadedmetadata',
    ({ target }) => {
      const isPlayer = target instanceof HTMLVideoElement && target.id === 'preview-video';
      if (isPlayer && takePlayerDuration(target)) showChecks(activeAsset(state));
    },
    true,
  );
  actions.renderInspector();
  actions.renderGrid();
}

/** Finds files by their path; the list of a large folder is gone through once for all of them. */
function createTechnicalLookup(assets: { items: AssetRecord[] }) {
  let known: Map<string, AssetRecord> | null = null;
  return (path: string): TechnicalMetadata | undefined => {
    if (!known) {
      known = new Map(assets.items.map((asset) => [asset.path, asset]));
      queueMicrotask(() => {
        known = null;
      });
    }
    return known.get(path)?.technical;
  };
}
