/*
 * Hands one browser profile to both the session and the uploader, so the uploads run under the
 * sign-in that the user completed by hand in that profile.
 */
import type { DesktopPortals } from '../../../../desktop/types.ts';
import { type AmazingAerialHosts, createAmazingAerialSession } from './session.ts';
import { createAmazingAerialUploader } from './upload.ts';

/** Everything about the AmazingAerials website, in one browser profile. */
export function createAmazingAerials(portals: DesktopPortals, hosts: AmazingAerialHosts) {
  const profile = portals.open('persist:amazing-aerial-contributor');
  return { ...createAmazingAerialSession(profile, hosts), ...createAmazingAerialUploader(profile, hosts) };
}
