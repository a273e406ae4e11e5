import type {
  AgencyConnectionResult,
  AgencyConnectionResults,
  ConnectionType,
} from '../../../shared/records/agency.ts';
import { itemsOf } from '../../../shared/rules/text.ts';
import { errorText, isRecord } from '../../../shared/values.ts';
import type { GetDatabase } from '../../persistence/operations.ts';
import type { AgencyConnections } from './types.ts';

const PREFERENCE = 'agency.connectionResults';

export interface ConnectionResults extends Pick<AgencyConnections, 'recordAgencyConnectionResult'> {
  all(): AgencyConnectionResults;
  resultOf(agency: string, type: ConnectionType): AgencyConnectionResult | null;
  clearAgencyConnectionResult(agency: string, type?: ConnectionType): void;
}

/** How each agency's last test, check, sign-in or upload has ended. */
export function createConnectionResults(getDatabase: GetDatabase): ConnectionResults {
  const all = () => {
    const saved = getDatabase()?.getPreference(PREFERENCE);
    return (isRecord(saved) ? saved : {}) as AgencyConnectionResults;
  };
  const usualType = (agency: string): ConnectionType => {
    if (agency === 'Adobe Stock') return 'SFTP';
    const entry = itemsOf(getDatabase()?.getPreference('agency.custom')).find(
      (saved) => isRecord(saved) && saved.name === agency,
    );
    const protocol = isRecord(entry) ? entry.protocol : undefined;
    return protocol ? (protocol as ConnectionType) : 'FTPS';
  };

  return {
    all,
    resultOf: (agency, type) => new Map(Object.entries(all())).get(keyOf(agency, type)) ?? null,
    recordAgencyConnectionResult(agency, ok, connectionType) {
      try {
        const type = connectionType ?? usualType(agency);
        const result: AgencyConnectionResult = {
          status: ok ? 'connected' : 'failed',
          checkedAt: new Date().toISOString(),
          connectionType: type,
        };
        getDatabase()?.savePreference(PREFERENCE, { ...all(), [keyOf(agency, type)]: result });
        return result;
      } catch (error) {
        console.warn('Could not record agency connection result:', errorText(error));
        return null;
      }
    },
    clearAgencyConnectionResult(agency, type = 'SFTP') {
      const { [keyOf(agency, type)]: _cleared, ...others } = all();
      getDatabase()?.savePreference(PREFERENCE, others);
    },
  };
}

/** The two ways to Adobe Stock keep separate results. */
const keyOf = (agency: string, type: ConnectionType): string =>
  agency === 'Adobe Stock' ? `${agency}:${type}` : agency;
