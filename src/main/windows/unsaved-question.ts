import type { Desktop } from '../../desktop/types.ts';
import type { LastSaves, UnsavedWords } from '../features/assets/saves/last-saves.ts';

interface Dependencies extends Pick<LastSaves, 'unsaved' | 'retryUnsaved'> {
  dialogs: Pick<Desktop['dialogs'], 'messageBox'>;
  getFreeMegabytes(): Promise<number | null>;
  translate(text: string): string;
}

/** At the end of the program: nothing that could not be saved is given up before the user says so. */
export function createUnsavedQuestion(dependencies: Dependencies): () => Promise<void> {
  const { dialogs, unsaved, retryUnsaved, getFreeMegabytes, translate } = dependencies;
  return async () => {
    while (unsaved().length > 0) {
      await retryUnsaved();
      const [first, ...others] = unsaved();
      if (!first) return;
      const free = await getFreeMegabytes();
      const space = free === null ? '' : `\n${translate('Available disk space:')} ${free} MB.`;
      const { response } = await dialogs.messageBox({
        type: 'warning',
        message: translate('Some of your changes could not be saved.'),
        detail: [
          `${translate('Error:')} ${translate(first.reason)}${space}`,
          translate(
            'Solve the problem, for example by freeing disk space, then try again. If you quit now, these changes are lost:',
          ),
          // All of it: the user may want to copy it.
          ...[first, ...others].map(listed),
        ].join('\n\n'),
        buttons: [translate('Try again'), translate('Quit anyway')],
        defaultId: 0,
        cancelId: 0,
      });
      if (response === 1) return;
    }
  };
}

function listed({ name, changed: { title, description, keywords, location } }: UnsavedWords): string {
  const texts = [title, description, keywords?.join(', '), location];
  return [name, ...texts.filter(Boolean)].join('\n');
}
