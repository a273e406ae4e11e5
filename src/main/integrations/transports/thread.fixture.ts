/** The thread of the transfers as the tests run it. */
import { workerData } from 'node:worker_threads';
import { testClients } from './clients.fixture.ts';
import { serveTransfers } from './serve-transfers.ts';

serveTransfers(testClients(workerData));
