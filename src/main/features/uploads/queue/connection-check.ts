import { VIDEO_EXTENSIONS } from '../../../../shared/rules/media-types.ts';
import { isRecord } from '../../../../shared/values.ts';
import type { GetDatabase } from '../../../persistence/operations.ts';
import { extensionOf } from '../../../platform/file-names.ts';
import type { AgencyConnections } from '../../agencies/types.ts';

/**
 * Answers those of the agencies that have nothing saved to sign in with. No server is asked: a login that has run out
 * fails when a file is sent.
 */
export function createAgencyConnectionCheck(
  getDatabase: GetDatabase,
  uploadCredentialsForAgency: AgencyConnections['uploadCredentialsForAgency'],
) {
  const isSignedIn = (name: string): boolean => {
    const results = getDatabase()?.getPreference('agency.connectionResults');
    const result = isRecord(results) ? results[name] : null;
    return isRecord(result) && result.status === 'connected';
  };

  const isConnected = async (agency: string, mediaKind: 'photo' | 'video'): Promise<boolean> => {
    if (agency === 'AmazingAerials') return isSignedIn(agency);
    const isByBrowser = getDatabase()?.getPreference('uploads.adobeMethod') === 'browser';
    if (agency === 'Adobe Stock' && isByBrowser) return isSignedIn('Adobe Stock:Browser');
    const login = await uploadCredentialsForAgency(agency, mediaKind).catch(() => null);
    return Boolean(login?.username && login.password);
  };

  return async (sourcePath: string, agencies: readonly string[] = []): Promise<string[]> => {
    const mediaKind = VIDEO_EXTENSIONS.has(extensionOf(sourcePath)) ? 'video' : 'photo';
    const connected = await Promise.all(agencies.map((agency) => isConnected(agency, mediaKind)));
    return agencies.filter((_, index) => !connected[index]);
  };
}
