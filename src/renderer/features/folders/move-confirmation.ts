// Temporary: notices go to the console until toasts and the move dialog are written.
import type { WorkspaceContext } from '../../runtime/context.ts';

export function createMoveConfirmation(_context: WorkspaceContext, _deps: object) {
  return {
    bindHandlers: () => {},
    showMoveToast: (message: string) => console.info(message),
    showUndoToast: (message: string) => console.info(message),
  };
}
