import { existsSync, readFileSync, rmSync } from 'node:fs';
import { mkdtemp } from 'node:fs/promises';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { createDesktop } from '../desktop/index.ts';
import type { Desktop } from '../desktop/types.ts';
import { MIGRATION_NOTICE_SWITCH, runMigrationNotice, startMigrationNotice } from './bootstrap/migration-notice.ts';
import { migrateProfile } from './bootstrap/profile.ts';
import { createServices } from './bootstrap/services.ts';
import { createShutdown } from './bootstrap/shutdown.ts';
import { claimSingleInstance } from './bootstrap/single-instance.ts';
import { startAgain } from './bootstrap/start-again.ts';
import { startUp } from './bootstrap/start-up.ts';
import { showStartUpFailure } from './bootstrap/start-up-failure.ts';
import { LEGACY_READER_SWITCH, runLegacyReader } from './security/legacy-reader.ts';

const appRoot = join(fileURLToPath(import.meta.url), '../../..');
const { version } = JSON.parse(readFileSync(join(appRoot, 'package.json'), 'utf8'));
// Tests' doors are open only where the program lies beside its source: no package has to remember to close them.
const packaged = !existsSync(join(appRoot, '../src/main/main.ts'));
const desktop = createDesktop({ appRoot, version, packaged });

if (process.argv.includes(LEGACY_READER_SWITCH)) {
  runLegacyReader(desktop, process.argv).then(
    () => process.exit(0),
    () => process.exit(1),
  );
} else if (process.argv.includes(MIGRATION_NOTICE_SWITCH)) {
  runMigrationNotice(desktop).finally(desktop.app.quit);
} else {
  // The terminal that it was started from may be closed: to complain of that there would fail again, for ever.
  for (const stream of [process.stdout, process.stderr]) stream.on('error', () => {});
  // One failed task must not close the windows over what the user has not saved yet.
  process.on('uncaughtException', (error) => console.error('Unexpected failure:', error));
  process.on('unhandledRejection', (error) => console.error('Unexpected failure:', error));
  try {
    start(desktop);
  } catch (error) {
    endAfterFailure(desktop, error, join(desktop.app.folder('userData'), 'ferlane.sqlite'));
  }
}

function start({ app, windows }: Desktop): void {
  const defaultProfile = join(app.folder('appData'), app.name());
  app.setName('Ferlane');
  const { path: userData } = migrateProfile(app, defaultProfile, startMigrationNotice);
  const ownWindows = () => windows.all().filter(({ isFerlaneWorker }) => !isFerlaneWorker);
  const shutdown = createShutdown(app);
  const { isShuttingDown } = shutdown;
  app.on('browser-lost', () => {
    if (!isShuttingDown()) startAgain();
  });
  const instance = claimSingleInstance({
    app,
    isShuttingDown,
    getWindows: ownWindows,
    activate: () => void services.accountWindows.activate(),
  });
  if (!instance.primary) return;

  const services = createServices(desktop, userData, isShuttingDown);
  const { media, silentCopies, uploads } = services;
  const closeLibrary = () => {
    services.getDatabase()?.close();
    services.setDatabase(null);
  };

  shutdown.install({
    userData,
    stopUploads: uploads.queue.pauseForShutdown,
    windows: ownWindows,
    confirmSession: services.account.confirmSession,
    pendingSaves: media.assets.pendingFileWork,
    tellOfSaves: services.tellOfSaves,
    settleUnsaved: services.settleUnsaved,
    stop: () => {
      media.previews.stopProcesses();
      silentCopies.stop();
      media.assets.stopAudioChecks();
    },
    pendingPreviews: () => [...media.previews.pendingPreviews(), ...silentCopies.pending()],
    pendingUploads: uploads.queue.pendingUploads,
    close: [media.closeExifTool, services.keywords.close, closeLibrary],
  });

  app
    .whenReady()
    .then(() => startUp({ desktop, services, userData, isShuttingDown, ready: instance.ready }))
    .catch((error) => {
      // Whoever quits during the start has closed what it stands on.
      if (isShuttingDown()) return;
      const language = services.getLanguage();
      try {
        closeLibrary();
      } finally {
        endAfterFailure(desktop, error, services.databasePath, language);
      }
    });
}

function endAfterFailure(shell: Desktop, error: unknown, databasePath: string, language = 'en'): void {
  // The profile may be what is broken: a browser that is yet to start for the message gets one of its own.
  mkdtemp(join(shell.app.folder('temp'), 'ferlane-start-up-failure-'))
    .then((profile) => {
      shell.app.setFolder('sessionData', profile);
      process.on('exit', () => rmSync(profile, { recursive: true, force: true, maxRetries: 5 }));
    })
    .catch(() => {})
    .then(() => showStartUpFailure(shell, { error, databasePath, language }))
    .catch(() => {})
    .finally(shell.app.quit);
}
