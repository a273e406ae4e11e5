import Database from 'better-sqlite3';
import { silentWords, wordsOf } from './wordnet.ts';

export interface Keyword {
  keyword: string;
  /** How often people use it; stands in for how often it is bought. */
  used: number;
}

/** The most used nouns, adjectives and phrases of up to three words that the model understands. */
export function chooseKeywords(tokens: string[], counts: Map<string, number>, most: number): Keyword[] {
  const known = new Set(tokens);
  const isKeyword = (words: string[]) =>
    words.length <= 3 && words.every((word) => !silentWords.has(word) && known.has(word));
  const used = new Map<string, number>();
  for (const keyword of [...wordsOf('noun'), ...wordsOf('adj')]) {
    const words = keyword.split(' ');
    if (!/^[a-z][a-z -]{2,}$/.test(keyword) || !isKeyword(words)) continue;
    const count = Math.min(...words.map((word) => counts.get(word) ?? 0));
    if (count > 2) used.set(keyword, words.length > 1 ? Math.ceil(Math.sqrt(count)) : count);
  }
  return [...used]
    .map(([keyword, count]) => ({ keyword, used: count }))
    .sort((a, b) => b.used - a.used || (a.keyword < b.keyword ? -1 : 1))
    .slice(0, most);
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
