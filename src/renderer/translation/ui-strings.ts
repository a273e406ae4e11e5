import type { TranslationTable } from '../../shared/translation/table.ts';
import { agencyDetailStrings } from './agency-detail-strings.ts';
import { agencyUiStrings } from './agency-ui-strings.ts';
import { answerStrings } from './answer-strings.ts';
import { choiceStrings } from './choice-strings.ts';
import { coreStrings } from './core-strings.ts';
import { deliveryStrings } from './delivery-strings.ts';
import { mediaStrings } from './media-strings.ts';
import { phraseStrings } from './phrase-strings.ts';
import { portalStrings } from './portal-strings.ts';
import { refusalStrings } from './refusal-strings.ts';
import { requirementStrings } from './requirement-strings.ts';
import { shortcutStrings } from './shortcut-strings.ts';
import { uploadStrings } from './upload-strings.ts';

export const tables = {
  coreStrings,
  mediaStrings,
  deliveryStrings,
  agencyUiStrings,
  agencyDetailStrings,
  shortcutStrings,
  phraseStrings,
  portalStrings,
  choiceStrings,
  uploadStrings,
  answerStrings,
  refusalStrings,
  requirementStrings,
};

/**
 * Every text of the workspace page. A key with parts, "Moved {1#} assets to {2}", stands for all texts of that shape:
 * `{1}` is any text, `{1#}` a whole number, and in a translation `{1t}` a part that is translated itself.
 */
export const uiStrings: TranslationTable = Object.freeze(Object.assign({}, ...Object.values(tables)));
