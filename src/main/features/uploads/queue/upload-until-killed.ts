/** A program that the tests kill while it uploads. It tells every step, and goes on where the last one was killed. */
import { createTransports } from '../../../integrations/transports/transfers.ts';
import { AssetDatabase } from '../../../persistence/asset-database.ts';
import { createTestQueue } from './queue.fixture.ts';

const [libraryFile = '', login = '{}'] = process.argv.slice(2);
const library = new AssetDatabase(libraryFile);
library.resetInterruptedUploadJobs();
const queue = createTestQueue(() => library, {
  ...createTransports(),
  uploadCredentialsForAgency: async () => JSON.parse(login),
  uploadLog: (_level, event) => void process.stdout.write(`${event}\n`),
});
setInterval(() => {
  if (library.getRetainedUploadSourcePaths().length === 0) process.stdout.write('all.sent\n');
  void queue.processUploadQueue();
}, 50);
