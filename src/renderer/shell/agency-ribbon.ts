import type { AssetRecord } from '../../shared/records/asset.ts';
import type { DeliveryRules } from '../features/agencies/delivery-rules-types.ts';
import { element } from '../runtime/elements.ts';

interface AgencyRibbonDependencies extends Pick<DeliveryRules, 'agencyDeliveryStatus' | 'isAgencyIncluded'> {
  agencyNames: readonly string[];
  /** Into the page's language. */
  translate(text: string): string;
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
      const shown = asset.detailsLoaded === false && DERIVED.includes(status) ? '' : status;
      return agencyCell(agency, shown, shown && deps.translate(shown));
    });
  const className = cells.length > 0 ? 'asset-agency-ribbon' : 'asset-agency-ribbon none';
  return element('div', { className, translate: 'no' }, ...cells);
}

/** Every card shows the same few: each is made once and then copied. */
const models = new Map<string, HTMLElement>();

function agencyCell(agency: string, status: string, shownStatus: string): Node {
  const key = [agency, status, shownStatus].join('\n');
  const model = models.get(key) ?? createCell(agency, status, shownStatus);
  models.set(key, model);
  return model.cloneNode(true);
}

function createCell(agency: string, status: string, shownStatus: string): HTMLElement {
  const name = agency === 'Getty Images / iStock' ? 'Getty / iStock' : agency;
  const abbr = ABBREVIATIONS.get(agency) ?? agency.slice(0, 2).toUpperCase();
  return element(
    'span',
    {
      className: `asset-agency-status ${status.toLowerCase().replaceAll(' ', '-')}`.trim(),
      ...(status && { title: `${agency}: ${shownStatus}` }),
    },
    element('span', { className: 'asset-agency-name', 'data-abbr': abbr }, name),
    element('span', { className: 'asset-agency-value' }, shownStatus),
  );
}
