import type { AssetRecord } from '../../../../shared/records/asset.ts';
import { summarizeMissing } from '../../../../shared/rules/missing-metadata.ts';
import { ui } from '../../../../shared/ui.ts';
import { element, ownWords } from '../../../runtime/elements.ts';
import type { DeliveryRules } from '../delivery-rules-types.ts';
import { createMissingBoxController } from './missing-box.ts';

interface MissingBox {
  /** Names what these assets lack for the agency, or why it does not take a single one. */
  show(agency: string, assets: readonly AssetRecord[]): void;
  hideSoon(): void;
}

export function createMissingBox(rules: DeliveryRules): MissingBox {
  let known: { box: HTMLElement; controller: ReturnType<typeof createMissingBoxController> } | null = null;

  function current() {
    const box = document.getElementById('agency-missing');
    if (box && known?.box !== box) known = { box, controller: createMissingBoxController(box) };
    return box && known;
  }

  function refusal(asset: AssetRecord, agency: string): string {
    const [filename] = rules.filenameRuleIssues(asset, agency);
    const isAboutWords = rules.agencyDeliveryStatus(asset, agency) === 'Metadata' && !filename;
    // Missing words are listed below.
    return isAboutWords ? '' : rules.statusReason(asset, agency);
  }

  return {
    show(agency, assets) {
      const shown = current();
      const [first, ...others] = assets;
      if (!shown || !first) return;
      const reason = others.length === 0 ? refusal(first, agency) : '';
      const isAsked = !reason && !rules.isUncheckedCustomAgency(agency);
      const { total, items } = isAsked ? summarizeMissing(assets, agency) : { total: 0, items: [] };
      if (!reason && items.length === 0) {
        shown.controller.hideSoon();
        return;
      }
      const count = (missing: number) => others.length > 0 && element('span', {}, ui`${missing} of ${total} items`);
      const lines = items.map((item) => element('li', {}, `${item.label} `, count(item.count)));
      shown.box.replaceChildren(
        element('h3', {}, ui`Missing for ${agency}`),
        reason ? element('p', {}, reason) : element('ul', {}, ...lines),
      );
      shown.controller.show();
    },
    hideSoon: () => current()?.controller.hideSoon(),
  };
}

/** Why the asset is not ready for these agencies: each reason once, with the agencies it is about unless it is all. */
export function reasonLines(rules: DeliveryRules, asset: AssetRecord, agencies: readonly string[]): HTMLElement[] {
  const concerned = new Map<string, string[]>();
  for (const agency of agencies) {
    const reason = rules.statusReason(asset, agency);
    if (reason) concerned.set(reason, [...(concerned.get(reason) ?? []), agency]);
  }
  return [...concerned].map(([reason, names]) => {
    const isAboutAll = names.length === agencies.length;
    return element('p', {}, !isAboutAll && ownWords(`${names.join(', ')}: `), element('span', {}, reason));
  });
}
