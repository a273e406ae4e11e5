import type { AssetRecord, DeliveryStatus } from '../../../../shared/records/asset.ts';
import type { WorkspaceContext } from '../../../runtime/context.ts';
import { BEFORE_UPLOAD, UPLOADED } from '../../records/status-reset.ts';
import type { DeliveryRules } from '../delivery-rules-types.ts';

/** Answers a function that takes the user's choice of one asset's status, unless the agency's rules decide it. */
export function createStatusChoice({ api, bindings, extensions }: WorkspaceContext, rules: DeliveryRules) {
  /** The library records the permission only for a file that no longer counts as uploaded. */
  async function permitRepeat(saving: Promise<boolean>, asset: AssetRecord, agency: string): Promise<boolean> {
    try {
      if (!(await saving)) return false;
      return (await api.authorizeDuplicateUpload({ sourcePath: asset.path, agency })) === true;
    } catch (error) {
      console.warn('Unable to authorize the confirmed re-upload:', error);
      return false;
    }
  }

  return async (asset: AssetRecord, agency: string, status: DeliveryStatus): Promise<void> => {
    const isBarred =
      rules.agencyMediaEligibilityIssue(asset, agency) !== '' || rules.filenameRuleIssues(asset, agency).length > 0;
    if (isBarred) return;
    const [issue] = rules.agencyTechnicalIssues(asset, agency);
    if (status === 'To upload' && issue) {
      bindings.showMoveToast(issue);
      return;
    }
    const isRepeat = UPLOADED.has(rules.agencyDeliveryStatus(asset, agency)) && BEFORE_UPLOAD.has(status);
    if (!(await bindings.confirmUploadedStatusReset([asset], agency, status))) return;
    const saving = bindings.changeStatuses(asset, { [agency]: { status } });
    if (isRepeat) extensions.ferlaneDuplicateAuthorizationPending = permitRepeat(saving, asset, agency);
  };
}
