import type { AccountState } from '../../shared/records/account.ts';
import { errorText } from '../../shared/values.ts';
import type { AccountService } from '../features/account/types.ts';

export interface ServerRoutine {
  /** At the end of start-up. A saved session signs the user in before it, and causes no run of its own. */
  start(): void;
  /** Nothing happens while the server is out of reach. */
  run(): void;
  /** Every sign-in causes a run. */
  accountChanged(state: Pick<AccountState, 'authenticated'>): void;
}

interface Dependencies extends Pick<AccountService, 'isOnline'> {
  ask(): Promise<unknown>;
  /** Begins the line that a failure leaves in the log. */
  warning: string;
}

/** Something that the server is asked or told again and again, in the background. */
export function createServerRoutine({ isOnline, ask, warning }: Dependencies): ServerRoutine {
  let hasStarted = false;
  let wasSignedIn = false;
  const run = () => {
    if (isOnline()) ask().catch((error: unknown) => console.warn(warning, errorText(error)));
  };
  return {
    run,
    start: () => {
      hasStarted = true;
      run();
    },
    accountChanged: ({ authenticated }) => {
      if (hasStarted && authenticated && !wasSignedIn) run();
      wasSignedIn = authenticated;
    },
  };
}
