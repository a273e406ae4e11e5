import { agencies } from '../../shared/agencies/index.ts';
import { accountStrings, translateAccountText } from '../../shared/translation/account-texts.ts';
import { literal, rule, type TextRule, translateWithRules } from '../../shared/translation/rule.ts';
import { localeIndex, type Translations } from '../../shared/translation/table.ts';
import { attributeStrings } from './attribute-strings.ts';
import { phraseRules, statusRule, translatePieces, usageRule } from './phrase-rules.ts';
import { uiStrings } from './ui-strings.ts';

const literalLength = (shape: string) => shape.replace(/\{\d\}/g, '').length;
const folded = (text: string): string => text.replace(/\s+/g, ' ');

const entries = [accountStrings, uiStrings].flatMap((table) => Object.entries(table));
const hasParts = (text: string) => /\{\d#?\}/.test(text);

/** All fixed texts, by the text with every run of blanks as one. */
const texts = new Map<string, Translations>(entries.map(([text, translations]) => [folded(text), translations]));

/** The texts with parts; of two that match the one that says more itself decides. */
const rulesOf = (table: readonly (readonly [string, Translations])[]): readonly TextRule[] =>
  table
    .filter(([text]) => hasParts(text))
    .map(([text, translations]) => rule(folded(text), ...translations))
    .sort((a, b) => literalLength(b.shape) - literalLength(a.shape));

const shapes = rulesOf(entries);
const joinedShapes = shapes.filter(({ shape }) => shape.includes(' · '));
const attributeShapes = [statusRule, usageRule, ...rulesOf(Object.entries(attributeStrings))];

const MOST_KNOWN = 5000;

type Find = (source: string, language: string) => string | undefined;

/** Keeps the answers of one language: the same few hundred texts are asked for again and again. */
function remembered(find: Find): Find {
  const known = new Map<string, string | undefined>();
  let knownLanguage = '';
  return (source, language) => {
    if (language !== knownLanguage || known.size > MOST_KNOWN) known.clear();
    knownLanguage = language;
    const present = known.get(source);
    if (present !== undefined || known.has(source)) return present;
    const answer = localeIndex(language) === undefined ? undefined : find(source, language);
    known.set(source, answer);
    return answer;
  };
}

/** An interface text in another language; undefined when it has no translation. English has none. */
export const lookUp = remembered((source, language) => {
  const text = folded(source);
  const index = localeIndex(language) ?? 0;
  return (
    texts.get(text)?.[index] ??
    accountText(text, language) ??
    byRule(text, language) ??
    objection(text, language) ??
    bySentence(text, language)
  );
});

function accountText(text: string, language: string): string | undefined {
  const translated = translateAccountText(text, language);
  return translated === text ? undefined : translated;
}

const LABELS = agencies.map(({ name, shortName = name }) => literal(shortName)).join('|');
/** "Shutterstock / Pond5: Photo must be …", or "Depositphotos requires …" */
const OBJECTION = new RegExp(`^((?:${LABELS})(?: / (?:${LABELS}))*)(?:: | (?=[a-z]))(.+)$`, 's');

/** What agencies object to in a file, after their names. */
function objection(text: string, language: string): string | undefined {
  const [, names = '', message = ''] = OBJECTION.exec(text) ?? [];
  const translated = message === '' ? undefined : lookUp(message, language);
  return translated && `${names}: ${translated}`;
}

/** One objection of an agency may follow another. */
function bySentence(text: string, language: string): string | undefined {
  const sentences = text.split(/(?<=\.) /);
  if (sentences.length === 1) return undefined;
  const translated = sentences.map((sentence) => lookUp(sentence, language));
  return translated.includes(undefined) ? undefined : translated.join(' ');
}

function byRule(text: string, language: string): string | undefined {
  const fragment = (part: string) => lookUp(part, language) ?? withoutStop(part, language) ?? part;
  return (
    translateWithRules(phraseRules, text, language, fragment) ??
    translatePieces(text, joinedShapes, language, fragment) ??
    translateWithRules(shapes, text, language, fragment)
  );
}

/** What ends a sentence may be a text that has no full stop elsewhere. */
function withoutStop(text: string, language: string): string | undefined {
  const translated = text.endsWith('.') ? lookUp(text.slice(0, -1), language) : undefined;
  return translated && `${translated}.`;
}

export const translateText = (source: string, language: string): string => lookUp(source, language) ?? source;

const lookUpAttribute = remembered((source, language) => {
  const fragment = (part: string) => translateText(part, language);
  return lookUp(source, language) ?? translateWithRules(attributeShapes, source, language, fragment);
});

/** Of a tooltip or spoken label, where nobody types: looser shapes count too. */
export const translateAttribute = (source: string, language: string): string =>
  lookUpAttribute(source, language) ?? source;
