import { adobeStock } from '../../../../shared/agencies/adobe-stock.ts';
import { amazingAerials } from '../../../../shared/agencies/amazing-aerials.ts';
import { VIDEO_EXTENSIONS } from '../../../../shared/rules/media-types.ts';
import { isRecord } from '../../../../shared/values.ts';
import type { GetDatabase } from '../../../persistence/operations.ts';
import { extensionOf } from '../../../platform/file-names.ts';
import type { AgencyConnections } from '../../agencies/types.ts';
import { goesByBrowser } from './job-runner.ts';

/** What is known already, for whoever asks for many files at once. */
export type KnownConnections = Map<string, Promise<boolean>>;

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
    if (agency === amazingAerials.name) return isSignedIn(agency);
    if (agency === adobeStock.name && goesByBrowser(agency, getDatabase)) return isSignedIn(`${agency}:Browser`);
    const login = await uploadCredentialsForAgency(agency, mediaKind).catch(() => null);
    return Boolean(login?.username && login.password);
  };

  return async (
    sourcePath: string,
    agencies: readonly string[] = [],
    known: KnownConnections = new Map(),
  ): Promise<string[]> => {
    const mediaKind = VIDEO_EXTENSIONS.has(extensionOf(sourcePath)) ? 'video' : 'photo';
    const ask = (agency: string) => {
      const key = `${mediaKind} ${agency}`;
      const answer = known.get(key) ?? isConnected(agency, mediaKind);
      known.set(key, answer);
      return answer;
    };
    const connected = await Promise.all(agencies.map(ask));
    return agencies.filter((_, index) => !connected[index]);
  };
}
