import { join } from 'node:path';
import type { DesktopPortals } from '../../../../desktop/types.ts';
import { ADOBE_PROFILE, type AdobeHosts, createAdobeSession } from './session.ts';
import { createAdobeUploader } from './upload.ts';

/** Everything about Adobe's contributor portal, in one browser profile. */
export function createAdobeStock(portals: DesktopPortals, hosts: AdobeHosts, appRoot: string) {
  const profile = portals.open(ADOBE_PROFILE, { stripFolder: join(appRoot, 'src/renderer') });
  return { ...createAdobeSession(profile, hosts), ...createAdobeUploader(profile, hosts) };
}
