/*
 * Answers the settings calls of a page: the app's version, the agency inclusion and single
 * preferences, the latter two kept in the library. The database is asked for again on each call,
 * because the library may open after the handlers are made; until then reads give null. A saved
 * preference then goes through reactTo, which passes a few keys on to the language callback, the
 * upload log or the pages.
 */
import type { UploadLog } from '../../diagnostics/upload-diagnostics.ts';
import type { WorkspaceGroup } from '../../ipc/caller.ts';
import type { PageMessages } from '../../ipc/page-messages.ts';
import type { GetDatabase } from '../../persistence/operations.ts';

interface Dependencies {
  messages: PageMessages;
  getDatabase: GetDatabase;
  uploadLog: UploadLog;
  onLanguageChanged(language: string): void;
  getAppVersion(): string;
}

export function createSettingsHandlers(dependencies: Dependencies): WorkspaceGroup<'settings'> {
  const { getDatabase, getAppVersion } = dependencies;
  return {
    getAppVersion: () => getAppVersion(),
    getAgencyInclusion: () => getDatabase()?.getAgencyInclusion() ?? null,
    saveAgencyInclusion: (_caller, preferences) => getDatabase()?.saveAgencyInclusion(preferences) ?? false,
    getAppPreference: (_caller, key) => (isPreferenceKey(key) ? (getDatabase()?.getPreference(key) ?? null) : null),
    saveAppPreference: (_caller, key, value) => {
      // A refused key stops here, before anything is stored or announced.
      if (!isPreferenceKey(key)) return false;
      // Without an open library nothing is stored, yet the reactions still run and the answer is
      // true.
      getDatabase()?.savePreference(key, value);
      reactTo(key, value, dependencies);
      return true;
    },
  };
}

function isPreferenceKey(key: unknown): key is string {
  // The key comes from a page, so its type is checked at run time too; 100 characters pass, 101 do
  // not.
  return typeof key === 'string' && /^[A-Za-z0-9._-]{1,100}$/.test(key);
}

/** Three preferences concern more than the page that saved them. */
function reactTo(key: string, value: unknown, { messages, uploadLog, onLanguageChanged }: Dependencies): void {
  if (key === 'ui.language') onLanguageChanged(String(value));
  if (key === 'uploads.settings') uploadLog('info', 'settings.saved', uploadSettingsDetails(value));
  if (key === 'toReviseAssetPaths' && Array.isArray(value)) {
    messages.toAll(
      'onToReviseUpdated',
      value.filter((path) => typeof path === 'string'),
    );
  }
}

/**
 * Picks named fields, so others in the saved value stay out of the log, and converts loose ones:
 * '3' is logged as 3, and 1 for retryFailed as true.
 */
function uploadSettingsDetails(value: unknown): Record<string, unknown> {
  const settings: Record<string, unknown> = typeof value === 'object' && value !== null ? { ...value } : {};
  return {
    maxConcurrent: Number(settings.maxConcurrent),
    maxPerAgency: Number(settings.maxPerAgency),
    speedLimitMbps: Number(settings.speedLimitMbps),
    retryFailed: Boolean(settings.retryFailed),
    notifyComplete: Boolean(settings.notifyComplete),
    priorityCriteria: settings.priorityCriteria ?? [],
    agencyOrder: settings.agencyOrder ?? [],
  };
}
