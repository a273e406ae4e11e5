import type { WorkspaceApi } from '../../../../shared/bridge/workspace.ts';
import type { ServerAddress } from '../../../../shared/records/agency.ts';

declare global {
  interface WindowEventMap {
    /** What is saved for an agency has changed: a login, a session, or the way to it. */
    'ferlane:agency-credentials-updated': CustomEvent<{ agency: string }>;
  }
}

/** What the connection cards share. */
export interface Connections {
  /** Shows the table's connection columns anew, without being waited for. */
  refresh(): void;
  /** A login or session was removed, or another way chosen. */
  changed(agency: string): void;
  /** A login was saved, or the user has signed in: from now on the agency takes part. */
  connected(agency: string): void;
  loadServers(): Promise<void>;
  /** Where an agency's own server is; known once they are loaded. */
  serverOf(agency: string): ServerAddress | undefined;
}

export function createConnections(
  api: Pick<WorkspaceApi, 'getAgencyServers'>,
  refresh: () => void,
  switchOn: (agency: string) => void,
): Connections {
  let servers = new Map<string, ServerAddress>();
  let loading: Promise<void> | null = null;

  async function load(): Promise<void> {
    try {
      servers = new Map(Object.entries(await api.getAgencyServers()));
    } catch (error) {
      loading = null;
      throw error;
    }
  }

  function changed(agency: string): void {
    window.dispatchEvent(new CustomEvent('ferlane:agency-credentials-updated', { detail: { agency } }));
  }

  return {
    refresh,
    changed,
    connected(agency) {
      switchOn(agency);
      changed(agency);
    },
    loadServers() {
      loading ??= load();
      return loading;
    },
    serverOf: (agency) => servers.get(agency),
  };
}
