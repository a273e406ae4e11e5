import { existsSync } from 'node:fs';
import { unlink } from 'node:fs/promises';
import { join } from 'node:path';
import type { Desktop } from '../../desktop/types.ts';
import { AssetDatabase } from '../persistence/asset-database.ts';
import { FOLDER_LISTS } from '../persistence/methods/settings-migration.ts';
import type { Library } from '../persistence/operations.ts';
import { getReadyToStart } from '../platform/start-program.ts';
import { createWorkerClient } from '../platform/worker-client.ts';
import { migrateLegacyCredentials } from '../security/legacy-credentials.ts';
import { createLegacyReader } from '../security/legacy-reader.ts';
import type { Services } from './services.ts';
import { startTimers } from './timers.ts';

const CHECKPOINT = 'src/main/persistence/database/checkpoint.worker.js';

interface Dependencies {
  desktop: Desktop;
  services: Services;
  userData: string;
  isShuttingDown(): boolean;
  /** From now on a second launch brings a window forward. */
  ready(): void;
}

/** From "the platform is ready" to "the user can sign in"; a quit on the way ends it where it is. */
export async function startUp({ desktop, services, userData, isShuttingDown, ready }: Dependencies): Promise<void> {
  const { app } = desktop;
  const { accountWindows, heartbeat, media, prices } = services;
  getReadyToStart();
  const openAiKeys = ['openai-api-key.enc', 'openai-api-key.enc.legacy-encrypted-backup'];
  deleteObsolete(userData, openAiKeys, 'Could not remove the obsolete OpenAI key file:');
  await migrateCredentials(services, userData);
  if (isShuttingDown()) return;
  const adobePasswords = ['adobe-stock-browser-credentials.enc'];
  deleteObsolete(userData, adobePasswords, 'Could not remove obsolete Adobe browser password file:');
  if (process.platform === 'darwin') app.setDockIcon(join(app.appRoot(), 'Icons/ferlane.png'));

  const library = openLibrary(services.databasePath, app.appRoot());
  services.setDatabase(library);
  await media.assets.settleInterruptedMoves();
  void media.assets.finishInterruptedWrites();
  if (isShuttingDown()) return;
  // Both servers are asked at the same time: silence is waited for only once.
  const restored = services.account.restore();
  // Whoever starts the login window hears of it.
  restored.catch(() => {});
  const { blocked } = await services.updateGate.run();
  if (blocked || isShuttingDown()) return;

  services.restoreBatches(library);
  restoreUploads(library, services);
  library.migrateSettings(services.preferences.getSettings());
  restoreFolderLists(services.preferences.getSettings(), library);
  services.showMenus();
  services.keywords.start();
  const started = accountWindows.start(restored);
  // Not before: between the update window and the login window there is none, and that is no reason to quit.
  app.on('window-all-closed', () => {
    if (process.platform !== 'darwin') app.quit();
  });
  await started;
  if (isShuttingDown()) return;

  ready();
  heartbeat.start();
  prices.start();
  startTimers(services);
  void services.silentCopies.cleanupUnusedSilentVideoCopies();
  void services.uploads.queue.processUploadQueue();
  app.on('activate', () => {
    if (desktop.windows.all().every(({ isFerlaneWorker }) => isFerlaneWorker)) void accountWindows.activate();
  });
}

/** The queue goes on as it was: paused by the user, or waiting for the internet. */
function restoreUploads(library: Library, { uploads, uploadLog }: Services): void {
  const paused = library.getPreference('uploads.paused') === true;
  const outageSince = library.getPreference('uploads.network-outage-since');
  uploads.queue.restoreState(paused, typeof outageSince === 'string' ? outageSince : null);
  const interruptedJobsRecovered = library.resetInterruptedUploadJobs();
  uploadLog('info', 'queue.initialized', { paused, interruptedJobsRecovered });
}

/** A new installation starts with every agency switched off. */
function openLibrary(path: string, appRoot: string): Library {
  const isNew = !existsSync(path);
  const checkpoint = createWorkerClient<string, void>(join(appRoot, CHECKPOINT));
  const library = new AssetDatabase(path, checkpoint);
  if (isNew) library.disableAllAgencies();
  return library;
}

async function migrateCredentials({ secureStorage }: Services, profilePath: string): Promise<void> {
  const [, script = ''] = process.argv;
  const { unrecovered } = await migrateLegacyCredentials({
    ...secureStorage,
    profilePath,
    readLegacy: createLegacyReader(process.execPath, [script]),
  });
  if (unrecovered.length > 0) console.warn('Saved credentials could not be migrated:', unrecovered);
}

/** The library knows the sidebar's folders best; the settings file is only their copy. */
function restoreFolderLists(settings: Record<string, unknown>, library: Library): void {
  for (const [key, collection] of FOLDER_LISTS) {
    const stored = library.getFolderCollection(collection);
    const others = [library.getPreference(key), settings[key]].find(Array.isArray);
    settings[key] = stored.length > 0 ? stored : (others ?? []);
  }
}

function deleteObsolete(userData: string, names: string[], warning: string): void {
  for (const name of names) {
    unlink(join(userData, name)).catch((error) => {
      if (error.code !== 'ENOENT') console.warn(warning, error.message);
    });
  }
}
