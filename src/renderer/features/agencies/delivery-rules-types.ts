import type { AssetRecord, DeliveryState, DeliveryStatus } from '../../../shared/records/asset.ts';

/** An asset's shown status at each agency, from its stored state, the rules and the user's choices. */
export interface DeliveryRules {
  /** Every status that selects and filters offer, in order. */
  agencyDeliveryStatuses: readonly DeliveryStatus[];
  deliveryKey(asset: AssetRecord): string;
  gettyLocationMissing(asset: AssetRecord, agency: string): boolean;
  agencyMetadataReady(asset: AssetRecord, agency: string, generallyReady?: boolean): boolean;
  isUncheckedCustomAgency(agency: string): boolean;
  /**
   * What has happened to the asset, as the library holds it. What can be derived is not in it: `agencyDeliveryStatus`
   * answers what to show. To change a status, call `changeStatuses`.
   */
  getDeliveryState(asset: AssetRecord): Readonly<DeliveryState>;
  getAssetStatus(asset: AssetRecord): 'cannot-upload' | 'ready-to-upload' | 'needs-metadata';
  isAgencyIncluded(agency: string, asset: AssetRecord): boolean;
  /** At most one entry. */
  filenameRuleIssues(asset: AssetRecord, agency?: string): { agency: string; reason: string }[];
  /** Empty when the agency takes this kind of file. */
  agencyMediaEligibilityIssue(asset: AssetRecord, agency: string): string;
  agencyTechnicalIssues(asset: AssetRecord, agency: string): string[];
  /** A warning sign with its reason, or nothing. */
  filenameWarning(asset: AssetRecord, extraClass?: string): HTMLElement | null;
  agencyDeliveryStatus(asset: AssetRecord, agency: string): DeliveryStatus;
  exclusiveAgencyNames(): string[];
  /** Why it shows "Not eligible", "Metadata" or "Exclusive lock"; empty for any other status. */
  statusReason(asset: AssetRecord, agency: string): string;
  /** Why its last upload there has failed; empty when it has not, or is to be tried again. */
  uploadFailure(asset: AssetRecord, agency: string): string;
  exclusiveBlocker(asset: AssetRecord, agency: string): string | null;
  exclusiveBlockerMessage(asset: AssetRecord, agency: string): string;
}

/** The inspector's list of agencies. */
export interface AgencyPanel {
  /** The ticked agencies among those that take such files: as the user has set them, the others when they are ready. */
  getSelectedUploadTargets(asset: AssetRecord, included: readonly string[]): Set<string>;
  /** The user has taken the agency's tick away. */
  isDeselected(asset: AssetRecord, agency: string): boolean;
  /** Nothing about the file stands in the way; its status and the agency's login do not matter here. */
  assetCanUploadToAgency(asset: AssetRecord, agency: string): boolean;
  /** Draws the inspector's agency list for the selected assets. */
  renderAgenciesBase(): void;
}

declare module '../../runtime/context.ts' {
  interface WorkspaceExtensions {
    /** Why an agency refuses the file's technical details. Absent until those checks have started. */
    ferlaneAgencyTechnicalIssues?: (asset: AssetRecord, agency: string) => string[];
    ferlaneHasTechnicalIssues?: (asset: AssetRecord) => boolean;
  }
}
