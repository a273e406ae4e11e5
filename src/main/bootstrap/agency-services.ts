import { createAgencyConnections } from '../features/agencies/agency-connections.ts';
import type { AgencyConnectionsDependencies } from '../features/agencies/types.ts';
import { createTransports } from '../integrations/transports/transfers.ts';

/** The agencies' logins, and the transfers that use them. */
export function createAgencyServices(dependencies: Omit<AgencyConnectionsDependencies, 'connect'>) {
  const transports = createTransports();
  const { handlers, ...connections } = createAgencyConnections({
    ...dependencies,
    connect: transports.connect,
  });
  return { transports, connections, handlers };
}
