import type { Browser } from './browser/start-browser.ts';
import type { DesktopSession } from './types.ts';

/** Everything a page could ask the user for. */
const permissions = [
  'background-sync',
  'camera',
  'clipboard-read',
  'clipboard-write',
  'display-capture',
  'geolocation',
  'idle-detection',
  'local-fonts',
  'microphone',
  'midi',
  'notifications',
  'persistent-storage',
  'screen-wake-lock',
  'storage-access',
  'window-management',
];

export interface Session extends DesktopSession {
  /** Settles what the page at this address may do, so that the browser never asks the user. */
  apply(url: string): void;
}

/** The pages' own browser profile. Until a rule is set, no page has any permission. */
export function createSession(browser: () => Promise<Browser>): Session {
  let rule = (_permission: string, _url: string) => false;
  let lastUrl = '';
  const apply = async (url: string) => {
    lastUrl = url;
    const { protocol } = await browser();
    for (const name of permissions) {
      protocol.tell('Browser.setPermission', { permission: { name }, setting: rule(name, url) ? 'granted' : 'denied' });
    }
  };
  return {
    apply: (url) => void apply(url).catch(() => {}),
    setPermissionRule: (next) => {
      rule = next;
      if (lastUrl) void apply(lastUrl).catch(() => {});
    },
  };
}
