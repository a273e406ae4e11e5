import type { DesktopDialogs, DesktopWindows } from '../../../desktop/types.ts';
import type { RecoveryQuestion } from './write-recovery.ts';

export interface RecoveryDialogDependencies {
  dialogs: Pick<DesktopDialogs, 'messageBox'>;
  windows: Pick<DesktopWindows, 'focused'>;
  /** Into the language the user has chosen by now. */
  translate(text: string): string;
}

/** Asks whether an interrupted write's temporary file may be set aside; closing the box means no. */
export function createRecoveryQuestion({ dialogs, windows, translate }: RecoveryDialogDependencies) {
  return async ({ source, preserved }: RecoveryQuestion): Promise<boolean> => {
    const parent = windows.focused();
    const { response } = await dialogs.messageBox(
      {
        type: 'warning',
        title: translate('Recover interrupted metadata write'),
        message: translate('A metadata temporary file already exists.'),
        detail: [
          source,
          translate(
            'Close other applications that may be writing this image before continuing. Ferlane cannot confirm who created this temporary file.',
          ),
          `${translate('The temporary file will be preserved at:')}\n${preserved}`,
          translate(
            'The original image will be kept, and saving its existing metadata will be retried once. No new AI generation is requested.',
          ),
        ].join('\n\n'),
        buttons: [translate('Cancel'), translate('Preserve temporary file and retry')],
        defaultId: 0,
        cancelId: 0,
      },
      parent && !parent.isDestroyed() ? parent : null,
    );
    return response === 1;
  };
}
