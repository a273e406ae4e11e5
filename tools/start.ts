import { spawn } from 'node:child_process';
import { mkdirSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { startDisplay } from '../e2e/support/display.ts';
import { buildProgram } from './build.ts';
import { hasKeychain, keychainCommand } from './keychain.ts';
import { keywordData, keywordDictionaries } from './keyword-data.ts';
import { demoAccount, startLocalServer } from './local-server/local-server.ts';

/** Builds the program and opens it, with everything it needs that this machine lacks. */
export async function main(programArguments: string[]): Promise<number> {
  await buildProgram();
  const server = process.env.FERLANE_SERVER ? null : await startServer();
  const display = needsDisplay() ? await startDisplay() : null;
  if (display) {
    console.log(
      `There is no display here: the window stands on a virtual one (DISPLAY=${display.name}), which nobody sees.`,
    );
  }
  const command = [process.execPath, 'dist/src/main/main.js', ...programArguments];
  const [program = '', ...args] = (await hasKeychain()) ? command : withOwnKeychain(command);
  const child = spawn(program, args, {
    stdio: 'inherit',
    env: {
      ...process.env,
      // Thumbnails, files and look-ups share these threads; four would leave cores idle.
      UV_THREADPOOL_SIZE: '8',
      ...(display && { DISPLAY: display.name }),
      ...server?.environment,
    },
  });
  for (const signal of ['SIGINT', 'SIGTERM'] as const) process.on(signal, () => child.kill(signal));
  const code = await new Promise<number>((resolve) => child.on('close', (status) => resolve(status ?? 1)));
  display?.stop();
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

const needsDisplay = () => process.platform === 'linux' && !process.env.DISPLAY && !process.env.WAYLAND_DISPLAY;

function withOwnKeychain(command: string[]): string[] {
  const folder = join(process.env.XDG_CONFIG_HOME || join(homedir(), '.config'), 'Ferlane development keychain');
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  console.log('There is no keychain service here: the program gets one of its own, beside its profile.');
  return keychainCommand(folder, command);
}
