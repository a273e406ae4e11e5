import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import type { Desktop, DesktopWindow } from '../../desktop/types.ts';

interface Dependencies extends Pick<Desktop, 'windows'> {
  appRoot: string;
}

interface SmallWindow {
  /** The folder of the page below `src/renderer`. */
  page: string;
  preload: string;
  height: number;
  title: string;
}

const pageFile = (appRoot: string, page: string) => join(appRoot, 'src/renderer', page, 'index.html');

/** The address of one of the program's pages, without a query; the workspace page is `''`. */
export const pageUrl = (appRoot: string, page: string): string => pathToFileURL(pageFile(appRoot, page)).href;

/** A window of fixed size that stays on its page and opens no others. */
export function openSmallWindow({ windows, appRoot }: Dependencies, options: SmallWindow): DesktopWindow {
  const { page, preload, height, title } = options;
  const window = windows.create({
    width: 520,
    height,
    resizable: false,
    title,
    icon: join(appRoot, 'Icons/ferlane.png'),
    preload: join(appRoot, 'src/renderer', preload),
  });
  const own = pageUrl(appRoot, page);
  window.setNavigationRules({ mayNavigate: (url) => url.split(/[?#]/)[0] === own, onOpenRequest: () => {} });
  window
    .loadPage(pageFile(appRoot, page))
    .catch((error) => console.warn(`Unable to load the window "${title}":`, error.message));
  return window;
}
