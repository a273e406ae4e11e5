/*
 * Decides which controls of the agency list and which of the two upload buttons can be used for
 * the selected assets, and gives the reason in their titles. `check` asks the api for the
 * unconnected agencies and the active jobs of the shown asset and stores the answers. `apply`
 * turns these and the assets' statuses into disabled controls without asking anything, so it can
 * run whenever a tick or the busy state changes. `check` runs on window focus, on a timer and when
 * the caller wants it, and calls `apply` itself, before and after asking.
 */
import type { AssetRecord } from '../../../shared/records/asset.ts';
import type { UploadStage } from '../../../shared/records/upload.ts';
import { ui } from '../../../shared/ui.ts';
import type { WorkspaceContext } from '../../runtime/context.ts';
import { setText } from '../../runtime/elements.ts';
import { activeAsset, selectedAssets } from '../../state/selected-assets.ts';
import { holdersOf } from './send-again.ts';

const RECHECK_MS = 5000;
export const ACTIVE_STAGES: UploadStage[] = ['planned', 'waiting', 'uploading'];

interface UploadButtons {
  schedule: HTMLButtonElement;
  now: HTMLButtonElement;
}

/** The selected assets that lie on a disk, the shown one first. */
export function uploadableAssets(state: WorkspaceContext['state']): AssetRecord[] {
  const active = activeAsset(state);
  // The set keeps the shown asset from appearing twice when it is also selected, and holds it in
  // first place.
  return [...new Set([...(active ? [active] : []), ...selectedAssets(state)])].filter(({ path }) => path);
}

/**
 * Locks the controls of the agency list while an asset is being sent there, or cannot be. Until it is known what the
 * queue holds of the shown asset, everything is locked: nothing can go out twice.
 */
