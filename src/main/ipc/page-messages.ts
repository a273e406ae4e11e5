import type { DesktopWindow, DesktopWindows } from '../../desktop/types.ts';
import type { WorkspaceBroadcasts } from '../../shared/bridge/workspace.ts';

/** What the main process tells the program's pages. */
export interface PageMessages {
  /** Every open window of the program; portal windows are not among them. */
  toAll<Name extends keyof WorkspaceBroadcasts>(name: Name, ...payload: WorkspaceBroadcasts[Name]): void;
  to<Name extends keyof WorkspaceBroadcasts>(
    window: DesktopWindow | null,
    name: Name,
    ...payload: WorkspaceBroadcasts[Name]
  ): void;
}

export function createPageMessages(windows: Pick<DesktopWindows, 'all'>): PageMessages {
  const to: PageMessages['to'] = (window, name, ...payload) => {
    if (window && !window.isDestroyed()) window.send(name, ...payload);
  };
  return {
    to,
    toAll: (name, ...payload) => {
      for (const window of windows.all()) if (!window.isFerlaneWorker) to(window, name, ...payload);
    },
  };
}
