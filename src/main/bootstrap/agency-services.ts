import {
  type AgencyConnectionsDependencies,
  createAgencyConnections,
} from '../features/agencies/agency-connections.ts';
import type { PortalSessions } from '../features/portals/types.ts';
import { createTransports } from '../integrations/transports/transfers.ts';

/** The agencies' logins, and the transfers that use them. */
export function createAgencyServices(dependencies: Omit<AgencyConnectionsDependencies, 'connect' | 'portals'>) {
  const transports = createTransports();
  const { handlers, ...connections } = createAgencyConnections({
    ...dependencies,
    connect: transports.connect,
    portals: noPortals,
  });
  return { transports, connections, handlers };
}

const notBuilt = async (): Promise<never> => {
  throw new Error('This is not available yet.');
};
const noSession = async () => ({ configured: false, error: 'This is not available yet.' });

const noPortals: PortalSessions = {
  loginAdobeBrowser: notBuilt,
  checkAdobeBrowserSession: noSession,
  clearAdobeBrowserSession: notBuilt,
  loginAmazingAerialBrowser: notBuilt,
  checkAmazingAerialBrowserSession: noSession,
  clearAmazingAerialBrowserSession: notBuilt,
  testGettyBrowserCredentials: async () => ({ ok: false, error: 'This is not available yet.' }),
  clearGettyBrowserSession: async () => {},
};
