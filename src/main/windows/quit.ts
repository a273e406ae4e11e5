import type { Desktop } from '../../desktop/types.ts';
import type { WorkspaceGroup } from '../ipc/caller.ts';

interface Dependencies {
  app: Pick<Desktop['app'], 'quit'>;
  dialogs: Pick<Desktop['dialogs'], 'messageBox'>;
  /** An upload or a generation is running. */
  isBusy(): boolean;
  translate(text: string): string;
}

/** The page's Quit command: it asks first while work would be lost. */
export function createQuitHandlers({ app, dialogs, isBusy, translate }: Dependencies): WorkspaceGroup<'application'> {
  let isAsking = false;
  return {
    quitApp: async (caller) => {
      if (isAsking) return false;
      if (isBusy()) {
        isAsking = true;
        const { response } = await dialogs
          .messageBox(
            {
              type: 'warning',
              message: translate('Quit Ferlane?'),
              detail: translate('An upload or metadata generation is still running and will be interrupted.'),
              buttons: [translate('Cancel'), translate('Quit anyway')],
              defaultId: 0,
              cancelId: 0,
            },
            caller.window,
          )
          .finally(() => {
            isAsking = false;
          });
        if (response !== 1) return false;
      }
      app.quit();
      return true;
    },
  };
}
