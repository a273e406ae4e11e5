/*
 * Sets up the repeating work of the running program. An interval first fires after its full
 * period, so whatever is due at once has to be started by the caller.
 */
import type { AccountService } from '../features/account/types.ts';
import type { ServerRoutine } from './server-routine.ts';
import type { createUploadServices } from './upload-services.ts';

const SECOND_MS = 1000;
const MINUTE_MS = 60 * SECOND_MS;

interface Dependencies {
  uploads: ReturnType<typeof createUploadServices>;
  account: Pick<AccountService, 'refresh'>;
  heartbeat: ServerRoutine;
  prices: ServerRoutine;
}

/** The main process's regular work; no timer keeps the program alive. */
export function startTimers({ account, heartbeat, prices, uploads }: Dependencies): void {
  // A tick does not wait for the one before, so calls may overlap when a pass takes over a second.
  setInterval(() => void uploads.queue.processUploadQueue(), SECOND_MS).unref();
  setInterval(() => void uploads.outcomes.flush(), MINUTE_MS).unref();
  setInterval(() => void account.refresh(), MINUTE_MS).unref();
  setInterval(prices.run, MINUTE_MS).unref();
  setInterval(heartbeat.run, 10 * MINUTE_MS).unref();
}
