/*
 * Answers where the program's files belong and which language the system speaks, from environment
 * variables and platform conventions. Folders are worked out at each request, so a changed program
 * name moves the user data until a path is set. Paths are only computed here, not created.
 */
import { execFileSync } from 'node:child_process';
import { homedir, tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import type { AppFolder } from './types.ts';

export interface Folders {
  get(name: AppFolder): string;
  set(name: 'userData' | 'sessionData', path: string): void;
}

/** The program's folders. Until they are set, user data follow the program's name and session data the user data. */
export function createFolders(appName: () => string): Folders {
  const chosen: { userData?: string; sessionData?: string } = {};
  const get: Folders['get'] = (name) => {
    if (name === 'appData') return appDataFolder();
    if (name === 'temp') return tmpdir();
    if (name === 'exe') return dirname(process.execPath);
    // Falls back step by step: with nothing set, the name Ferlane and /home/me on Linux, both data
    // folders are /home/me/.config/Ferlane.
    if (name === 'sessionData') return chosen.sessionData ?? get('userData');
    return chosen.userData ?? join(appDataFolder(), appName());
  };
  return {
    get,
    set: (name, path) => {
      chosen[name] = path;
    },
  };
}

function appDataFolder(): string {
  const { env, platform } = process;
  // With || an empty variable counts as unset, too.
  if (platform === 'win32') return env.APPDATA || join(homedir(), 'AppData', 'Roaming');
  if (platform === 'darwin') return join(homedir(), 'Library', 'Application Support');
  return env.XDG_CONFIG_HOME || join(homedir(), '.config');
}

/** The operating system's locale, for example "de-DE". */
export function systemLocale(): string {
  if (process.platform === 'darwin') return macLocale();
  const { LC_ALL, LC_MESSAGES, LANG } = process.env;
  // The first non-empty variable decides: "de_DE.UTF-8" is cut to "de_DE" and returned as "de-DE".
  // "C" and "POSIX" fail the pattern below and end at the fallback.
  const [locale = ''] = (LC_ALL || LC_MESSAGES || LANG || '').split(/[.@]/);
  if (/^[a-z]{2,3}(_|$)/.test(locale)) return locale.replace('_', '-');
  return process.platform === 'win32' ? Intl.DateTimeFormat().resolvedOptions().locale : 'en-US';
}

function macLocale(): string {
  try {
    // Blocks until the command has ended; trim removes its line break.
    return execFileSync('defaults', ['read', '-g', 'AppleLocale'], { encoding: 'utf8' }).trim().replace('_', '-');
  } catch {
    return 'en-US';
  }
}
