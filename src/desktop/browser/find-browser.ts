/*
 * Chooses the program file to start as the browser. A path from the environment wins; otherwise
 * likely places for the platform are listed in order of preference, reduced to files this process
 * may execute, and searched for the first that is not a snap. The outcome is not remembered
 * between calls.
 */
import { accessSync, constants, existsSync, realpathSync } from 'node:fs';
import { delimiter, join } from 'node:path';

const noBrowserMessage =
  'Ferlane needs Chromium, Google Chrome or Microsoft Edge for its windows. Install one of them and start Ferlane again.';
const snapMessage =
  'Chromium is installed as a snap here, which may not read the folder in which Ferlane keeps its windows’ profile. Install Google Chrome or Microsoft Edge and start Ferlane again.';

const linuxNames = [
  'chromium',
  'google-chrome-stable',
  'google-chrome',
  'microsoft-edge-stable',
  'microsoft-edge',
  'chromium-browser',
];
const macPrograms = [
  'Google Chrome.app/Contents/MacOS/Google Chrome',
  'Chromium.app/Contents/MacOS/Chromium',
  'Microsoft Edge.app/Contents/MacOS/Microsoft Edge',
];
const windowsPrograms = [
  'Google\\Chrome\\Application\\chrome.exe',
  'Chromium\\Application\\chrome.exe',
  'Microsoft\\Edge\\Application\\msedge.exe',
];

/** The browser behind the windows: the one that `FERLANE_BROWSER_PATH` names, else the first one installed. */
export function findBrowser(env: NodeJS.ProcessEnv = process.env, platform = process.platform): string {
  if (env.FERLANE_BROWSER_PATH) return env.FERLANE_BROWSER_PATH;
  const installed = candidates(env, platform).filter(isProgram);
  // Files that failed isProgram are gone by now, which matters because realpathSync in isConfined
  // throws on a missing path.
  const found = installed.find((file) => !isConfined(file));
  if (!found) throw new Error(installed.length > 0 ? snapMessage : noBrowserMessage);
  return found;
}

function candidates(env: NodeJS.ProcessEnv, platform: string): string[] {
  if (platform === 'darwin') {
    // The folder outranks the program here: Edge in /Applications comes before Chrome in the home
    // folder's Applications.
    return ['/Applications', join(env.HOME ?? '', 'Applications')].flatMap((folder) =>
      macPrograms.map((program) => join(folder, program)),
    );
  }
  if (platform === 'win32') {
    const roots = [env.ProgramFiles, env['ProgramFiles(x86)'], env.LOCALAPPDATA];
    // Here the program outranks the folder: Chrome under any of the roots comes before Chromium.
    // Unset roots are dropped.
    return windowsPrograms.flatMap((program) => roots.flatMap((root) => (root ? [join(root, program)] : [])));
  }
  // An empty PATH entry would make join return a bare name, relative to the working directory.
  const folders = [...(env.PATH ?? '').split(delimiter), '/usr/bin', '/usr/local/bin'].filter(Boolean);
  return linuxNames.flatMap((name) => folders.map((folder) => join(folder, name)));
}

function isProgram(file: string): boolean {
  try {
    accessSync(file, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}

/** A snap may not read hidden folders of the home folder, and the profile lies in one. */
function isConfined(file: string): boolean {
  const startsSnap = file.endsWith('/chromium-browser') && existsSync('/snap/bin/chromium');
  // Links in /snap/bin resolve to /usr/bin/snap, hence the second pattern.
  return startsSnap || /^\/snap\/|\/usr\/bin\/snap$/.test(realpathSync(file));
}
