import type { AssetRecord } from '../../../../shared/records/asset.ts';
import { categoriesFor } from '../../../../shared/rules/shutterstock-categories.ts';
import { textOf } from '../../../../shared/rules/text.ts';
import type { WorkspaceContext } from '../../../runtime/context.ts';
import { element } from '../../../runtime/elements.ts';
import { assetKey } from '../../../runtime/keys.ts';
import { CATEGORY_FIELDS, repairedCategories } from '../../records/category-ids.ts';
import { setValue } from './form-controls.ts';

/** Offers the categories for this kind of asset, and brings stored ones that nobody could choose in order. */
export function refreshCategories(
  { bindings }: Pick<WorkspaceContext, 'bindings'>,
  asset: AssetRecord,
  isAlone: boolean,
): void {
  const isKnown = asset.detailsLoaded !== false && !asset.unavailable;
  if (isKnown && repairedCategories(asset))
    void bindings.changeAssets([assetKey(asset)], repairedCategories, { isDefault: true });
  // What the shown one of many assets has says nothing about the others.
  offerCategories(
    asset.isVideo,
    CATEGORY_FIELDS.map(({ name }) => (isAlone ? textOf(asset.metadata?.[name]) : '')),
  );
}

/** Neither list offers what the other one holds. */
function offerCategories(isVideo: boolean, chosen: readonly string[]): void {
  const selects = CATEGORY_FIELDS.map(({ id }) => document.getElementById(id)).filter(
    (found) => found instanceof HTMLSelectElement,
  );
  selects.forEach((select, place) => {
    const names = categoriesFor(isVideo).filter((name) => name !== chosen[1 - place]);
    select.onchange = () =>
      offerCategories(
        isVideo,
        selects.map(({ value }) => value),
      );
    if (select.dataset.offered === names.join()) return;
    select.dataset.offered = names.join();
    const { value } = select;
    select.replaceChildren(
      element('option', { value: '' }),
      ...names.map((name) => element('option', { value: name }, name)),
    );
    setValue(select, value);
  });
}
