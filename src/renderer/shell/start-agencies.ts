/*
 * Restores the agency names and their inclusion, builds the delivery rules on them and joins
 * rules, panel and ribbon into one object. Names come first, because everything after them takes
 * them as input. Where rules and panel share a member's name, the panel's wins, being spread
 * later.
 */
import type { AssetRecord } from '../../shared/records/asset.ts';
import { restoreAgencyInclusion, restoreAgencyNames } from '../features/agencies/agency-list.ts';
import { createDeliveryRules } from '../features/agencies/delivery-rules.ts';
import { createAgencyPanel } from '../features/agencies/panel/agency-panel.ts';
import type { WorkspaceContext } from '../runtime/context.ts';
import { renderAgencyRibbon } from './agency-ribbon.ts';

/** Brings back the user's agencies and judges by them what can be delivered where. */
export function startAgencies(context: WorkspaceContext) {
  const { delivery, workspace } = context.state;
  const agencyNames = restoreAgencyNames();
  delivery.agencyInclusion = restoreAgencyInclusion(agencyNames);
  context.extensions.ferlaneAgencyInclusion = delivery.agencyInclusion;
  const rules = createDeliveryRules(context, agencyNames);
  // Looks the translator up at each call, so one that is added later still counts; until then the
  // text stays as it is.
  const translate = (text: string) => context.extensions.translateText?.(text) ?? text;
  const ribbon = { ...rules, agencyNames, translate };
  // Both filters start with every value chosen.
  workspace.filterMetadata = new Set(rules.agencyDeliveryStatuses);
  workspace.filterAgencies = new Set(agencyNames);
  return {
    ...rules,
    ...createAgencyPanel(context, rules, agencyNames),
    agencyNames,
    // An accessor pair keeps the delivery state the only holder; spreading this object would
    // freeze the value of that moment.
    get agencyInclusion() {
      return delivery.agencyInclusion;
    },
    set agencyInclusion(inclusion) {
      delivery.agencyInclusion = inclusion;
    },
    renderAgencyRibbon: (asset: AssetRecord) => renderAgencyRibbon(asset, ribbon),
  };
}
