/*
 * Makes the main process's services, joins them to each other, and registers their handlers for
 * the workspace page. They share one `database` variable, which is null until the caller passes an
 * opened library to `setDatabase`; services read it through `getDatabase` and must cope with null.
 * Some services need one another, so the earlier one gets an arrow function naming a constant
 * declared later. Such a function must not be called before that constant is assigned, which makes
 * the order of the declarations part of the contract.
 */
import { dirname, join } from 'node:path';
import type { Desktop } from '../../desktop/types.ts';
import { DICTIONARY_PUBLIC_KEY_PEM, ferlaneServer } from '../configuration.ts';
import { createBugReportHandlers } from '../diagnostics/bug-reports.ts';
import { createDiskFullNotifier } from '../diagnostics/disk-full.ts';
import { installConsoleRedaction } from '../diagnostics/redaction.ts';
import { createUploadDiagnostics } from '../diagnostics/upload-diagnostics.ts';
import { resolveDictionaryPaths } from '../dictionaries/dictionary-paths.ts';
import { createDictionaryStore } from '../dictionaries/dictionary-store.ts';
import { createDictionarySync } from '../dictionaries/dictionary-sync.ts';
import { createAccountService } from '../features/account/account-service.ts';
import { createAccountWindows } from '../features/account/account-windows.ts';
import { createAgencyConnections } from '../features/agencies/agency-connections.ts';
import { createExportHandlers } from '../features/exports/csv-exports.ts';
import { createGenerationService } from '../features/generation/generation-service.ts';
import { createInsightsHandlers } from '../features/insights/insights-handlers.ts';
import { createKeywordHandlers } from '../features/keywords/keyword-handlers.ts';
import { createPreferences } from '../features/settings/preferences.ts';
import { createSettingsHandlers } from '../features/settings/settings-handlers.ts';
import { createSilentCopies } from '../features/uploads/silent-copies.ts';
import { createInsightsReader } from '../integrations/insights/insights-reader.ts';
import { createConnect } from '../integrations/transports/connect.ts';
import { serveWorkspace } from '../ipc/guard.ts';
import { createPageMessages } from '../ipc/page-messages.ts';
import type { Library } from '../persistence/operations.ts';
import { freeMegabytes } from '../platform/free-space.ts';
import { createSecureStorage } from '../security/secure-storage.ts';
import { currentLanguage, translate } from '../translation/translate.ts';
import { updateSource } from '../updates/update-config.ts';
import { createUpdateGate } from '../updates/update-gate.ts';
import { createUpdateService } from '../updates/update-service.ts';
import { installMenus } from '../windows/menus.ts';
import { createQuitHandlers } from '../windows/quit.ts';
import { createSavesNotice } from '../windows/saves-notice.ts';
import { createUnsavedQuestion } from '../windows/unsaved-question.ts';
import { createWindows } from '../windows/workspace-windows.ts';
import { createKeywordServices } from './keyword-services.ts';
import { createMediaServices } from './media-services.ts';
import { createPortalServices } from './portal-services.ts';
import { createPrepareWorkspace } from './prepare-workspace.ts';
import { createServerRoutine } from './server-routine.ts';
import { createUploadServices } from './upload-services.ts';

/**
 * Derived from what the function returns, so a member added there is typed for the callers as
 * well.
 */
export type Services = ReturnType<typeof createServices>;

/**
 * Makes every service once, in order, before the first window. None of them opens the library, a window or a
 * connection here; what comes later is handed out as a function that is asked at the time.
 */
