import type { AccountService } from '../features/account/types.ts';

const ACCOUNT_MS = 60_000;
const HEARTBEAT_MS = 600_000;

interface Dependencies {
  account: Pick<AccountService, 'refresh'>;
  sendHeartbeat(): void;
}

/** The main process's regular work; no timer keeps the program alive. */
export function startTimers({ account, sendHeartbeat }: Dependencies): void {
  setInterval(() => void account.refresh(), ACCOUNT_MS).unref();
  setInterval(sendHeartbeat, HEARTBEAT_MS).unref();
}
