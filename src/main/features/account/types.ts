import type { AccountState, PreparationProgress } from '../../../shared/records/account.ts';
import type { WorkspaceGroup } from '../../ipc/caller.ts';
import type { DownloadOptions } from './account-client.ts';

/** The main process's only client of Ferlane's server. Nobody else ever sees the session token. */
export interface AccountService {
  status(): AccountState;
  /** A user is signed in and the server confirmed it lately. */
  isAuthenticated(): boolean;
  /** The same; a session that has run out, or was not confirmed lately (the computer slept), is checked first. */
  confirmSession(): Promise<boolean>;
  isOnline(): boolean;
  /** Checks the saved session; to be called again once the keychain is unlocked. */
  restore(): Promise<AccountState>;
  login(credentials: { email: string; password: string }): Promise<AccountState>;
  logout(): Promise<AccountState>;
  refresh(): Promise<AccountState>;
  /** A body that is JSON already is sent as it is. */
  generationRequest(
    action: string,
    body?: Record<string, unknown> | Buffer<ArrayBuffer>,
    options?: { signal?: AbortSignal },
  ): Promise<unknown>;
  reportUploadResult(body: Record<string, unknown>): Promise<void>;
  sendBugReport(body: Record<string, unknown>): Promise<unknown>;
  /** An authorised download: the raw response with its body unread. */
  authorizedGet(route: string, options?: DownloadOptions): Promise<Response>;
}

/** The login window, the way from sign-in to the workspace, and back when the session ends. */
export interface AccountWindows {
  /** Answers once the saved session has been checked, which may have begun already; what follows goes on by itself. */
  start(restored?: Promise<unknown>): Promise<void>;
  showLogin(): void;
  /** Receives every change of the account service. */
  changed(state: AccountState): void;
  /** The session has ended, or the program quits: the workspace's pages may still save what was being typed. */
  isClosing(): boolean;
  /** The program was asked for while it had no window. */
  activate(): Promise<void>;
  /** Already served to the pages, by a guard of their own. */
  handlers: WorkspaceGroup<'account'>;
}

/** What happens between sign-in and workspace; the error is a code of the login page's table. */
export type PrepareWorkspace = (options: {
  report(progress: PreparationProgress): void;
}) => Promise<{ ready: boolean; error?: string } | undefined>;
