import { spawn } from 'node:child_process';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { errorText } from '../src/shared/values.ts';
import { buildProgram } from './build.ts';
import { startDisplay } from './display.ts';
import { hasKeychain, startDevelopmentKeychain } from './keychain.ts';
import { keywordData, keywordDictionaries } from './keyword-data.ts';
import { demoAccount, startLocalServer } from './local-server/local-server.ts';
import { programEnvironment } from './program-environment.ts';

/** Builds the program and opens it, with everything it needs that this machine lacks. */
export async function main(programArguments: string[]): Promise<number> {
  await buildProgram();
  const server = process.env.FERLANE_SERVER ? null : await startServer();
  const display = needsDisplay() ? await startOwnDisplay() : null;
  const keychain = (await hasKeychain()) ? null : await startOwnKeychain();
  const child = spawn(process.execPath, ['dist/src/main/main.js', ...programArguments], {
    stdio: 'inherit',
    env: {
      ...process.env,
      ...programEnvironment,
      ...display?.environment,
      ...keychain?.environment,
      ...server?.environment,
    },
  });
  // The program saves and closes in order; everything it uses stays until then.
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => child.kill(signal));
  // The status is null when a signal ended the program, which is answered as 1.
  const code = await new Promise<number>((resolve) => child.on('close', (status) => resolve(status ?? 1)));
  await keychain?.stop();
  await display?.stop();
  await server?.close();
  return code;
}

async function startServer() {
  const server = await startLocalServer({
    dictionaries: keywordDictionaries(await keywordData()),
    sessionsFile: '.cache/local-server-sessions.json',
  });
  console.log(`Ferlane talks to a server of its own on this computer (${server.origin}).`);
  console.log(`Sign in as ${demoAccount.email} with the password ${demoAccount.password}.`);
  return server;
}

/**
 * Either variable is enough: an X display or a Wayland one. Other systems than Linux are never
 * given a virtual display.
 */
const needsDisplay = () => process.platform === 'linux' && !process.env.DISPLAY && !process.env.WAYLAND_DISPLAY;

async function startOwnDisplay() {
  const display = await startDisplay();
  console.log(`There is no display here: the window stands on a virtual one (${display.name}), which nobody sees.`);
  return display;
}

/**
 * A failure is reported but not passed on: with null the program still opens, just without a
 * keychain.
 */
async function startOwnKeychain() {
  // `||` rather than `??`, so that an empty variable also leads to `.config` in the home folder.
  const configuration = process.env.XDG_CONFIG_HOME || join(homedir(), '.config');
  try {
    const keychain = await startDevelopmentKeychain(join(configuration, 'Ferlane development keychain'));
    console.log('There is no keychain service here: the program gets one of its own, beside its profile.');
    return keychain;
  } catch (error) {
    console.log(`There is no keychain service here, and without one nobody can sign in: ${errorText(error)}`);
    return null;
  }
}
