/*
 * Decides from the account's state and a few flags whether the user sees the login window or the
 * workspace. Account changes go to changed, which starts the preparation when a signed-in user has
 * no workspace yet, and locks when the session behind an open one ends. While isLoading is set it
 * starts neither, so the step that set the flag must also take it back. isLoading begins as true,
 * so start must run before any change can open something. The stage and detail kept here are added
 * to each status that goes to the pages.
 */
import { setImmediate as nextTurn } from 'node:timers/promises';
import type { Desktop, DesktopWindow } from '../../../desktop/types.ts';
import type { AccountState, AccountStatus, LoginStage } from '../../../shared/records/account.ts';
import { errorText } from '../../../shared/values.ts';
import { createPageMessages } from '../../ipc/page-messages.ts';
import { closeWindows } from '../../windows/close-windows.ts';
import { openSmallWindow } from '../../windows/small-window.ts';
import { serveAccountRequests } from './account-requests.ts';
import type { AccountService, AccountWindows, PrepareWorkspace } from './types.ts';

type Detail = NonNullable<AccountStatus['detail']> | null;

interface Dependencies extends Pick<Desktop, 'app' | 'windows' | 'messages' | 'opener'> {
  appRoot: string;
  /** Where the account's web pages are, for example "https://ferlane.example". */
  origin: string;
  service: AccountService;
  openWorkspace(): void;
  prepareWorkspace: PrepareWorkspace;
  /** Stops what must not go on without a signed-in user. */
  onLock(): unknown;
  getLanguage(): string;
}

/**
 * Stands between the user and the workspace: signs in, prepares the workspace while showing its progress,
 * opens it, and comes back when the session ends.
 */
export function createAccountWindows(dependencies: Dependencies): AccountWindows {
  const { app, windows, service, openWorkspace, prepareWorkspace, onLock, getLanguage } = dependencies;
  const pages = createPageMessages(windows);
  let loginWindow: DesktopWindow | null = null;
  /** The workspace has been opened for the signed-in user. */
  let isUnlocked = false;
  let isLocking = false;
  /** The program starts, or the login window shows its start-up view; account changes decide nothing meanwhile. */
  let isLoading = true;
  let isPreparing = false;
  let isQuitting = false;
  let stage: LoginStage = 'session';
  let detail: Detail = null;
  let activation: Promise<void> | null = null;

  app.on('before-quit', () => {
    isQuitting = true;
  });

  const enter = (next: LoginStage, nextDetail: Detail = null) => {
    stage = next;
    detail = nextDetail;
  };
  const withStage = (state: AccountState): AccountStatus => ({
    ...state,
    loading: isLoading,
    stage,
    detail,
    language: getLanguage() || 'en',
  });
  const tellPages = (state = service.status()) => {
    const status = withStage(state);
    pages.toAll('onAccountChanged', status);
    loginWindow?.send('onChange', status);
  };

  const showLogin = () => {
    loginWindow ??= createLoginWindow();
    loginWindow.show();
    loginWindow.focus();
  };

  const createLoginWindow = () => {
    const window = openSmallWindow(dependencies, {
      page: 'account',
      preload: 'preload-login.js',
      height: 680,
      title: isLoading ? 'Ferlane — Loading…' : 'Ferlane — Log in',
    });
    window.on('closed', () => {
      // Forgotten before it was destroyed: the workspace has taken its place.
      if (loginWindow !== window) return;
      loginWindow = null;
      // While nothing is unlocked there is no workspace to go back to, so closing the login window
      // ends the program.
      if (!isUnlocked) app.quit();
    });
    return window;
  };

  const changed = (state: AccountState) => {
    // A session that ends now must not open another window.
    if (isQuitting) return;
    // A failed preparation leaves isLoading true. Without this step a sign-out would stay in the
    // failed stage, and the next sign-in would start no preparation.
    if (stage === 'dictionaries-failed' && !state.authenticated) {
      isLoading = false;
      enter('session');
    }
    // Both calls set their flags before their first await, so a second change that follows at once
    // starts nothing twice.
    if (!isLoading && !isPreparing && state.authenticated && !isUnlocked) void prepareThenOpen();
    else if (!isLoading && !state.authenticated && isUnlocked) void lock();
    tellPages(state);
  };

  const lock = async () => {
    isUnlocked = false;
    isLocking = true;
    onLock();
    // The login window comes before the others are closed, so that there is no moment without a
    // window.
    showLogin();
    for (const window of windows.all()) if (window.isFerlaneWorker) window.destroy();
    await closeWindows(windows.all().filter((window) => window !== loginWindow));
    // Keeps isClosing true for one more turn of the event loop after the windows have closed.
    await nextTurn();
    isLocking = false;
  };

  const prepareThenOpen = async () => {
    isPreparing = true;
    isLoading = true;
    enter('dictionaries');
    tellPages();
    const outcome = await prepare();
    // The download may have taken longer than the server's last confirmation counts.
    const isSignedIn = await service.confirmSession();
    isPreparing = false;
    if (isQuitting) return;
    if (!isSignedIn) {
      isLoading = false;
      enter('session');
      changed(service.status());
    } else if (outcome?.ready === false) {
      // isLoading stays true here, so further changes of a signed-in account do not repeat the
      // preparation by themselves; retryDictionaries does. An outcome of undefined counts as
      // ready.
      enter('dictionaries-failed', { error: outcome.error || 'error' });
      tellPages();
    } else {
      isLoading = false;
      enter('session');
      if (!isUnlocked) unlock();
    }
  };

  const prepare: () => ReturnType<PrepareWorkspace> = async () => {
    try {
      return await prepareWorkspace({
        report: (progress) => {
          detail = progress;
          tellPages();
        },
      });
    } catch (error) {
      console.warn('Workspace preparation failed:', errorText(error));
      // A throw becomes the same answer as a reported failure, so prepareThenOpen still reaches
      // the line that clears isPreparing.
      return { ready: false, error: 'error' };
    }
  };

  const unlock = () => {
    isUnlocked = true;
    openWorkspace();
    const window = loginWindow;
    loginWindow = null;
    window?.destroy();
  };

  const decideOnActivation = async () => {
    const isSignedIn = await service.confirmSession();
    if (isSignedIn && isUnlocked) {
      openWorkspace();
      return;
    }
    // Locks if the session ended behind an open workspace, or starts the preparation if a
    // signed-in user has none yet. During loading it just tells the pages.
    changed(service.status());
    showLogin();
    void service.refresh();
  };

  const handlers = serveAccountRequests({
    ...dependencies,
    status: () => withStage(service.status()),
    retryDictionaries: async () => {
      const hasFailed = () => stage === 'dictionaries-failed' && !isPreparing;
      // Asked again because confirmSession takes time: two quick clicks both pass the first check,
      // the first one then moves the stage to 'dictionaries', and the second stops here.
      if (hasFailed() && (await service.confirmSession()) && hasFailed()) void prepareThenOpen();
    },
  });

  return {
    handlers,
    isClosing: () => isLocking || isQuitting,
    showLogin,
    changed,
    start: async (restored = service.restore()) => {
      isLoading = true;
      enter('session');
      showLogin();
      await restored.catch((error) => console.warn('Unable to restore the session:', error.message));
      // The user may have read long about an update meanwhile.
      await service.confirmSession();
      isLoading = false;
      // Changes during the restore were only passed on to the pages; this call acts on the result.
      changed(service.status());
    },
    activate: () => {
      // Requests that come while one is being decided share its promise, so they do not open the
      // workspace twice.
      activation ??= decideOnActivation().finally(() => {
        activation = null;
      });
      return activation;
    },
  };
}
