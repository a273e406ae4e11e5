import type { WorkspaceContext } from '../../runtime/context.ts';

/**
 * Says in the content header what is wrong with the open folder. The message outlives renderings;
 * it goes when search or filters hide an asset, or when another scan begins.
 */
export function showFolderNotice({ state }: Pick<WorkspaceContext, 'state'>, text: string): void {
  state.workspace.folderNotice = { text, scanRequest: state.scan.activeScanRequest };
  const subtitle = document.getElementById('folder-subtitle');
  if (subtitle) subtitle.textContent = text;
}

/** The message that still holds, or nothing. */
export function currentFolderNotice({ state }: Pick<WorkspaceContext, 'state'>): string | null {
  const notice = state.workspace.folderNotice;
  return notice && notice.scanRequest === state.scan.activeScanRequest ? notice.text : null;
}
