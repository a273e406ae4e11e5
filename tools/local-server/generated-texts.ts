import { categoriesFor } from '../../src/shared/rules/shutterstock-categories.ts';
import { itemsOf, textOf, trimmedText } from '../../src/shared/rules/text.ts';
import { isRecord } from '../../src/shared/values.ts';
import type { NearestKeywords } from './nearest-keywords.ts';

type Fields = Record<string, unknown>;
export type GeneratedTexts = Fields;

const TITLE = 200;
const DESCRIPTION = 70;

/**
 * Words for a file that nobody has looked at: from its name, its place and the keywords that lie nearest to them.
 * A request for Getty keywords alone gets back what it brought, and only what it lacks is written.
 */
export function generateTexts(
  { settings, context }: Record<'settings' | 'context', Fields>,
  findNearest: NearestKeywords,
): GeneratedTexts {
  const given = isRecord(context.metadata) ? context.metadata : {};
  const isVideo = context.isVideo === true;
  const words = wordsOf(textOf(context.name));
  const place = settings.includeLocation === false ? '' : trimmedText(given.location);
  const near = findNearest(words, 60);
  const names = near.map(({ keyword }) => keyword);
  const subject = capitalised(words.join(' '));
  const where = place ? ` in ${place}` : '';
  const view = names.length > 2 ? `, a view of ${names[0]}, ${names[1]} and ${names[2]}` : '';
  const priority = listed(settings.priorityKeywords);
  const avoided = new Set(listed(settings.avoidTerms).map((term) => term.toLowerCase()));
  const keywords = [...new Set([...words, ...priority, ...listed(place), ...names])]
    .filter((keyword) => !avoided.has(keyword.toLowerCase()))
    .slice(0, Number(settings.keywordMax) || 50);
  const texts: Fields = {
    title: `${subject}${where}${view}`.slice(0, TITLE).trim(),
    description: `${subject}${where}`.slice(0, DESCRIPTION).trim(),
    keywords,
    categories: nearestCategories(keywords, isVideo),
    ...(isVideo && { shotSpeed: 'Real Time', movement: 'Pan' }),
  };
  if (settings.generateGetty !== true) return texts;

  const dictionary = {
    gettyDictionaryVersion: 'stand-in',
    gettyKeywordMappings: near.flatMap(({ getty }) => getty ?? []).slice(0, 25),
  };
  if (settings.generationMode !== 'getty') return { ...texts, ...dictionary };
  const missing = ['title', 'description', 'keywords'].filter(
    (field) => !trimmedText(given[field]) && itemsOf(given[field]).length === 0,
  );
  const kept = { title: given.title, description: given.description, keywords: given.keywords };
  const written = Object.fromEntries(missing.map((field) => [field, texts[field]]));
  return { ...kept, ...written, ...dictionary, gettyOnly: true, generatedFields: missing, replaceGetty: true };
}

/** "fail-harbour_boats 0123.jpg" speaks of a harbour and boats. */
function wordsOf(name: string): string[] {
  const stem = name.replace(/\.[^.]*$/, '').toLowerCase();
  const words = stem.match(/\p{L}{3,}/gu) ?? [];
  return words.length > 0 ? [...new Set(words)] : ['photograph'];
}

function nearestCategories(keywords: readonly string[], isVideo: boolean): string[] {
  const categories = categoriesFor(isVideo);
  const isNear = (category: string) =>
    category
      .toLowerCase()
      .split(/[^a-z]+/)
      .some((word) => keywords.some((keyword) => word.startsWith(keyword) || keyword.startsWith(word.slice(0, -1))));
  return [...categories.filter(isNear), 'Nature', 'Objects'].slice(0, 2);
}

const listed = (terms: unknown): string[] =>
  textOf(terms)
    .split(',')
    .map((term) => term.trim())
    .filter(Boolean);

const capitalised = (text: string): string => text.charAt(0).toUpperCase() + text.slice(1);
