import type { WorkspaceContext } from '../../runtime/context.ts';
import type { GalleryDependencies } from './dependencies.ts';
import { createFilterMenu } from './filter-menu.ts';
import { createRibbonLayout } from './ribbon-layout.ts';
import { createSortMenu } from './sort-menu.ts';
import type { GalleryController } from './types.ts';
import { createVisibleAssets } from './visible-assets.ts';

/** What the gallery shows, and the menus that choose it. */
export function createViewMenus(
  context: WorkspaceContext,
  deps: GalleryDependencies,
): Pick<GalleryController, 'getVisibleAssets' | 'syncSortMenu' | 'syncFilterMenuBase' | 'syncRibbonLayout'> {
  return {
    getVisibleAssets: createVisibleAssets(context, deps),
    syncSortMenu: createSortMenu(context),
    syncFilterMenuBase: createFilterMenu(context, deps),
    syncRibbonLayout: createRibbonLayout(context, deps),
  };
}
