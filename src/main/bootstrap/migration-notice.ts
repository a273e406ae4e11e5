import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Desktop } from '../../desktop/types.ts';
import { pause } from '../platform/pause.ts';
import { translate } from '../translation/translate.ts';

export const MIGRATION_NOTICE_SWITCH = '--ferlane-migration-notice';

/** Most profiles are copied before anybody has read a line. */
const DELAY_MS = 1000;

/** Whoever copies a profile stands still: the program itself, started once more, tells of it. Call the answer to end it. */
export function startMigrationNotice(): () => void {
  const child = spawn(process.execPath, [process.argv[1] ?? '', MIGRATION_NOTICE_SWITCH], {
    stdio: ['pipe', 'ignore', 'ignore'],
    windowsHide: true,
  });
  child.on('error', () => {});
  child.stdin.on('error', () => {});
  child.unref();
  return () => child.stdin.destroy();
}

/** The child's whole work. It ends with its standard input, and so with whoever has started it. */
export async function runMigrationNotice({ app, dialogs }: Pick<Desktop, 'app' | 'dialogs'>): Promise<void> {
  const ended = once(process.stdin.resume(), 'close');
  if ((await Promise.race([ended, pause(DELAY_MS)])) !== undefined) return;
  const scratch = mkdtempSync(join(tmpdir(), 'ferlane-migration-notice-'));
  process.on('exit', () => rmSync(scratch, { recursive: true, force: true }));
  app.setName('Ferlane');
  for (const folder of ['userData', 'sessionData'] as const) app.setFolder(folder, scratch);
  const text = (english: string) => translate(english, app.locale().slice(0, 2));
  const box = dialogs.messageBox({
    type: 'info',
    title: 'Ferlane',
    message: text('Your library is being taken over from the former version.'),
    detail: text('This can take some minutes. Ferlane opens as soon as it is done.'),
    buttons: ['OK'],
  });
  await Promise.race([ended, box]);
}
