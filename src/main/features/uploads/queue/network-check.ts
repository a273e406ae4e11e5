import { connect } from 'node:net';
import { agencyNamed } from '../../../../shared/agencies/index.ts';
import { internetAvailable } from '../../../integrations/transports/network.ts';
import type { GetDatabase } from '../../../persistence/operations.ts';
import type { AgencyConnections } from '../../agencies/types.ts';

const PATIENCE_MS = 5000;

interface Dependencies extends Pick<AgencyConnections, 'uploadCredentialsForAgency'> {
  getDatabase: GetDatabase;
}

/**
 * Whether uploads can leave this computer. A network may let nobody through to the public addresses that are asked
 * first: a server for which files wait is proof enough, also one whose computer says that it is not running.
 */
export function createNetworkCheck({ getDatabase, uploadCredentialsForAgency }: Dependencies): () => Promise<boolean> {
  return async () => {
    if (await internetAvailable()) return true;
    const jobs = getDatabase()?.getUploadJobs({ stages: ['waiting', 'uploading'] }) ?? [];
    const kinds = new Map(jobs.map(({ agency, mediaKind }) => [`${agency}\0${mediaKind}`, { agency, mediaKind }]));
    const answers = [...kinds.values()].map(async ({ agency, mediaKind }) => {
      const usual = agencyNamed(agency)?.server;
      const { host = usual?.host, port = usual?.port } = await uploadCredentialsForAgency(agency, mediaKind);
      return host && port ? isReached(host, port) : false;
    });
    return (await Promise.all(answers.map((answer) => answer.catch(() => false)))).includes(true);
  };
}

const isReached = (host: string, port: number): Promise<boolean> =>
  new Promise((resolve) => {
    const socket = connect({ host, port, timeout: PATIENCE_MS });
    const settle = (answer: boolean) => {
      socket.destroy();
      resolve(answer);
    };
    socket.once('connect', () => settle(true));
    socket.once('timeout', () => settle(false));
    socket.once('error', (error) => settle('code' in error && error.code === 'ECONNREFUSED'));
  });
