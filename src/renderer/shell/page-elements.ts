import type { Query } from '../runtime/context.ts';
import { createFolderLoading } from './folder-loading.ts';

/** The fixed elements of the page. One that is missing stops the start, with its name. */
export function findPageElements() {
  const workspace = required('.workspace');
  const folderLoading = createFolderLoading();
  workspace.prepend(folderLoading);
  // The gallery takes the focus from code only; the keyboard reaches it through its header.
  workspace.tabIndex = -1;
  required('.content-header').tabIndex = 0;
  return {
    $: query,
    shell: required('.app-shell'),
    workspace,
    assetWorkspace: workspace,
    grid: required('#asset-grid'),
    folderTree: required('#folder-tree'),
    folderLoading,
    inspector: required('.inspector'),
    metadataPanel: required('#metadata-panel'),
    search: required('#search'),
    addFolder: [required('#add-folder'), required('#first-folder button')],
  };
}

const query: Query = (selector) => document.querySelector(selector);

function required(selector: string): HTMLElement {
  const found = query(selector);
  if (!found) throw new Error(`The page has no ${selector}`);
  return found;
}
