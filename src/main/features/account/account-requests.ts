/*
 * Connects the login page and the workspace page to the account service. Each handler is
 * registered under its name behind a check of the calling page, and the account states that the
 * service returns get the current language added before they go back.
 */
import type { Desktop } from '../../../desktop/types.ts';
import type { AccountPage, loginBridge } from '../../../shared/bridge/login.ts';
import type { Handlers } from '../../../shared/bridge/method.ts';
import type { AccountState, AccountStatus } from '../../../shared/records/account.ts';
import { type Caller, isFromPage, type WorkspaceGroup } from '../../ipc/caller.ts';
import { pageUrl } from '../../windows/small-window.ts';
import type { AccountService } from './types.ts';

interface Dependencies extends Pick<Desktop, 'messages' | 'opener'> {
  appRoot: string;
  origin: string;
  service: AccountService;
  getLanguage(): string;
  status(): AccountStatus;
  retryDictionaries(): Promise<void>;
}

/**
 * Pages name one of these keys and never send an address of their own.
 */
const accountPages: Record<AccountPage, string> = {
  register: '/account-2/?ferlane_register=1#register',
  forgot: '/account-2/?ferlane_view=forgot',
  verify: '/account-2/',
};

/** Serves the login page and the workspace page, signed in or not, and nobody else. */
export function serveAccountRequests(dependencies: Dependencies): WorkspaceGroup<'account'> {
  const { messages, opener, appRoot, origin, service, getLanguage, status } = dependencies;
  const loginPage = pageUrl(appRoot, 'account');
  const workspacePage = pageUrl(appRoot, '');
  // An empty language becomes en.
  const withLanguage = (state: AccountState): AccountStatus => ({ ...state, language: getLanguage() || 'en' });
  const logout = async () => withLanguage(await service.logout());
  const openAccountPage = (destination: AccountPage) =>
    opener.openExternal(new URL(accountPages[destination], origin).href);

  const login: Handlers<(typeof loginBridge)['login'], Caller> = {
    status,
    login: async (caller, credentials) => {
      // Stricter than the check at registration, which also admits the workspace page: credentials
      // are taken from the login page alone.
      if (caller.url !== loginPage) throw new Error('Use the login window.');
      return withLanguage(await service.login(credentials));
    },
    website: (_caller, destination) => {
      // Looks at own keys only, so an inherited name such as toString is refused too.
      if (!Object.hasOwn(accountPages, destination)) throw new Error('Invalid account link.');
      return openAccountPage(destination);
    },
    retry: async () => withLanguage(await service.restore()),
    logout,
    retryDictionaries: () => {
      // Not awaited: the page gets true at once, and a failure shows up only in the log.
      dependencies.retryDictionaries().catch((error) => console.warn('Unable to retry:', error.message));
      return true;
    },
  };
  const workspace: WorkspaceGroup<'account'> = {
    getAccountStatus: status,
    refreshAccount: async () => withLanguage(await service.refresh()),
    logoutAccount: logout,
    manageAccount: () => openAccountPage('verify'),
  };

  // Both groups share one set of names, so a name used in both would keep only the workspace
  // handler.
  for (const [name, handler] of Object.entries({ ...login, ...workspace })) {
    const answer = handler as (caller: Caller, ...args: unknown[]) => unknown;
    messages.handle(name, (caller, ...args) => {
      // The check runs before the handler, so a refused call has no effect on the account.
      if (!isFromPage(caller, loginPage) && !isFromPage(caller, workspacePage))
        throw new Error('Invalid account request.');
      return answer(caller, ...args);
    });
  }
  return workspace;
}
