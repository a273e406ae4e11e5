/*
 * Sets the portal's session handling and its uploader over the same upload profile, so that
 * clearing the session empties the very storage the uploader works with; the batch cache goes to
 * the uploader and to the caller alike.
 */
import type { DesktopPortals } from '../../../../desktop/types.ts';
import { createBatchCache } from './batch-cache.ts';
import type { GettyHosts } from './hosts.ts';
import { createGettySession } from './session.ts';
import { createGettyUploader } from './upload.ts';

const PROFILE = 'persist:getty-images-contributor';

/** Everything about the Getty Images contributor portal. */
export function createGettyImages(portals: DesktopPortals, hosts: GettyHosts, onWindowClosed: () => void) {
  const profile = portals.open(PROFILE);
  const cache = createBatchCache();
  return {
    gettyBatches: cache,
    ...createGettySession({ test: portals.open(`${PROFILE}-test`), upload: profile }, hosts),
    ...createGettyUploader({ profile, hosts, cache, onWindowClosed }),
  };
}
