import { basename, dirname } from 'node:path';
import type { Desktop } from '../../desktop/types.ts';

/**
 * For the end of the program, whose windows have closed: says which files it waits for. Resolves when the user quits
 * all the same, and never while there is nothing to say.
 */
export function createSavesNotice(
  busyFiles: () => string[],
  dialogs: Pick<Desktop['dialogs'], 'messageBox'>,
  translate: (text: string) => string,
): () => Promise<void> {
  return async () => {
    const files = busyFiles();
    const [first] = files;
    if (!first) return new Promise(() => {});
    const folder = basename(dirname(first));
    await dialogs.messageBox({
      type: 'info',
      message: translate(
        files.length === 1
          ? `Still writing 1 file to “${folder}”.`
          : `Still writing ${files.length} files to “${folder}”.`,
      ),
      detail: translate(
        'Ferlane ends as soon as they are done. If you quit now, they get their words with the next start.',
      ),
      buttons: [translate('Quit now')],
    });
  };
}
