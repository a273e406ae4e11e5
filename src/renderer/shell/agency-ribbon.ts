import { agencyNamed } from '../../shared/agencies/index.ts';
import type { AssetRecord } from '../../shared/records/asset.ts';
import type { DeliveryRules } from '../features/agencies/delivery-rules-types.ts';
import { UPLOAD_FAILED } from '../features/agencies/pending-status.ts';
import { element } from '../runtime/elements.ts';

interface AgencyRibbonDependencies
  extends Pick<DeliveryRules, 'agencyDeliveryStatus' | 'isAgencyIncluded' | 'statusReason' | 'uploadFailure'> {
  agencyNames: readonly string[];
  /** Into the page's language. */
  translate(text: string): string;
}

/** More agencies than this would take more room than the picture: each status is then written only once. */
const FEW = 4;

/** They follow from what is in the file. */
const DERIVED = ['Not eligible', 'Exclusive lock', 'Metadata', 'To upload'];

/**
 * A card's delivery statuses, one cell for each agency that takes the asset. Until the file has been read nobody knows
 * whether an agency objects to it, and nothing is said.
 */
export function renderAgencyRibbon(asset: AssetRecord, deps: AgencyRibbonDependencies): HTMLElement {
  const agencies = deps.agencyNames.filter((agency) => deps.isAgencyIncluded(agency, asset));
  const statuses = agencies.map((agency) => {
    if (deps.uploadFailure(asset, agency)) return UPLOAD_FAILED;
    const status = deps.agencyDeliveryStatus(asset, agency);
    return asset.detailsLoaded === false && DERIVED.includes(status) ? '' : status;
  });
  const cells = statuses.map((status, index) => {
    const place = [
      statuses.indexOf(status) < index && ' repeated',
      statuses.lastIndexOf(status) > index && ' to-be-repeated',
    ];
    const agency = agencies[index] ?? '';
    const cell = agencyCell(agency, status, status && deps.translate(status), place.filter(Boolean).join(''));
    const reason = status && (deps.uploadFailure(asset, agency) || deps.statusReason(asset, agency));
    if (reason) cell.title += `. ${deps.translate(reason)}`;
    return cell;
  });
  return element('div', { className: `asset-agency-ribbon ${amount(cells.length)}`.trim(), translate: 'no' }, ...cells);
}

function amount(cells: number): string {
  if (cells === 0) return 'none';
  return cells > FEW ? 'many' : '';
}

/** Every card shows the same few: each is made once and then copied. */
const models = new Map<string, HTMLElement>();

function agencyCell(...cell: [agency: string, status: string, shownStatus: string, place: string]): HTMLElement {
  const key = cell.join('\n');
  const model = models.get(key) ?? createCell(...cell);
  models.set(key, model);
  return model.cloneNode(true) as HTMLElement;
}

function createCell(agency: string, status: string, shownStatus: string, place: string): HTMLElement {
  const { shortName = agency, mark } = agencyNamed(agency) ?? {};
  const abbr = mark ?? agency.slice(0, 2).toUpperCase();
  return element(
    'span',
    {
      className: `asset-agency-status ${status.toLowerCase().replaceAll(' ', '-')}${place}`.trim(),
      ...(status && { title: `${agency}: ${shownStatus}` }),
    },
    element('span', { className: 'asset-agency-name', 'data-abbr': abbr }, shortName),
    element('span', { className: 'asset-agency-value' }, shownStatus),
  );
}
