import { type ChildProcess, spawn } from 'node:child_process';
import { mkdirSync, readFileSync, readlinkSync, rmSync, writeFileSync } from 'node:fs';
import { connect } from 'node:net';
import { hostname, tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Readable, Writable } from 'node:stream';
import { createProtocol, type Protocol } from './protocol.ts';

interface BrowserOptions {
  program: string;
  /** Folder of the profile; made when missing. */
  profile: string;
  flags: string[];
  /** Cookies without an end date outlive the browser, as agencies' sign-ins do in one that is never closed. */
  keepsSignIns?: boolean;
}

export interface Browser {
  protocol: Protocol;
  /** For example "Chrome/156.0.8078.159". */
  version: string;
  /** Opens a window without browser bars; it appears as a new page. */
  openAppWindow(url: string): void;
  /** Resolves once the process has ended; `crashed` unless it ended in good order. */
  ended: Promise<{ crashed: boolean; reason: string }>;
  /** Saves the profile and ends. */
  close(): Promise<void>;
}

/** Chromium refuses to sandbox for root, as in a container; then, and only then, it runs without. */
const rootFlags = process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : [];

const quietFlags = [
  '--no-first-run',
  '--no-default-browser-check',
  '--hide-crash-restore-bubble',
  '--disable-background-networking',
  '--disable-sync',
  // A page that was left must end, with the uploads it has under way. A second such flag would replace this one.
  '--disable-features=Translate,MediaRouter,PressAndHoldEscToExitBrowserFullscreen,BackForwardCache',
  '--disable-backgrounding-occluded-windows',
  // A field for a date is in the page's language, not in the system's.
  '--enable-blink-features=LangAttributeAwareFormControlUI',
];

const closingTimeMs = 5000;
/** How long the browser of a program that was killed may take to let go of the profile. */
const patienceMs = 10_000;
/** In bytes. */
const LONGEST_TEMPORARY_FOLDER = 55;

/** Starts a browser without a window; it stays alive when its last window closes. */
export async function startBrowser(options: BrowserOptions): Promise<Browser> {
  prepareProfile(options);
  const giveUpAt = Date.now() + patienceMs;
  while (true) {
    const { child, protocol, ended } = launch(options);
    const answer = await Promise.race([protocol.send('Browser.getVersion'), ended]).catch(() => ended);
    if ('product' in answer) {
      // Hidden pages of strangers could fill the user's folder. What the program saves, it writes itself.
      await protocol.send('Browser.setDownloadBehavior', { behavior: 'deny' });
      return toBrowser(options, child, protocol, ended, answer.product);
    }
    // Ended in good order, it has handed over to one that still runs.
    if (answer.crashed || Date.now() > giveUpAt)
      throw new Error(`The browser behind Ferlane’s windows did not start: ${answer.reason}`);
    await new Promise((resolve) => setTimeout(resolve, 250));
  }
}

function launch({ program, profile, flags }: BrowserOptions) {
  const child = spawn(
    program,
    ['--remote-debugging-pipe', '--no-startup-window', ...profileFlags(profile), ...quietFlags, ...flags],
    // Its own process group: a Ctrl+C in the terminal must not end it before the program has saved.
    {
      stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
      detached: process.platform !== 'win32',
      env: browserEnvironment(),
    },
  );
  const protocol = createProtocol(child.stdio[4] as Readable, child.stdio[3] as Writable);
  return { child, protocol, ended: whenEnded(child) };
}

function toBrowser(
  { program, profile }: BrowserOptions,
  child: ChildProcess,
  protocol: Protocol,
  ended: Browser['ended'],
  version: string,
): Browser {
  return {
    protocol,
    version,
    ended,
    openAppWindow: (url) => {
      const flags = [...profileFlags(profile), `--app=${url}`];
      askRunning(profile, [program, ...flags], () => {
        // Started again on the same profile, Chromium hands over to the running one and ends. When that one is gone, it
        // would stay by itself: the pipe ends it together with this program.
        const stdio = ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'] as const;
        const options = { stdio: [...stdio], env: browserEnvironment() };
        spawn(program, ['--remote-debugging-pipe', ...flags], options).on('error', () => {});
      });
    },
    close: async () => {
      protocol.tell('Browser.close');
      const timer = setTimeout(() => child.kill('SIGKILL'), closingTimeMs);
      await ended;
      clearTimeout(timer);
    },
  };
}

