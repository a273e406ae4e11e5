import type { AccountState } from '../../shared/records/account.ts';
import type { AccountService } from '../features/account/types.ts';

export interface Heartbeat {
  /** At the end of start-up. A saved session signs the user in before it, and sends none of its own. */
  start(): void;
  /** Nothing happens while the server is out of reach. */
  send(): void;
  /** Every sign-in sends one. */
  accountChanged(state: Pick<AccountState, 'authenticated'>): void;
}

/** Tells the server that the program is in use. */
export function createHeartbeat({
  isOnline,
  generationRequest,
}: Pick<AccountService, 'isOnline' | 'generationRequest'>): Heartbeat {
  let hasStarted = false;
  let wasSignedIn = false;
  const send = () => {
    if (!isOnline()) return;
    generationRequest('heartbeat', {}).catch((error) => {
      console.warn('[Ferlane usage] Heartbeat unavailable:', error.message);
    });
  };
  return {
    send,
    start: () => {
      hasStarted = true;
      send();
    },
    accountChanged: ({ authenticated }) => {
      if (hasStarted && authenticated && !wasSignedIn) send();
      wasSignedIn = authenticated;
    },
  };
}
