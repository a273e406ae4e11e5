// Temporary: stands in until the menus are written.
import type { WorkspaceContext } from '../../runtime/context.ts';
import type { GalleryDependencies } from './dependencies.ts';

export function createViewMenus({ state }: Pick<WorkspaceContext, 'state'>, deps: GalleryDependencies) {
  return {
    getVisibleAssets: () => {
      const search = deps.$<HTMLInputElement>('#search')?.value.trim().toLowerCase() ?? '';
      return state.assets.items
        .filter(({ name, type }) => `${name} ${type}`.toLowerCase().includes(search))
        .sort((a, b) => Date.parse(b.modified) - Date.parse(a.modified));
    },
    syncSortMenu: () => {},
    syncFilterMenuBase: () => {},
    syncRibbonLayout: () => {},
  };
}