/**
 * Hands a command line to the browser that runs on the profile, as one that is started again does: for a new window no
 * process has to start. On Windows, and where nobody answers (the path may be too long for a socket), the
 * caller starts one.
 */
function askRunning(profile: string, command: string[], onRefused: () => void): void {
  if (process.platform === 'win32') {
    onRefused();
    return;
  }
  let answer = '';
  const socket = connect(join(profile, 'SingletonSocket'));
  socket.on('data', (data) => {
    answer += data;
  });
  socket.on('error', () => {});
  socket.on('close', () => answer !== 'ACK' && onRefused());
  socket.end(['START', process.cwd(), ...command].join('\0'));
}

/** Chromium ends at once where the path of its socket, in a folder for temporary files, would be too long. */
const browserEnvironment = () =>
  Buffer.byteLength(tmpdir()) > LONGEST_TEMPORARY_FOLDER ? { ...process.env, TMPDIR: '/tmp' } : process.env;

const profileFlags = (profile: string) => [`--user-data-dir=${profile}`, ...rootFlags];

function whenEnded(child: ChildProcess): Browser['ended'] {
  let lastWords = '';
  child.stderr?.on('data', (data: Buffer) => {
    lastWords = (lastWords + data).slice(-2000);
  });
  return new Promise((resolve) => {
    child.on('error', (error) => resolve({ crashed: true, reason: error.message }));
    child.on('exit', (code, signal) => {
      resolve({ crashed: code !== 0, reason: signal ?? `exit code ${code}${errorLine(lastWords)}` });
    });
  });
}

/** What Chromium itself says of the failure, for example that there is no display. */
function errorLine(output: string): string {
  const line = output.split('\n').findLast((text) => /ERROR|FATAL|error while/.test(text));
  return line ? ` (${line.replace(/^\[[^\]]*\]\s*/, '').trim()})` : '';
}

function prepareProfile({ profile, keepsSignIns = false }: BrowserOptions): void {
  mkdirSync(join(profile, 'Default'), { recursive: true, mode: 0o700 });
  removeForeignLock(profile);
  if (keepsSignIns) forgetWindows(profile);
  const file = join(profile, 'Default', 'Preferences');
  const preferences = readPreferences(file);
  if (preferences && !(keepsSignIns && preferences.session?.restore_on_startup !== LAST_SESSION)) return;
  const session = keepsSignIns && { session: { ...preferences?.session, restore_on_startup: LAST_SESSION } };
  writeFileSync(file, JSON.stringify({ ...(preferences ?? firstPreferences), ...session }), { mode: 0o600 });
}

const LAST_SESSION = 1;

/** Null when there are none, or the browser could not read them either. */
function readPreferences(file: string): { session?: { restore_on_startup?: number } } | null {
  try {
    return JSON.parse(readFileSync(file, 'utf8'));
  } catch {
    return null;
  }
}

/** The program keeps passwords itself; the browser must not offer to. */
const firstPreferences = {
  credentials_enable_service: false,
  profile: { password_manager_enabled: false },
  autofill: { profile_enabled: false, credit_card_enabled: false },
};

/** They would come back together with the cookies. */
function forgetWindows(profile: string): void {
  try {
    rmSync(join(profile, 'Default', 'Sessions'), { recursive: true, force: true });
  } catch {
    // The browser of a program that was killed still holds them.
  }
}

/** A lock that names another computer (renamed, or a new container) would keep Chromium from starting. */
function removeForeignLock(profile: string): void {
  const lock = join(profile, 'SingletonLock');
  try {
    if (readlinkSync(lock).replace(/-\d+$/, '') !== hostname()) rmSync(lock);
  } catch {
    // No lock, or a system that locks differently.
  }
}
