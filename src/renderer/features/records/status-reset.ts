import type { AssetRecord } from '../../../shared/records/asset.ts';
import { ui } from '../../../shared/ui.ts';
import type { WorkspaceContext } from '../../runtime/context.ts';
import type { MetadataDependencies } from '../metadata/dependencies.ts';

/** The agency has the file. */
export const UPLOADED: ReadonlySet<string> = new Set(['Uploaded', 'In review', 'To correct']);
/** With one of these the file goes out again. */
export const BEFORE_UPLOAD: ReadonlySet<string> = new Set(['Metadata', 'To upload']);

/** Asks before an uploaded file may go out a second time; true at once when there is nothing to ask. */
export function confirmUploadedStatusReset(
  { extensions }: Pick<WorkspaceContext, 'extensions'>,
  deps: Pick<MetadataDependencies, 'agencyDeliveryStatus'>,
  { assets, agency, target }: { assets: AssetRecord[]; agency: string; target: string },
): true | Promise<boolean> {
  if (!BEFORE_UPLOAD.has(target)) return true;
  const uploaded = assets.filter((asset) => UPLOADED.has(deps.agencyDeliveryStatus(asset, agency)));
  if (uploaded.length === 0) return true;
  const question = resetQuestion(uploaded, agency, target);
  return extensions.confirmTranslated?.(question) ?? Promise.resolve(false);
}

function resetQuestion([first, ...others]: AssetRecord[], agency: string, target: string): string {
  return others.length === 0
    ? ui`“${first?.name ?? ''}” is marked Uploaded for ${agency}. Resetting to “${target}” may try to upload it again. If the exact file was already uploaded, this might result in duplicated files at the agency server. Continue?`
    : ui`${others.length + 1} selected assets are marked Uploaded for ${agency}. Resetting to “${target}” may try to upload them again. If the exact file was already uploaded, this might result in duplicated files at the agency server. Continue?`;
}
