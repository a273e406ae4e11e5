/*
 * Serves the transfers from the moment that it is loaded.
 */
import { serveTransfers } from './serve-transfers.ts';

serveTransfers();
