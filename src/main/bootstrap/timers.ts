import type { AccountService } from '../features/account/types.ts';
import type { createUploadServices } from './upload-services.ts';

const UPLOADS_MS = 1000;
const STATISTICS_MS = 60_000;
const ACCOUNT_MS = 60_000;
const HEARTBEAT_MS = 600_000;

interface Dependencies {
  account: Pick<AccountService, 'refresh'>;
  uploads: ReturnType<typeof createUploadServices>;
  sendHeartbeat(): void;
}

/** The main process's regular work; no timer keeps the program alive. */
export function startTimers({ account, uploads, sendHeartbeat }: Dependencies): void {
  // It also moves planned uploads on whose time has come.
  setInterval(() => void uploads.queue.processUploadQueue(), UPLOADS_MS).unref();
  setInterval(() => void uploads.outcomes.flush(), STATISTICS_MS).unref();
  setInterval(() => void account.refresh(), ACCOUNT_MS).unref();
  setInterval(sendHeartbeat, HEARTBEAT_MS).unref();
}
