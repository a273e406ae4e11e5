import { textOf } from './text.ts';

/** The form in which statistics, suggestions and the page compare keywords. */
export function normalizeKeyword(keyword: unknown): string {
  return textOf(keyword).normalize('NFKC').trim().toLocaleLowerCase();
}
