import type { AssetRecord } from '../../../../shared/records/asset.ts';
import { categoriesFor } from '../../../../shared/rules/shutterstock-categories.ts';
import type { WorkspaceContext } from '../../../runtime/context.ts';
import { element } from '../../../runtime/elements.ts';

/** Offers the categories for this kind of asset. */
export function refreshCategoryOptions({ extensions }: Pick<WorkspaceContext, 'extensions'>, asset: AssetRecord): void {
  if (extensions.refreshShutterstockCategoryOptions) extensions.refreshShutterstockCategoryOptions(asset);
  else offerCategories(asset);
}

function offerCategories(asset: AssetRecord): void {
  const kind = asset.isVideo ? 'video' : 'image';
  for (const select of document.querySelectorAll<HTMLSelectElement>('#category-input, #category2-input')) {
    if (select.dataset.kind === kind) continue;
    select.dataset.kind = kind;
    const categories = categoriesFor(asset.isVideo).map((name) => element('option', { value: name }, name));
    select.replaceChildren(element('option', { value: '' }), ...categories);
  }
}
