/*
 * Holds the rules for texts whose parts need translating themselves or whose wording depends on
 * the language. A rule's pattern captures the parts, and its `translate` passes those that are
 * program words to `fragment` and puts the result together. Texts joined by " · " go through
 * `translatePieces`, which tries rules for the whole before it splits.
 */
import { literal, type TextRule, type TranslateFragment, translateWithRules } from '../../shared/translation/rule.ts';
import { localeIndex, type TranslationTable, translated } from '../../shared/translation/table.ts';
import { agencyMessages, amazingAerialMessages } from './agency-messages.ts';

/**
 * Texts stand in the order Spanish, Dutch, German. A language without an index gets the first.
 */
const pick = (language: string, ...texts: [string, string, string]): string => texts[localeIndex(language) ?? 0];

/** The agencies' sentences about a file, which begin with their names. */
function agencyRule(agencies: string, messages: TranslationTable): TextRule {
  // Only sentences in the table match, so other texts that begin with an agency's name are left to
  // later rules.
  const known = Object.keys(messages).map(literal).join('|');
  return {
    shape: '',
    pattern: new RegExp(`^(${agencies}):? (${known})$`),
    // "{a}" in a translation is where the agency's name goes. It is put in by a function, so that
    // a "$" in it stays as it is.
    translate: ([agency = '', message = ''], language) =>
      (translated(messages, message, language) ?? message).replaceAll('{a}', () => agency),
  };
}

/** Rules that do more than put parts in other places. The first that matches decides. */
export const phraseRules: readonly TextRule[] = [
  {
    shape: 'Ctrl+Space',
    pattern: /^(.*(?:\+\s*|[⌘⌥⇧]))Space$/s,
    // Only the word "Space" is translated; "Ctrl+" before it is kept.
    translate: ([keys = ''], _language, fragment) => keys + fragment('Space'),
  },
  {
    shape: 'Copy {1}',
    pattern: /^(Copy|Paste) (Title|Description|Location|Keywords|Categories|Category 1|Category 2|Price|Release)$/,
    // The field is translated first and then set into the sentence. Spanish needs it in lower case
    // there, while Dutch and German take it as it comes.
    translate: ([action, field = ''], language, fragment) => {
      const name = fragment(field);
      return action === 'Copy'
        ? pick(language, `Copiar ${name.toLowerCase()}`, `${name} kopiëren`, `${name} kopieren`)
        : pick(language, `Pegar ${name.toLowerCase()}`, `${name} plakken`, `${name} einfügen`);
    },
  },
  {
    shape: 'No {1} to copy',
    pattern: /^No (title|description|location|keywords|categories|price|release) to copy$/,
    translate: ([field = ''], language, fragment) => {
      // The sentence has the field in lower case, but it is looked up with a capital: "title"
      // becomes "Title".
      const name = fragment(field.charAt(0).toUpperCase() + field.slice(1));
      const small = name.toLowerCase();
      return pick(
        language,
        `No hay ${small} para copiar`,
        `Geen ${small} om te kopiëren`,
        `Keine Daten für ${name} zum Kopieren`,
      );
    },
  },
  {
    shape: 'Missing: {1}',
    pattern: /^Missing: (.+)$/s,
    // "Missing: Title, Keywords" is split at the commas, and each label is translated by itself.
    translate: ([labels = ''], language, fragment) =>
      `${pick(language, 'Falta', 'Ontbreekt', 'Fehlt')}: ${labels.split(', ').map(fragment).join(', ')}`,
  },
  {
    shape: 'First uploaded · {1}',
    pattern: /^(First (?:uploaded|online)) · (\d{4})-(\d\d)-(\d\d)$/,
    translate: ([event = '', year, month, day], language, fragment) => {
      // Built from its parts, the date is local midnight. Parsing "2024-05-01" would give midnight
      // UTC, which is still 30 April west of Greenwich. Months count from 0, so 05 becomes 4.
      const date = new Date(Number(year), Number(month) - 1, Number(day));
      return `${fragment(event)} · ${new Intl.DateTimeFormat(language, { dateStyle: 'medium' }).format(date)}`;
    },
  },
  agencyRule('123RF|Storyblocks', agencyMessages),
  agencyRule('AmazingAerials', amazingAerialMessages),
];

const STATUSES =
  'Not eligible|Exclusive lock|Metadata|Needs metadata|To upload|In queue|Queued|Uploaded|Online|Rejected|In review|To correct';

/** Of tooltips: an agency and where a file stands with it. */
export const statusRule: TextRule = {
  shape: '{1}: {2}',
  pattern: new RegExp(`^(.+): (${STATUSES})$`, 's'),
  // The agency's name passes through unchanged.
  translate: ([agency = '', status = ''], _language, fragment) => `${agency}: ${fragment(status)}`,
};

/** Of the marks at keywords: how much they are used, and how well they rank. */
export const usageRule: TextRule = {
  shape: '{1}, {2}',
  pattern: /^(.+ used)(\n|, )(\w+ ranked)$/,
  // The joint is captured, so a line break stays a line break and a comma a comma.
  translate: ([usage = '', joint = '', rank = ''], _language, fragment) => fragment(usage) + joint + fragment(rank),
};

const JOINT = ' · ';

/** Texts put together from several are translated piece by piece; a final full stop belongs to the whole. */
export function translatePieces(
  text: string,
  whole: readonly TextRule[],
  language: string,
  fragment: TranslateFragment,
): string | undefined {
  // `undefined` means the text is not of this kind, unlike a text that is translated to itself.
  if (!text.includes(JOINT)) return undefined;
  // The whole goes first because a sentence can contain the joint itself, as "First uploaded ·
  // 2024-05-01" does, and splitting would hide it from its rule.
  const asOne = translateWithRules(whole, text, language, fragment);
  if (asOne !== undefined) return asOne;
  return text.split(JOINT).map(fragment).join(JOINT);
}
