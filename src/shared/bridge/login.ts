/*
 * Declares what the login page can request and listen to, as one list from which its typed object
 * is derived. At run time an entry holds only its kind; the signatures serve the compiler.
 * Requests reach the page as promises.
 */
import type { AccountStatus } from '../records/account.ts';
import { type PageBridge, request, subscription } from './method.ts';

export type AccountPage = 'register' | 'forgot' | 'verify';

/** Everything the login page can ask of the main process. */
export const loginBridge = {
  login: {
    status: request<() => AccountStatus>(),
    login: request<(credentials: { email: string; password: string }) => AccountStatus>(),
    website: request<(destination: AccountPage) => unknown>(),
    retry: request<() => AccountStatus>(),
    logout: request<() => AccountStatus>(),
    retryDictionaries: request<() => true>(),
    onChange: subscription<(status: AccountStatus) => void>(),
  },
};

/** The page's `ferlaneAccount` object. */
export type LoginApi = PageBridge<typeof loginBridge>;
