import { serveTransfers } from './serve-transfers.ts';
import { createTransfers } from './transfers.ts';

serveTransfers(createTransfers());