export function createUploadLocks(context: WorkspaceContext, buttons: UploadButtons, isBusy: () => boolean) {
  const { api, bindings, state } = context;
  let latestCheck = 0;
  // The path for which the two sets below were last read. While it differs from the shown asset's
  // path, `apply` treats the queue as unknown.
  let verifiedPath: string | null = null;
  let lockedAgencies = new Set<string>();
  let unconnectedAgencies = new Set<string>();

  /** Thousands of assets may be selected: their statuses are looked through only for buttons in sight. */
  const isShown = () => document.querySelector('#delivery-panel.active') !== null;

  async function check(): Promise<void> {
    if (!isShown()) return;
    latestCheck += 1;
    const own = latestCheck;
    const sourcePath = activeAsset(state)?.path;
    // Another asset is shown: its jobs are not known yet, so the old ones are forgotten. For the
    // same asset they stay, and the controls do not flicker at each recheck.
    if (sourcePath !== verifiedPath) {
      verifiedPath = null;
      lockedAgencies = new Set();
    }
    apply();
    if (!sourcePath) return;
    // Checks can overlap, and a slow answer may arrive after a newer check has begun or another
    // asset is shown. Such an answer must not overwrite the newer state.
    const isOutdated = () => own !== latestCheck || activeAsset(state)?.path !== sourcePath;
    try {
      const [unconnected, jobs] = await Promise.all([
        api.getUnconnectedAgencies({ sourcePath, agencies: [...bindings.agencyNames] }),
        api.getUploadJobs({ stages: ACTIVE_STAGES, sourcePath }),
      ]);
      if (isOutdated()) return;
      unconnectedAgencies = new Set(unconnected);
      lockedAgencies = new Set(jobs.map(({ agency }) => agency));
      verifiedPath = sourcePath;
    } catch (error) {
      console.warn('Unable to check upload queue lock:', error);
      if (own !== latestCheck) return;
      // The queue's content counts as unknown again, so the controls stay locked until a later
      // check succeeds.
      verifiedPath = null;
    }
    apply();
  }

  function apply(): void {
    const active = activeAsset(state);
    // An active asset without a path, or none at all, is not pending: there is nothing to ask
    // about, and `check` stops before its request.
    const isPending = Boolean(active?.path) && active?.path !== verifiedPath;
    const assets = uploadableAssets(state);
    const shown = assets.length > 0 ? assets : active ? [active] : [];
    for (const control of document.querySelectorAll<HTMLInputElement | HTMLSelectElement>(
      '#agency-list [data-agency], #agency-list [data-upload-agency]',
    )) {
      // The data attributes hold a place in `agencyNames`, not a name, so the list has to be drawn
      // from the same order.
      const agency = bindings.agencyNames[Number(control.dataset.uploadAgency ?? control.dataset.agency)];
      if (agency === undefined) continue;
      const reason = reasonToLock(control, agency, shown, active);
      control.disabled = isPending || reason !== '';
      if (reason) control.title = reason;
      else control.removeAttribute('title');
    }
    showButtons(isPending, assets);
  }

  function reasonToLock(
    control: HTMLElement,
    agency: string,
    assets: readonly AssetRecord[],
    active: AssetRecord | undefined,
  ): string {
    // The tick that chooses an agency for upload, as against its other controls, which are not
    // locked for a missing connection.
    const isTick = control.dataset.uploadAgency !== undefined;
    const eligible = assets.filter((asset) => bindings.assetCanUploadToAgency(asset, agency));
    if (eligible.length === 0) {
      const isBlockedByName = assets.some(
        (asset) => bindings.isAgencyIncluded(agency, asset) && bindings.filenameRuleIssues(asset, agency).length > 0,
      );
      return isBlockedByName
        ? ui('Filename does not meet this agency’s requirements. Upload is blocked until it is fixed.')
        : (control.dataset.blockReason ?? ui('This asset is not eligible for this agency.'));
    }
    const isQueued = (asset: AssetRecord) =>
      bindings.agencyDeliveryStatus(asset, agency) === 'In queue' || (asset === active && lockedAgencies.has(agency));
    // Locks only if all eligible assets are queued. Of three selected with two eligible, one
    // queued asset leaves the control open for the other. The stored jobs count for the shown
    // asset alone, since only its queue was asked for.
    if (eligible.every(isQueued))
      return isTick
        ? ui('Already in the upload queue for this agency.')
        : ui('Remove from upload queue to unlock status');
    return isTick && unconnectedAgencies.has(agency)
      ? ui('Not connected. Connect this agency in Agency settings.')
      : '';
  }

  function showButtons(isPending: boolean, assets: readonly AssetRecord[]): void {
    const active = activeAsset(state);
    const isAvailable = assets.some((asset) =>
      [...bindings.getSelectedUploadTargets(asset, includedFor(context, asset))].some(
        (agency) =>
          bindings.assetCanUploadToAgency(asset, agency) &&
          !unconnectedAgencies.has(agency) &&
          !(asset === active && lockedAgencies.has(agency)) &&
          bindings.agencyDeliveryStatus(asset, agency) === 'To upload',
      ),
    );
    // Offered when nothing can go out normally but `holdersOf` finds something for at least one
    // asset. `begin` in the upload actions reads this from the button's data attribute.
    const isAgain = !isPending && !isAvailable && assets.some((asset) => holdersOf(context, asset).length > 0);
    setText(buttons.now, isAgain ? ui('Send again…') : ui('Upload now'));
    buttons.now.dataset.again = String(isAgain);
    const title = isPending
      ? ui('Checking upload queue…')
      : isAvailable
        ? ''
        : ui('Select an agency that is ready and not already in the upload queue.');
    for (const button of [buttons.schedule, buttons.now]) {
      // Sending again goes through "Upload now" alone; the schedule button needs an agency that is
      // available.
      const isFree = isAvailable || (isAgain && button === buttons.now);
      button.disabled = isBusy() || isPending || !isFree;
      button.title = isFree ? '' : title;
    }
  }

  document.getElementById('agency-list')?.addEventListener('change', () => queueMicrotask(apply));
  // The listeners and the timer are not taken away again, so `createUploadLocks` is meant to be
  // called once for a page.
  window.addEventListener('focus', () => void check());
  setInterval(() => void check(), RECHECK_MS);
  return { check, apply };
}

export const includedFor = ({ bindings }: Pick<WorkspaceContext, 'bindings'>, asset: AssetRecord): string[] =>
  bindings.agencyNames.filter((agency) => bindings.isAgencyIncluded(agency, asset));
