import type { AccountService } from '../features/account/types.ts';
import type { ServerRoutine } from './server-routine.ts';

const MINUTE_MS = 60_000;

interface Dependencies {
  account: Pick<AccountService, 'refresh'>;
  heartbeat: ServerRoutine;
  prices: ServerRoutine;
}

/** The main process's regular work; no timer keeps the program alive. */
export function startTimers({ account, heartbeat, prices }: Dependencies): void {
  setInterval(() => void account.refresh(), MINUTE_MS).unref();
  setInterval(prices.run, MINUTE_MS).unref();
  setInterval(heartbeat.run, 10 * MINUTE_MS).unref();
}
