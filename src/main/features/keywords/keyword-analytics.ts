import Database from 'better-sqlite3';
import type { KeywordAnalyticsRow } from '../../../shared/records/keyword.ts';
import { normalizeKeyword } from '../../../shared/rules/normalized-keyword.ts';
import { itemsOf, textOf } from '../../../shared/rules/text.ts';
import { boundedCount } from '../../platform/bounded-count.ts';
import { firstNotLess } from './sorted-search.ts';

export interface KeywordAnalytics {
  /** By normalized keyword; those without statistics are absent. */
  lookup(terms: unknown): Record<string, KeywordAnalyticsRow>;
  /** The best-placed keywords that go on from the prefix. */
  complete(prefix: unknown, limit?: unknown): string[];
}

const COLUMNS = ['keyword', 'frequency_band', 'average_placement', 'trending_score'];

/** Making one for each comparison takes longer than all the rest of a completion. */
const { compare } = new Intl.Collator();

/** Keeps all keywords in memory. The file is closed again: Windows would not replace an open one. */
export function openKeywordAnalytics(file: string): KeywordAnalytics {
  const byKey = readFrom(file, readRows);
  const keys = [...byKey.keys()].sort();
  return {
    lookup: (terms) => {
      const found: [string, KeywordAnalyticsRow][] = [];
      for (const key of new Set(itemsOf(terms).map(normalizeKeyword))) {
        const row = key ? byKey.get(key) : undefined;
        if (row) found.push([key, row]);
      }
      return Object.fromEntries(found);
    },
    complete: (prefix, limit) => {
      const start = normalizeKeyword(prefix);
      if (start.length < 2) return [];
      const hits: KeywordAnalyticsRow[] = [];
      for (let place = firstNotLess(keys, start); keys[place]?.startsWith(start); place++) {
        const key = keys[place] ?? '';
        const row = byKey.get(key);
        if (row && key !== start && /^\p{L}/u.test(key)) hits.push(row);
      }
      return hits
        .sort((a, b) => a.averagePlacement - b.averagePlacement || compare(a.keyword, b.keyword))
        .slice(0, boundedCount(limit, 8, 20))
        .map(({ keyword }) => keyword);
    },
  };
}

/** All keywords as they are stored. */
export function readKeywords(file: string): string[] {
  return readFrom(file, (database) => database.prepare('SELECT keyword FROM keywords').pluck().all() as string[]);
}

function readFrom<T>(file: string, read: (database: Database.Database) => T): T {
  const database = new Database(file, { readonly: true, fileMustExist: true });
  try {
    const present = database.pragma('table_info(keywords)') as { name: string }[];
    const missing = COLUMNS.find((column) => !present.some(({ name }) => name === column));
    if (missing) throw new Error(`Keyword analytics database is missing the ${missing} column.`);
    return read(database);
  } finally {
    database.close();
  }
}

function readRows(database: Database.Database): Map<string, KeywordAnalyticsRow> {
  const placements = database.prepare('SELECT average_placement FROM keywords').pluck().all();
  const percentile = percentiles(placements.map(Number));
  const rows = new Map<string, KeywordAnalyticsRow>();
  const stored = database.prepare(`SELECT ${COLUMNS.join(', ')} FROM keywords`).raw();
  for (const [keyword, frequencyBand, placement, trend] of stored.iterate() as Iterable<unknown[]>) {
    rows.set(normalizeKeyword(keyword), {
      keyword: textOf(keyword),
      frequencyBand: textOf(frequencyBand),
      averagePlacement: Number(placement),
      positionPercentile: percentile(Number(placement)),
      trendingScore: Number(trend),
    });
  }
  return rows;
}

/** Where a placement stands among all, from 0 to 1; equal ones share the middle of their places. */
function percentiles(placements: number[]): (placement: number) => number {
  const sorted = Float64Array.from(placements).sort();
  const known = new Map<number, number>();
  return (placement) => {
    if (sorted.length < 2) return 0.5;
    const share = known.get(placement) ?? middlePlace(sorted, placement) / (sorted.length - 1);
    known.set(placement, share);
    return share;
  };
}

function middlePlace(sorted: Float64Array, placement: number): number {
  const smaller = firstNotLess(sorted, placement);
  let after = smaller;
  while (sorted[after] === placement) after++;
  return (smaller + after - 1) / 2;
}
