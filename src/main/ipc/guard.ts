import { pathToFileURL } from 'node:url';
import type { DesktopMessages } from '../../desktop/types.ts';
import { type WorkspaceHandlers, workspaceBridge } from '../../shared/bridge/workspace.ts';
import { errorText } from '../../shared/values.ts';
import type { AccountService } from '../features/account/types.ts';
import { type Caller, isFromPage } from './caller.ts';

interface Dependencies {
  messages: DesktopMessages;
  /** The file of the workspace page. */
  workspacePage: string;
  account: Pick<AccountService, 'isAuthenticated' | 'confirmSession'>;
  onHandlerError?(error: unknown, name: string): void;
}

/** The account group is served signed in or not, with a guard of its own. */
export type GuardedHandlers = Omit<WorkspaceHandlers<Caller>, 'account'>;

type Handler = (caller: Caller, ...args: unknown[]) => unknown;

/**
 * The one place where the workspace page's requests are let in: only from the main frame of that page
 * (the detached inspector is the same page), and only while a user is signed in.
 */
export function serveWorkspace(dependencies: Dependencies, handlers: GuardedHandlers): void {
  const { messages } = dependencies;
  const isAdmitted = createAdmission(dependencies);
  for (const [group, methods] of Object.entries(workspaceBridge)) {
    if (group === 'account') continue;
    const served = handlers[group as keyof GuardedHandlers] as unknown as Record<string, Handler>;
    for (const [name, { kind }] of Object.entries(methods)) {
      const handler = served[name];
      if (kind === 'subscription' || !handler) continue;
      if (kind === 'notice') {
        messages.on(name, async (caller, ...args) => {
          try {
            if (await isAdmitted(caller)) await handler(caller, ...args);
          } catch (error) {
            console.warn(`Unable to follow the page's "${name}":`, errorText(error));
          }
        });
      } else {
        messages.handle(name, async (caller, ...args) => {
          if (!(await isAdmitted(caller))) throw new Error('Log in to use Ferlane.');
          return observed(name, () => handler(caller, ...args));
        });
      }
    }
  }

  async function observed(name: string, run: () => unknown): Promise<unknown> {
    try {
      return await run();
    } catch (error) {
      try {
        dependencies.onHandlerError?.(error, name);
      } catch {
        // The caller sees the handler's own error, whatever its observer does.
      }
      throw error;
    }
  }
}

function createAdmission({ workspacePage, account }: Dependencies): (caller: Caller) => boolean | Promise<boolean> {
  const trusted = pathToFileURL(workspacePage).href;
  return (caller) => {
    if (!isFromPage(caller, trusted)) return false;
    return account.isAuthenticated() || account.confirmSession().then(account.isAuthenticated);
  };
}