export function createServices(desktop: Desktop, userData: string, isShuttingDown: () => boolean) {
  const { app, dialogs, windows, menu } = desktop;
  const appRoot = app.appRoot();
  const databasePath = join(userData, 'ferlane.sqlite');
  const messages = createPageMessages(windows);
  // Held in this closure and replaced by `setDatabase` below. A service that kept the value
  // instead of asking `getDatabase` would stay with null or with a closed library.
  let database: Library | null = null;
  const getDatabase = () => database;
  const getLanguage = () => currentLanguage(getDatabase);
  const translateDialog = (text: string) => translate(text, getLanguage());
  // The default is worked out at each call. The settings handlers receive this function as
  // `onLanguageChanged`, so a language passed there takes the place of the stored one.
  const showMenus = (language = getLanguage()) => installMenus({ menu, windows, messages, language });

  const secureStorage = createSecureStorage(app, desktop.secureStorage);
  const account = createAccountService({
    ...secureStorage,
    origin: ferlaneServer(app.isPackaged()),
    sessionPath: join(userData, 'ferlane-session.enc'),
    // The three names are declared further down, so a change reported while the account service is
    // still being made would throw. The windows hear of it first; if they throw, neither routine
    // is told.
    onChange: (state) => {
      accountWindows.changed(state);
      heartbeat.accountChanged(state);
      prices.accountChanged(state);
    },
  });
  // The spread supplies `isOnline`; offline, `ask` is not called. A failed request ends as a
  // warning in the log and does not reach the caller.
  const heartbeat = createServerRoutine({
    ...account,
    ask: () => account.generationRequest('heartbeat'),
    warning: '[Ferlane usage] Heartbeat unavailable:',
  });
  installConsoleRedaction();
  const diagnostics = createUploadDiagnostics({
    // Gives null while no library is open. The inner functions check again, because the library
    // may have been closed since the store was fetched.
    getStore: () =>
      database && {
        record: (entry) => database?.recordUploadFailure(entry, 10),
        list: () => database?.getUploadFailures(3) ?? [],
      },
  });
  // The settings file's path is known already, but the library is not open yet, so it is passed as
  // a getter.
  const preferences = createPreferences(join(userData, 'ferlane-settings.json'), getDatabase);
  const media = createMediaServices({
    desktop,
    userData,
    messages,
    preferences,
    getDatabase,
    getLanguage,
    translate: translateDialog,
    isShuttingDown,
  });
  const generation = createGenerationService({
    userData,
    messages,
    getDatabase,
    request: account.generationRequest,
    // Turns the account's id into text, 42 into '42'. Without the check, having no account would
    // give the text 'undefined' instead of null.
    getAccountId: () => {
      const id = account.status().account?.account_id;
      return id === undefined ? null : String(id);
    },
    getCachedMediaPreview: media.previews.getCachedMediaPreview,
    locateFfmpeg: media.locateFfmpeg,
    fileAt: media.assets.fileAt,
    holdFile: media.assets.runOn,
  });
  // Comes after `generation` because `ask` takes its function directly, not through an arrow that
  // would look it up later.
  const prices = createServerRoutine({
    ...account,
    ask: generation.refreshGenerationPricing,
    warning: '[AI pricing] Could not refresh prices:',
  });
  const silentCopies = createSilentCopies({
    folder: join(userData, 'silent-upload-copies'),
    getDatabase,
    locateFfmpeg: media.locateFfmpeg,
  });
  const { portals, restoreBatches } = createPortalServices(desktop, messages, getDatabase);
  // `handlers` is split off for the workspace page; the rest, `connections`, goes to the upload
  // services below.
  const { handlers: agencies, ...connections } = createAgencyConnections({
    ...secureStorage,
    connect: createConnect(),
    portals,
    userData,
    getDatabase,
    uploadLog: diagnostics.uploadLog,
    hideLogin: diagnostics.hideLogin,
    // Uploads are built from these connections, and the connections ask the upload queue in turn.
    // The arrows here and in `whenConnected` close that circle, since `uploads` does not exist
    // yet.
    isUploadingTo: (agency) => uploads.queue.isUploadingTo(agency),
    whenConnected: () => uploads.queue.tryAtOnce(),
  });
  const workspace = createWindows({
    ...desktop,
    messages,
    appRoot,
    // The same lock that the account windows apply through `onLock`, so both ways lead to one
    // method of the queue.
    interruptUploads: () => uploads.queue.lockForAccount(),
    now: media.assets.now,
  });

  const store = createDictionaryStore({ directory: join(userData, 'dictionaries') });
  // The environment's key counts only when the program is not packaged. A packaged one, or one
  // without the variable, uses the built-in key.
  const publicKey = (!app.isPackaged() && process.env.FERLANE_DICTIONARY_PUBLIC_KEY) || DICTIONARY_PUBLIC_KEY_PEM;
  // Resolved anew at each call: `prepareWorkspace` asks before and after a sync, and the sync may
  // have installed files in between.
  const dictionaryPaths = () => resolveDictionaryPaths({ store, appRoot, packaged: app.isPackaged() });
  const keywords = createKeywordServices({
    userData,
    appRoot,
    getPaths: dictionaryPaths,
    onCacheProgress: (status) => messages.toAll('onKeywordEmbeddingCacheProgress', status),
  });
  // The workspace waits for the sync only if the model, the analytics file or the embeddings seed
  // is missing. Otherwise the sync goes on in the background, and whatever changed is taken over
  // through `refreshSuggestionServices`.
  const prepareWorkspace = createPrepareWorkspace({
    sync: createDictionarySync({ store, request: account.authorizedGet, publicKey }),
    dictionaryPaths,
    refreshSuggestionServices: keywords.refreshSuggestionServices,
  });
  // `createWindow` and `prepareWorkspace` are passed as values and so must exist by now, while the
  // upload queue is still reached through an arrow.
  const accountWindows = createAccountWindows({
    ...desktop,
    appRoot,
    origin: ferlaneServer(app.isPackaged()),
    service: account,
    openWorkspace: workspace.createWindow,
    prepareWorkspace,
    onLock: () => uploads.queue.lockForAccount(),
    getLanguage,
  });
  const updateGate = createUpdateGate({
    ...desktop,
    appRoot,
    getLanguage,
    service: createUpdateService({
      ...updateSource({ isPackaged: app.isPackaged(), version: app.version() }),
      directory: join(userData, 'updates'),
      opener: desktop.opener,
      quit: app.quit,
    }),
  });
  // The library lies directly in `userData`, so this measures the disk that holds that folder.
  const getFreeMegabytes = () => freeMegabytes(dirname(databasePath));
  // One notifier serves both the uploads, as `noteTrouble`, and the page handlers, as
  // `onHandlerError`.
  const notifyDiskFull = createDiskFullNotifier({
    showMessage: (message, detail) => dialogs.messageBox({ type: 'warning', message, detail, buttons: ['OK'] }),
    getFreeMegabytes,
    translate: translateDialog,
  });
  // From here on the arrows above that name `uploads` can be called.
  const uploads = createUploadServices({
    ...diagnostics,
    noteTrouble: notifyDiskFull,
    connections,
    portals,
    appRoot,
    messages,
    getDatabase,
    account,
    media,
    silentCopies,
    getGettyKeywordLibrary: keywords.getGettyKeywordLibrary,
  });

  // Comes after the services whose handlers it takes. The `isAuthenticated` written after the
  // spread replaces the account's own: it also answers true while the account windows are closing,
  // even if the account is already signed out. In the handlers, `media.handlers` is spread first,
  // so a later group of the same name would replace one of its groups.
  serveWorkspace(
    {
      messages: desktop.messages,
      workspacePage: workspace.page,
      account: { ...account, isAuthenticated: () => account.isAuthenticated() || accountWindows.isClosing() },
      onHandlerError: notifyDiskFull,
    },
    {
      ...media.handlers,
      application: createQuitHandlers({
        app,
        dialogs,
        // Generation under way or a single pending upload is enough to count as busy. Both are
        // looked up when the question is asked.
        isBusy: () => generation.isGenerating() || uploads.queue.pendingUploads().length > 0,
        translate: translateDialog,
      }),
      windows: workspace.handlers,
      generation: generation.handlers,
      settings: createSettingsHandlers({
        messages,
        getDatabase,
        uploadLog: diagnostics.uploadLog,
        onLanguageChanged: showMenus,
        getAppVersion: app.version,
      }),
      uploads: uploads.queue.handlers,
      agencies,
      exports: createExportHandlers({
        dialogs,
        // The folder is asked for when it is needed, not while the services are being made; the
        // same goes for `appData` below.
        temporaryFolder: () => app.folder('temp'),
        translate: translateDialog,
      }),
      insights: createInsightsHandlers({
        appData: () => app.folder('appData'),
        getDatabase,
        reader: createInsightsReader(appRoot),
        tellStatuses: media.assets.tellStatuses,
      }),
      keywords: createKeywordHandlers(keywords),
      diagnostics: createBugReportHandlers({
        getVersion: app.version,
        getLanguage,
        getRecentFailedUploadDiagnostics: diagnostics.getRecentFailedUploadDiagnostics,
        sendBugReport: account.sendBugReport,
      }),
    },
  );

  // Nothing above starts `heartbeat` or `prices`. Until the caller calls their `start()`, a
  // sign-in is merely noted and causes no run.
  return {
    databasePath,
    getDatabase,
    // Changes the variable and nothing else: it neither closes the former library nor restores the
    // Getty batches. `restoreBatches` is a step of its own, and later batch changes are saved only
    // while a library is set here.
    setDatabase: (opened: Library | null) => {
      database = opened;
    },
    getLanguage,
    showMenus,
    secureStorage,
    account,
    accountWindows,
    updateGate,
    preferences,
    media,
    silentCopies,
    restoreBatches,
    keywords,
    uploads,
    heartbeat,
    prices,
    settleUnsaved: createUnsavedQuestion({ ...media.assets, dialogs, getFreeMegabytes, translate: translateDialog }),
    tellOfSaves: createSavesNotice(media.assets.busyFiles, dialogs, translateDialog),
    uploadLog: diagnostics.uploadLog,
  };
}
