import type { TranslationTable } from '../../shared/translation/table.ts';

/** Viewer, media requirements, generation. */
export const mediaStrings: TranslationTable = {};
