import type { AssetRecord, DeliveryStatus } from '../../../shared/records/asset.ts';
import { ui } from '../../../shared/ui.ts';
import type { WorkspaceContext } from '../../runtime/context.ts';
import { UPLOADED } from '../records/status-reset.ts';
import { includedFor } from './upload-locks.ts';

/** The agencies that have the asset and would take it once more, without those that the user has left out. */
export const holdersOf = (context: Pick<WorkspaceContext, 'bindings'>, asset: AssetRecord): string[] =>
  includedFor(context, asset).filter(
    (agency) =>
      !context.bindings.isDeselected(asset, agency) &&
      UPLOADED.has(context.bindings.agencyDeliveryStatus(asset, agency)) &&
      context.bindings.assetCanUploadToAgency(asset, agency),
  );

/**
 * Makes assets ready to go once more to the ticked ones among the agencies that have them, or to all of these when none is
 * ticked, after one question; false when the user declines.
 */
export async function permitSendingAgain(context: WorkspaceContext, assets: readonly AssetRecord[]): Promise<boolean> {
  const { api, bindings, extensions } = context;
  const held = withAgencies(assets, (asset) => holdersOf(context, asset));
  const ticked = withAgencies(assets, (asset) => {
    const targets = bindings.getSelectedUploadTargets(asset, includedFor(context, asset));
    return holdersOf(context, asset).filter((agency) => targets.has(agency));
  });
  const files = ticked.length > 0 ? ticked : held;
  const names = [...new Set(files.flatMap(({ agencies }) => agencies))].join(', ');
  const question =
    files.length === 1
      ? ui`“${files[0]?.asset.name ?? ''}” was already sent to ${names}. Send it there again? The agencies may then have it twice.`
      : ui`${files.length} files were already sent to ${names}. Send them there again? The agencies may then have them twice.`;
  const hasChoice = files !== ticked && files.some(({ agencies }) => agencies.length > 1);
  const hint = hasChoice ? ui`${question} To send to some of them only, cancel and tick those first.` : question;
  if (!(await extensions.confirmTranslated?.(hint))) return false;
  const permitted = await Promise.all(
    files.map(async ({ asset, agencies }) => {
      const statuses = agencies.map((agency) => [agency, { status: 'To upload' as DeliveryStatus }]);
      if (!(await bindings.changeStatuses(asset, Object.fromEntries(statuses)))) return false;
      const answers = agencies.map((agency) => api.authorizeDuplicateUpload({ sourcePath: asset.path, agency }));
      return (await Promise.all(answers)).every(Boolean);
    }),
  );
  if (permitted.every(Boolean)) return true;
  throw new Error(ui('Could not authorize every confirmed repeat upload. Try resetting the affected status again.'));
}

const withAgencies = (assets: readonly AssetRecord[], agenciesOf: (asset: AssetRecord) => string[]) =>
  assets.map((asset) => ({ asset, agencies: agenciesOf(asset) })).filter(({ agencies }) => agencies.length > 0);
