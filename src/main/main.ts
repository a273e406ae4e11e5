import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { createDesktop } from '../desktop/index.ts';
import type { Desktop } from '../desktop/types.ts';
import { migrateProfile } from './bootstrap/profile.ts';
import { createServices } from './bootstrap/services.ts';
import { createShutdown } from './bootstrap/shutdown.ts';
import { claimSingleInstance } from './bootstrap/single-instance.ts';
import { startUp } from './bootstrap/start-up.ts';
import { showStartUpFailure } from './bootstrap/start-up-failure.ts';
import { LEGACY_READER_SWITCH, runLegacyReader } from './security/legacy-reader.ts';

const appRoot = join(fileURLToPath(import.meta.url), '../../..');
// An installer's program folder says so itself: nothing outside can switch the tests' doors on.
const { version, packaged = false } = JSON.parse(readFileSync(join(appRoot, 'package.json'), 'utf8'));
const desktop = createDesktop({ appRoot, version, packaged });

if (process.argv.includes(LEGACY_READER_SWITCH)) {
  runLegacyReader(desktop, process.argv).then(
    () => process.exit(0),
    () => process.exit(1),
  );
} else {
  start(desktop);
}

function start({ app, windows }: Desktop): void {
  const defaultProfile = join(app.folder('appData'), app.name());
  app.setName('Ferlane');
  const { path: userData } = migrateProfile(app, defaultProfile);
  const instance = claimSingleInstance({
    app,
    getWindows: () => windows.all().filter(({ isFerlaneWorker }) => !isFerlaneWorker),
    activate: () => void services?.accountWindows.activate(),
  });
  if (!instance.primary) return;

  const shutdown = createShutdown(app);
  const { isShuttingDown } = shutdown;
  const services = createServices(desktop, userData, isShuttingDown);
  const { media, silentCopies } = services;
  const closeLibrary = () => {
    services.getDatabase()?.close();
    services.setDatabase(null);
  };

  shutdown.install({
    userData,
    stop: () => {
      media.previews.stopProcesses();
      silentCopies.stop();
      media.assets.stopAudioChecks();
    },
    pendingPreviews: media.previews.pendingPreviews,
    pendingUploads: () => [],
    close: [media.closeExifTool, closeLibrary],
  });

  app
    .whenReady()
    .then(() => startUp({ desktop, services, userData, isShuttingDown, ready: instance.ready }))
    .catch(async (error) => {
      const language = services.getLanguage();
      closeLibrary();
      await showStartUpFailure(desktop, { error, databasePath: services.databasePath, language });
      app.quit();
    });
}
