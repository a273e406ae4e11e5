import type { DesktopDialogs } from '../../../../desktop/types.ts';
import type { AssetRecord } from '../../../../shared/records/asset.ts';
import type { ScanContext } from '../scan/scan-context.ts';

export interface DuplicateQuestionDependencies {
  dialogs: Pick<DesktopDialogs, 'messageBox'>;
  /** Into the language the user has chosen by now. */
  translate(text: string): string;
  getLanguage(): string;
}

/** The buttons' places in the dialog. */
export const KEEP_EXISTING = 0;
export const USE_NEW = 1;
export const KEEP_SEPARATE = 2;

const MESSAGES: Record<string, string> = {
  es: 'Estos archivos tienen el mismo nombre y contenido de imagen:',
  nl: 'Deze bestanden hebben dezelfde naam en afbeeldingsinhoud:',
  de: 'Diese Dateien haben denselben Namen und Bildinhalt:',
};
const ENGLISH_MESSAGE = 'These files have the same filename and matching image content:';

/** Asks which metadata a file keeps that the library knows from another folder, or takes the remembered answer. */
export function createDuplicateQuestion({ dialogs, translate, getLanguage }: DuplicateQuestionDependencies) {
  return async (record: AssetRecord, existingPath: string, count: number, scan: ScanContext): Promise<number> => {
    if (scan.duplicateMetadataChoice !== undefined) return scan.duplicateMetadataChoice;
    const { response, checkboxChecked } = await dialogs.messageBox(
      {
        type: 'question',
        title: translate('Duplicate asset found'),
        message: `${MESSAGES[getLanguage()] ?? ENGLISH_MESSAGE} ${record.name}`,
        detail: [
          `${translate('Existing record:')} ${existingPath}`,
          `${translate('New location:')} ${record.path}`,
          `${translate('Matching items in this batch:')} ${Math.max(1, count)}`,
          translate('Which metadata should the app retain for the matched asset?'),
        ].join('\n'),
        buttons: ['Keep existing metadata', 'Use metadata from new location', 'Keep both separate'].map(translate),
        defaultId: KEEP_EXISTING,
        cancelId: KEEP_SEPARATE,
        checkboxLabel: translate('Use this option for all remaining matches in this scan'),
        checkboxChecked: false,
      },
      scan.window?.isDestroyed() ? null : scan.window,
    );
    if (checkboxChecked) scan.duplicateMetadataChoice = response;
    return response;
  };
}
