/**
 * The smallest program on the desktop shell, for tests of what happens to processes. It prints each
 * thing that befalls it. Arguments: the program folder, and a file that it encrypts or reads back.
 */
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { createDesktop } from '../../src/desktop/index.ts';

const [appRoot = '', secretFile = ''] = process.argv.slice(2);
const { app, windows, secureStorage } = createDesktop({ appRoot, version: '1.0.0', packaged: false });

if (secretFile) await tryKeychain();
else if (app.requestSingleInstanceLock()) await run();
else {
  console.log('second');
  app.quit();
}

async function run(): Promise<void> {
  let isClean = false;
  app.on('second-instance', () => console.log('rung'));
  app.on('window-all-closed', () => app.quit());
  app.on('before-quit', (event) => {
    if (isClean) return;
    event.cancel();
    setTimeout(() => {
      if (!isClean) console.log('cleaned up');
      isClean = true;
      app.quit();
    }, 200);
  });
  await app.whenReady();
  const window = windows.create({ width: 600, height: 400, title: 'Small program' });
  await window.loadPage(join(appRoot, 'src/desktop/page/box.html'));
  console.log('open');
}

async function tryKeychain(): Promise<void> {
  const known = existsSync(secretFile) ? await secureStorage.decrypt(readFileSync(secretFile)) : '';
  const isAvailable = await secureStorage.isAvailable();
  if (isAvailable && !known) writeFileSync(secretFile, await secureStorage.encrypt('open sesame'));
  console.log(`available: ${isAvailable}, read: ${known}`);
  app.quit();
}
