import type { DesktopWindow, DesktopWindows } from '../../desktop/types.ts';
import type { WorkspaceBroadcasts } from '../../shared/bridge/workspace.ts';

/** What the main process tells the program's pages. */
export interface PageMessages {
  /** Every open window of the program; portal windows are not among them. */
  toAll<Name extends keyof WorkspaceBroadcasts>(name: Name, ...payload: WorkspaceBroadcasts[Name]): void;
  /** The same without one that knows it already. */
  toOthers<Name extends keyof WorkspaceBroadcasts>(
    window: DesktopWindow,
    name: Name,
    ...payload: WorkspaceBroadcasts[Name]
  ): void;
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
  const pages = () => windows.all().filter((window) => !window.isFerlaneWorker);
  return {
    to,
    toAll: (name, ...payload) => {
      for (const window of pages()) to(window, name, ...payload);
    },
    toOthers: (known, name, ...payload) => {
      for (const window of pages()) if (window.id !== known.id) to(window, name, ...payload);
    },
  };
}
