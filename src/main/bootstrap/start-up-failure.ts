/*
 * Turns an error from the start into a message box in the user's language and a line on the
 * console. The box names the database and the error, and adds the free disk space when it is
 * known.
 */
import { dirname } from 'node:path';
import type { Desktop } from '../../desktop/types.ts';
import { errorText } from '../../shared/values.ts';
import { freeMegabytes } from '../platform/free-space.ts';
import { translate } from '../translation/translate.ts';

interface Failure {
  error: unknown;
  databasePath: string;
  /** The chosen language; English gives way to the system's. */
  language: string;
}

/** Tells the user why the program could not start. No file has been deleted or replaced. */
export async function showStartUpFailure({ app, dialogs }: Pick<Desktop, 'app' | 'dialogs'>, failure: Failure) {
  const { error, databasePath, language } = failure;
  console.error(`Ferlane startup failed. Database: ${databasePath}`, error);
  // With "en" chosen, a system locale of "de-DE" gives "de"; any other choice, such as "es", wins
  // over the system.
  const shown = language === 'en' ? app.locale().slice(0, 2) : language;
  const text = (english: string) => translate(english, shown);
  const free = await freeMegabytes(dirname(databasePath));
  // The line break is part of the text, so an unknown amount leaves no empty line behind the
  // error.
  const space = free === null ? '' : `\n${text('Available disk space:')} ${free} MB.`;
  // Exactly 1024 MB does not count as low, and neither does an unknown amount.
  const low = free !== null && free < 1024;
  await dialogs.errorBox(
    text('Ferlane could not start'),
    [
      text('The app could not initialize its local database or complete startup.'),
      '',
      `${text('Database:')} ${databasePath}`,
      `${text('Error:')} ${text(errorText(error))}${space}`,
      ...(low ? [text('Disk space is low. Free some space and restart Ferlane.')] : []),
      '',
      text(
        'Check that the database folder is writable and the disk has free space. Existing database files have not been deleted or replaced.',
      ),
    ].join('\n'),
  );
}
