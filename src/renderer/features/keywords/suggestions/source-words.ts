import { normalizeKeyword } from '../../../../shared/rules/normalized-keyword.ts';
import { ignoredEnglishWords } from './ignored-words.ts';

/** The telling words of a text, each once, without those that are keywords already. */
export function sourceWords(text: string, keywords: readonly string[]): string[] {
  const present = new Set(keywords.map(normalizeKeyword));
  const words = (text.match(/[\p{L}\p{N}]+(?:['’][\p{L}\p{N}]+)?/gu) ?? []).map(normalizeKeyword);
  const isTelling = (word: string) =>
    word.length > 1 && /\p{L}/u.test(word) && !ignoredEnglishWords.has(word.replace('’', "'")) && !present.has(word);
  return [...new Set(words.filter(isTelling))];
}
