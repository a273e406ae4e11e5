import type { TranslationTable } from '../../shared/translation/table.ts';

export const agencyDetailStrings: TranslationTable = {};
