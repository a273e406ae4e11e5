import type { RequirementField } from '../../../../shared/agencies/requirement.ts';
import type { AssetRecord } from '../../../../shared/records/asset.ts';
import { ui } from '../../../../shared/ui.ts';
import type { WorkspaceContext } from '../../../runtime/context.ts';
import { element } from '../../../runtime/elements.ts';
import type { RequirementChecks } from './requirement-issues.ts';
import { createRequirementTooltip } from './requirement-tooltip.ts';

/** The card's own rows that agencies can object to. */
const CARD_FIELDS: Readonly<Record<string, RequirementField>> = {
  'detail-type': 'fileType',
  'detail-color-space': 'colorSpace',
  'detail-size': 'fileSize',
  'detail-captured': 'captured',
};

const FAST_FRAMES = ui(
  'Frame rates above 30 fps may be converted to 30 fps by the agency. To reduce potential quality loss, consider converting the asset to 30 fps yourself.',
);

/** Puts a flag beside each technical value that agencies object to, with the reasons in a tooltip. */
export function createRequirementFlags(
  { extensions }: Pick<WorkspaceContext, 'extensions'>,
  card: Element,
  { requirementIssues }: Pick<RequirementChecks, 'requirementIssues'>,
): (asset: AssetRecord | undefined) => void {
  const tooltip = createRequirementTooltip();
  const translated = (reasons: readonly string[]) =>
    reasons.map((reason) => extensions.translateText?.(reason) ?? reason);

  function flag(reasons: string[], isAdvice: boolean): HTMLElement {
    const issue = ui('Requirement issue');
    const label = () => `${extensions.translateText?.(issue) ?? issue}: ${translated(reasons).join('; ')}`;
    const show = () => {
      sign.setAttribute('aria-label', label());
      tooltip.show(sign, translated(reasons));
    };
    const sign = element(
      'span',
      {
        className: isAdvice ? 'requirement-flag advice' : 'requirement-flag',
        role: 'img',
        tabIndex: 0,
        'aria-label': label(),
        dataset: { requirementReasons: JSON.stringify(reasons) },
        onpointerenter: show,
        onfocus: show,
        onpointerleave: tooltip.hide,
        onblur: tooltip.hide,
      },
      '⚑',
    );
    return sign;
  }

  return (asset) => {
    tooltip.hide();
    for (const [id, field] of Object.entries(CARD_FIELDS)) {
      const row = document.getElementById(id)?.parentElement;
      if (row) row.dataset.requirementField = field;
    }
    const issues = asset ? requirementIssues(asset, asset.technical ?? {}) : new Map<string, string[]>();
    const isFast = asset?.isVideo === true && (asset.technical?.frameRate ?? 0) > 30;
    for (const row of card.querySelectorAll<HTMLElement>('[data-requirement-field]')) {
      row.querySelector('.requirement-flag')?.remove();
      const field = row.dataset.requirementField ?? '';
      const isAdvice = isFast && field === 'frameRate';
      const reasons = [...(issues.get(field as RequirementField) ?? []), ...(isAdvice ? [FAST_FRAMES] : [])];
      if (reasons.length > 0) row.append(flag(reasons, isAdvice));
    }
  };
}
