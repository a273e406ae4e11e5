import type { AssetRecord, DeliveryStatus } from '../../../../shared/records/asset.ts';
import { ui } from '../../../../shared/ui.ts';
import type { WorkspaceContext } from '../../../runtime/context.ts';
import { type AssetKey, assetKey } from '../../../runtime/keys.ts';
import { BEFORE_UPLOAD, UPLOADED } from '../../records/status-reset.ts';

declare module '../../../runtime/context.ts' {
  interface WorkspaceExtensions {
    /** Whether a confirmed second upload has been permitted; whoever queues uploads waits for it. */
    ferlaneDuplicateAuthorizationPending?: Promise<boolean>;
  }
}

/** Answers a function that gives assets a status at one agency, where that agency takes them; false when none changed. */
export function createStatusChanges({ api, bindings, extensions }: WorkspaceContext) {
  async function save(asset: AssetRecord, agency: string, status: DeliveryStatus, isRepeat: boolean): Promise<boolean> {
    const isSaved = await bindings.changeStatuses(asset, { [agency]: { status } });
    if (!isSaved || !isRepeat) return isSaved;
    return (await api.authorizeDuplicateUpload({ sourcePath: asset.path, agency })) === true;
  }

  async function permission(saves: Promise<boolean>[]): Promise<boolean> {
    try {
      const outcomes = await Promise.all(saves);
      if (outcomes.every(Boolean)) return true;
      bindings.showMoveToast(
        ui('Could not authorize every confirmed repeat upload. Try resetting the affected status again.'),
      );
    } catch (error) {
      console.warn('Unable to authorize the confirmed re-upload:', error);
    }
    return false;
  }

  return async (keys: readonly AssetKey[], agency: string, status: DeliveryStatus): Promise<boolean> => {
    const takes = (asset: AssetRecord) => bindings.assetCanUploadToAgency(asset, agency);
    const asked = (await bindings.loadAssetDetails(keys)).filter(takes);
    if (asked.length === 0 || !(await bindings.confirmUploadedStatusReset(asked, agency, status))) return false;

    // While the user was thinking, the records may have been replaced.
    const assets = await bindings.loadAssetDetails(asked.map(assetKey));
    const isUploaded = (asset: AssetRecord) => UPLOADED.has(bindings.agencyDeliveryStatus(asset, agency));
    const again = new Set(BEFORE_UPLOAD.has(status) ? assets.filter(isUploaded) : []);
    const saves = assets.map((asset) => save(asset, agency, status, again.has(asset)));
    if (again.size > 0) extensions.ferlaneDuplicateAuthorizationPending = permission(saves);
    return true;
  };
}
