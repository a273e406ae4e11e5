import { pathToFileURL } from 'node:url';
import type { DesktopOpener, DesktopSession, DesktopWindow } from '../../desktop/types.ts';

/** Keeps a window on its own page; links to the web open in the user's browser. */
export function guardWindow(window: DesktopWindow, { opener, page }: { opener: DesktopOpener; page: string }): void {
  const own = pathToFileURL(page).href;
  window.setNavigationRules({
    mayNavigate: (url) => url.split(/[?#]/)[0] === own,
    onOpenRequest: (url) => {
      if (!url.startsWith('https://')) return;
      opener.openExternal(url).catch((error) => console.warn('Unable to open a link:', error.message));
    },
  });
}

/** The pages need nothing that a browser asks the user for, except to lay out windows and go full screen. */
export function restrictPermissions(session: DesktopSession): void {
  session.setPermissionRule((permission) => permission === 'window-management' || permission === 'fullscreen');
}
