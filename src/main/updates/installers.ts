import type { spawn } from 'node:child_process';
import { once } from 'node:events';
import { dirname } from 'node:path';
import type { DesktopOpener } from '../../desktop/types.ts';

interface System {
  opener: Pick<DesktopOpener, 'openPath'>;
  spawn: typeof spawn;
}

/** Starts an installer; tells whether the program must end for it, and what the user has to do next. */
type InstallMethod = (file: string, system: System) => Promise<{ quit: boolean; message: string }>;

const methods: Record<string, InstallMethod> = {
  darwin: async (file, { opener }) => {
    await opener.openPath(file);
    return { quit: false, message: 'update-opened-dmg' };
  },
  win32: async (file, { spawn }) => {
    const installer = spawn(file, [], { detached: true, stdio: 'ignore' });
    // Fails when the process could not be started: then the program must stay.
    await once(installer, 'spawn');
    installer.unref();
    return { quit: true, message: 'update-started-installer' };
  },
  linux: async (file, { opener }) => {
    await opener.openPath(dirname(file));
    return { quit: false, message: 'update-show-file' };
  },
};

export const installerFor = (platform: string): InstallMethod | undefined =>
  Object.hasOwn(methods, platform) ? methods[platform] : undefined;
