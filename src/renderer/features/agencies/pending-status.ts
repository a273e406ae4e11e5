import { namesWhere } from '../../../shared/agencies/index.ts';
import type { DeliveryStatus } from '../../../shared/records/asset.ts';
import { ui } from '../../../shared/ui.ts';

/** Nobody can choose it: it stands for the status after a failure. */
export const UPLOAD_FAILED = ui('Upload failed');

/** Those that the page holds to the file name rule. */
export const builtInAgencies = [
  ...namesWhere(({ isStandard }) => isStandard),
  ...namesWhere(({ isHeldByPage }) => isHeldByPage),
];

/** The others whose words and files are checked, by rules of their own. */
export const checkedAgencies = namesWhere(({ name, hasCard }) => !hasCard && !builtInAgencies.includes(name));

interface DeliveryFacts {
  isIncluded: boolean;
  mediaIssue: string;
  technicalIssueCount: number;
  isUnchecked: boolean;
  filenameIssueCount: number;
  isMetadataReady: boolean;
}

/** AmazingAerials, for example, and the user's own servers. */
export function takesAnyFilename(agency: string, agencyNames: readonly string[]): boolean {
  return agencyNames.includes(agency) && !builtInAgencies.includes(agency);
}

/** The status of an asset that no upload and no user has fixed at an agency. */
export function pendingAgencyStatus(facts: DeliveryFacts): DeliveryStatus {
  if (!facts.isIncluded || facts.mediaIssue) return 'Not eligible';
  if (facts.isUnchecked) return 'To upload';
  if (facts.technicalIssueCount > 0) return 'Not eligible';
  return facts.filenameIssueCount > 0 || !facts.isMetadataReady ? 'Metadata' : 'To upload';
}
