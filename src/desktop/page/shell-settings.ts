import type { PageLink } from '../../shared/bridge/page.ts';

/** What the shell tells its script in a page; the script adds the page's end of the bridge. */
export interface ShellSettings {
  /** Path of the program's page; a frame at any other address gets nothing. */
  path: string;
  /** Name of the function that reaches the main process. */
  binding: string;
  /** Name under which the main process reaches this script. */
  receiver: string;
  title: string;
  /** Address of the window's icon; empty without one. */
  icon: string;
  /** Nothing of the page is seen until the window is shown. */
  isVeiled: boolean;
  isMac: boolean;
  /** Set by the script. */
  link?: PageLink;
}
