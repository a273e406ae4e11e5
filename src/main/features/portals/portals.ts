import { join } from 'node:path';
import type { DesktopPortals } from '../../../desktop/types.ts';
import type { PortalHosts } from '../../configuration.ts';
import { createAdobeSession } from './adobe-stock/session.ts';
import { createAdobeUploader } from './adobe-stock/upload.ts';
import { createAmazingAerialSession } from './amazing-aerials/session.ts';
import { createAmazingAerialUploader } from './amazing-aerials/upload.ts';
import { type BatchCache, createBatchCache } from './getty-images/batch-cache.ts';
import { createGettySession } from './getty-images/session.ts';
import { createGettyUploader } from './getty-images/upload.ts';
import type { Portals } from './types.ts';

interface Dependencies {
  portals: DesktopPortals;
  hosts: PortalHosts;
  appRoot: string;
  /** In which the program speaks to the user. */
  getLanguage(): string;
  /** Getty's upload window has gone: the connection is confirmed again by the next upload. */
  onGettyClosed(): void;
}

/** The agencies' web portals, each in a browser profile of its own. None of them starts a browser yet. */
export function createPortals(dependencies: Dependencies): { portals: Portals; gettyBatches: BatchCache } {
  const { portals, hosts, appRoot, getLanguage, onGettyClosed } = dependencies;
  const adobe = portals.open('persist:adobe-stock-contributor', { stripFolder: join(appRoot, 'src/renderer') });
  const aerials = portals.open('persist:amazing-aerial-contributor');
  const getty = portals.open('persist:getty-images-contributor');
  const gettyTest = portals.open('persist:getty-images-contributor-test');
  const gettyBatches = createBatchCache();
  return {
    gettyBatches,
    portals: {
      ...createAdobeSession(adobe, hosts.adobe),
      ...createAdobeUploader(adobe, hosts.adobe, getLanguage),
      ...createAmazingAerialSession(aerials, hosts.amazingAerials),
      ...createAmazingAerialUploader(aerials, hosts.amazingAerials),
      ...createGettySession({ test: gettyTest, upload: getty }, hosts.getty),
      ...createGettyUploader({
        profile: getty,
        hosts: hosts.getty,
        cache: gettyBatches,
        onWindowClosed: onGettyClosed,
      }),
    },
  };
}
