import type { TranslationTable } from '../../shared/translation/table.ts';

export const agencyUiStrings: TranslationTable = {};
