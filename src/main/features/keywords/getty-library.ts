import { createHash } from 'node:crypto';
import Database from 'better-sqlite3';
import { type GettyDictionary, normalize } from '../../../shared/rules/getty-keywords.ts';
import { boundedCount } from '../../platform/bounded-count.ts';

/** Getty's own vocabulary, in memory. */
export interface GettyKeywordLibrary extends GettyDictionary {
  count: number;
  complete(prefix: unknown, limit?: unknown): string[];
}

/** Reads all at once and closes the file again: Windows would not replace an open one. */
export function openGettyKeywordLibrary(file: string): GettyKeywordLibrary {
  const rows = readRows(file);
  const terms = new Map(rows.map(({ keyword }) => [normalize(keyword), String(keyword)]));
  return {
    // It is stored with every approved keyword: the same rows must always give the same text.
    version: createHash('sha256').update(JSON.stringify(rows)).digest('hex'),
    terms,
    count: terms.size,
    complete: (prefix, limit) => {
      const start = normalize(prefix);
      if (start.length < 2) return [];
      const hits = [...terms].filter(([key]) => key.startsWith(start)).map(([, term]) => term);
      return hits.sort().slice(0, boundedCount(limit, 8, 20));
    },
  };
}

function readRows(file: string): { keyword_id: number; keyword: string }[] {
  const database = new Database(file, { readonly: true, fileMustExist: true });
  try {
    const all = database.prepare('SELECT keyword_id, keyword FROM keywords ORDER BY keyword_id');
    return all.all() as { keyword_id: number; keyword: string }[];
  } finally {
    database.close();
  }
}
