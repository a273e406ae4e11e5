import type { AssetRecord } from '../../shared/records/asset.ts';
import { ui } from '../../shared/ui.ts';
import type { DeliveryRules } from '../features/agencies/delivery-rules-types.ts';
import { element, ownWords } from '../runtime/elements.ts';

interface AgencyRibbonDependencies extends Pick<DeliveryRules, 'agencyDeliveryStatus' | 'isAgencyIncluded'> {
  agencyNames: readonly string[];
}

const ABBREVIATIONS: ReadonlyMap<string, string> = new Map([
  ['Shutterstock', 'SH'],
  ['Adobe Stock', 'AD'],
  ['Getty Images / iStock', 'GE'],
  ['Pond5', 'P5'],
]);

/** They follow from what is in the file. */
const DERIVED = ['Not eligible', 'Exclusive lock', 'Metadata', 'To upload'];

/**
 * A card's delivery statuses, one cell for each agency that takes the asset. Until the file has been read nobody knows
 * whether an agency objects to it, and nothing is said.
 */
export function renderAgencyRibbon(asset: AssetRecord, deps: AgencyRibbonDependencies): HTMLElement {
  const cells = deps.agencyNames
    .filter((agency) => deps.isAgencyIncluded(agency, asset))
    .map((agency) => {
      const status = deps.agencyDeliveryStatus(asset, agency);
      return agencyCell(agency, asset.detailsLoaded === false && DERIVED.includes(status) ? '' : status);
    });
  const className = cells.length > 0 ? 'asset-agency-ribbon' : 'asset-agency-ribbon none';
  return element('div', { className }, ...cells);
}

function agencyCell(agency: string, status: string): HTMLElement {
  const name = ownWords(agency === 'Getty Images / iStock' ? 'Getty / iStock' : agency, 'asset-agency-name');
  name.dataset.abbr = ABBREVIATIONS.get(agency) ?? agency.slice(0, 2).toUpperCase();
  return element(
    'span',
    {
      className: `asset-agency-status ${status.toLowerCase().replaceAll(' ', '-')}`.trim(),
      ...(status && { title: ui`${agency}: ${status}` }),
    },
    name,
    element('span', { className: 'asset-agency-value' }, status),
  );
}
