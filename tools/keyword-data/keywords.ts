import Database from 'better-sqlite3';
import { silentWords } from './vocabulary.ts';
import { type Meaning, readIndex, wordsOfTerm } from './wordnet.ts';

export interface Keyword {
  keyword: string;
  /** How often people use it; stands in for how often it is bought. */
  used: number;
}

const WORDS = 6000;
const PHRASES = 1000;
/** Rarer words make phrases for specialists, and everybody's adjectives say nothing. */
const USED_IN_PHRASES = 400;
const TELLING = 15_000;
const indecent = /sex|fuck|shit|bitch|whore|slut|\b(ass|tits?|dick|cock|prick|birth canal)\b/;

/**
 * What can be seen in pictures, by WordNet's groups: acts, animals, things, bodies, events, feelings, food, places,
 * people, weather, plants, substances, times.
 */
const PICTURED = new Set([4, 5, 6, 8, 11, 12, 13, 15, 17, 18, 19, 20, 27, 28]);

/** The most used words and phrases for what pictures show, as far as the model understands them. */
export function chooseKeywords(
  meanings: ReadonlyMap<string, Meaning>,
  tokens: readonly string[],
  counts: ReadonlyMap<string, number>,
  isUsable: (phrase: string) => boolean = () => true,
): Keyword[] {
  const known = new Set(tokens);
  const useOf = (term: string) => Math.min(...wordsOfTerm(term).map((word) => counts.get(word) ?? 0));
  const isKnown = ([term]: [string, unknown]) =>
    /^[a-z][a-z ]{2,}$/.test(term) &&
    !indecent.test(term) &&
    wordsOfTerm(term).every((word) => !silentWords.has(word) && known.has(word));
  const isPictured = ([, [first = '', second = '']]: [string, string[]]) => {
    const [common, other] = [meanings.get(first), meanings.get(second)];
    return !common?.isNamed && (PICTURED.has(common?.group ?? 0) || PICTURED.has(other?.group ?? 0));
  };
  const nouns = readIndex('noun').filter(isKnown).filter(isPictured);
  const qualities = readIndex('adj')
    .filter(isKnown)
    .filter(([term]) => useOf(term) < TELLING);
  const words = [...nouns, ...qualities].map(([term]) => term).filter((term) => !term.includes(' '));
  const phrases = nouns
    .map(([term]) => term)
    .filter((term) => term.includes(' ') && useOf(term) >= USED_IN_PHRASES && isUsable(term));
  const told = countPhrases(meanings, phrases);
  return [
    ...mostUsed(words, useOf, WORDS),
    ...mostUsed(phrases, (phrase) => (told.get(phrase) ?? 0) * 20, PHRASES),
  ].sort(byUse);
}

function mostUsed(terms: string[], useOf: (term: string) => number, most: number): Keyword[] {
  return [...new Set(terms)]
    .map((keyword) => ({ keyword, used: useOf(keyword) }))
    .filter(({ used }) => used > 2)
    .sort(byUse)
    .slice(0, most);
}

const byUse = (a: Keyword, b: Keyword) => b.used - a.used || (a.keyword < b.keyword ? -1 : 1);

/** How often each phrase stands in WordNet's explanations, also in the plural. */
function countPhrases(meanings: ReadonlyMap<string, Meaning>, phrases: string[]): Map<string, number> {
  const found = new Map(phrases.map((phrase) => [phrase, 0]));
  const beginnings = new Set(phrases.map((phrase) => wordsOfTerm(phrase)[0]));
  for (const { explanation } of meanings.values()) {
    for (const [start, word] of explanation.entries()) {
      if (!beginnings.has(word)) continue;
      for (const length of [2, 3]) {
        const told = explanation.slice(start, start + length).join(' ');
        const phrase = found.has(told) ? told : told.replace(/s$/, '');
        const count = found.get(phrase);
        if (count !== undefined) found.set(phrase, count + 1);
      }
    }
  }
  return found;
}

/** Placement, frequency and trend of each keyword, as the analytics of real sales would give them. */
export function writeAnalytics(file: string, keywords: Keyword[]): void {
  const rows = keywords.map(({ keyword, used }, rank) => [
    keyword,
    frequencyBand(used),
    1 + (49 * rank) / keywords.length,
    rank % 50 === 7 ? 1.5 : 0,
  ]);
  const columns = 'frequency_band TEXT NOT NULL, average_placement REAL NOT NULL, trending_score REAL NOT NULL';
  writeTable(file, `keyword TEXT PRIMARY KEY, ${columns}`, rows);
}

/** The terms of an agency that only takes keywords of its own list. */
export function writeTerms(file: string, keywords: Keyword[]): void {
  const capitalised = (keyword: string) => keyword.replace(/(^|[ -])[a-z]/g, (start) => start.toUpperCase());
  const rows = keywords.map(({ keyword }, index) => [index + 1, capitalised(keyword)]);
  writeTable(file, 'keyword_id INTEGER PRIMARY KEY, keyword TEXT NOT NULL', rows);
}

function frequencyBand(used: number): string {
  if (used < 10) return '0-10';
  if (used < 100) return '10-100';
  return used < 500 ? '100-500' : '500-5000';
}

function writeTable(file: string, columns: string, rows: (string | number)[][]): void {
  const database = new Database(file);
  database.exec(`CREATE TABLE keywords (${columns})`);
  const insert = database.prepare(`INSERT INTO keywords VALUES (${rows[0]?.map(() => '?').join(', ')})`);
  database.transaction(() => {
    for (const row of rows) insert.run(row);
  })();
  database.close();
}
