/*
 * Hands links and files to the operating system's opener, run as a detached child process. A link
 * has to pass the scheme check and a path has to exist before either reaches open, which then
 * waits for the child to exit or for startMs to pass.
 */
import { spawn } from 'node:child_process';
import { stat } from 'node:fs/promises';
import { resolve } from 'node:path';
import type { DesktopOpener } from './types.ts';

const linkSchemes = new Set(['http:', 'https:', 'mailto:']);
/** An opener that still runs after this time has become the viewer itself. */
const startMs = 3000;

export function createOpener(): DesktopOpener {
  return {
    openExternal: async (url) => {
      const link = new URL(url);
      if (!linkSchemes.has(link.protocol)) throw new Error(`Ferlane does not open ${link.protocol} links.`);
      await open(link.href);
    },
    openPath: async (path) => {
      // Rejects for a missing path, before any process is started.
      await stat(path);
      await open(resolve(path));
    },
  };
}

/** The system's own opener, which knows the user's programs. */
const openers: Partial<Record<NodeJS.Platform, readonly [program: string, ...args: string[]]>> = {
  darwin: ['open'],
  win32: ['rundll32', 'url.dll,FileProtocolHandler'],
};

/** No shell reads the text. */
async function open(target: string): Promise<void> {
  const [program, ...args] = openers[process.platform] ?? ['xdg-open'];
  const child = spawn(program, [...args, target], { stdio: 'ignore', detached: true });
  child.unref();
  const code = await new Promise<number | null>((done, fail) => {
    // A promise settles once, so an exit after this time no longer changes the result.
    const timer = setTimeout(() => done(0), startMs);
    timer.unref();
    child.on('error', fail).on('exit', (exitCode) => {
      clearTimeout(timer);
      done(exitCode);
    });
  });
  // A child ended by a signal reports null, which counts as a failure too.
  if (code !== 0) throw new Error(`The system could not open ${target}.`);
}
