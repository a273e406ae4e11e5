/*
 * Makes up the metadata of a submitted job without opening its pictures. The file's name, the
 * metadata that came with the request and the place are joined into one text, for which the
 * caller's findNearest returns keywords. These feed the title, the keyword list and the Getty
 * mappings, and the finished keyword list then picks the categories. The time of capture steps in
 * where words are lacking. No state is kept between calls.
 */
import { unique } from '../../src/shared/rules/getty-keywords.ts';
import { categoriesFor } from '../../src/shared/rules/shutterstock-categories.ts';
import { itemsOf, textOf, trimmedText } from '../../src/shared/rules/text.ts';
import { isRecord } from '../../src/shared/values.ts';
import type { NearestKeywords } from './nearest-keywords.ts';

type Fields = Record<string, unknown>;
export type GeneratedTexts = Fields;

const TITLE = 200;
const DESCRIPTION = 70;

/**
 * Words for a file that nobody has looked at: from all that the request tells of it, and the keywords that lie nearest.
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
  const moment = momentOf(context.technical);
  // The first of these that is not empty wins: "harbour_boats.jpg" without a title becomes
  // "Harbour boats". When only the place is left it is the subject itself, so the next line does
  // not add it a second time.
  const subject = trimmedText(given.title) || capitalised(words.join(' ')) || place || moment;
  const where = place && subject !== place ? ` in ${place}` : '';
  const told = [given.title, ...itemsOf(given.keywords), words.join(' '), given.description, place].map(textOf);
  const near = findNearest(told.join(', '), 60);
  const names = near.map(({ keyword }) => keyword);
  const said = `${subject} ${place}`.toLowerCase();
  // Comparing only the first five letters lets "harbours" count as said by "Harbour boats",
  // through "harbo". One such word is enough to keep a whole phrase out of the title's "with"
  // part.
  const isSaid = (keyword: string) => keyword.split(' ').some((word) => said.includes(word.slice(0, 5)));
  const others = near.flatMap(({ keyword, isTelling }) => (isTelling && !isSaid(keyword) ? [keyword] : []));
  const view = others.length > 2 ? ` with ${others[0]}, ${others[1]} and ${others[2]}` : '';
  const priority = listed(settings.priorityKeywords);
  const avoided = new Set(listed(settings.avoidTerms).map((term) => term.toLowerCase()));
  // Order decides what survives the cut at the end: priority terms come first, words of the file's
  // name late. Avoided terms go before the cut, so they take up no room, and they remove even a
  // priority term. A limit that is absent, zero or not a number means 50.
  const keywords = unique([
    ...priority,
    ...listed(place),
    ...names,
    ...words,
    ...(names.length > 0 ? [] : moment.toLowerCase().split(' ')),
  ])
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
  // What was brought is spread first and the written fields over it, so only the empty ones are
  // replaced. If just the keywords were lacking, generatedFields is ["keywords"] and the title
  // returns unchanged.
  const kept = { title: given.title, description: given.description, keywords: given.keywords };
  const written = Object.fromEntries(missing.map((field) => [field, texts[field]]));
  return { ...kept, ...written, ...dictionary, gettyOnly: true, generatedFields: missing, replaceGetty: true };
}

/** What cameras, telephones and other programs call every file. */
const FILE_WORDS = new Set(
  'dsc dscf dscn img image pxl dji gopr mvi mov vid video pano burst hdr dxo photo picture scan screenshot untitled copy edit edited final export whatsapp'.split(
    ' ',
  ),
);

/** "fail-harbour_boats 0123.jpg" speaks of a harbour and boats, "DSC_4534.jpg" of nothing. */
function wordsOf(name: string): string[] {
  const stem = name.replace(/\.[^.]*$/, '').toLowerCase();
  return [...new Set(stem.match(/\p{L}{3,}/gu) ?? [])].filter((word) => !FILE_WORDS.has(word));
}

const SEASONS = ['Winter', 'Spring', 'Summer', 'Autumn'];
const HOURS = ['night', 'morning', 'afternoon', 'evening'];

/** All that is known of a photo without words is when it was taken; the time of its file tells not even that. */
function momentOf(technical: unknown): string {
  const { captured, captureDateSource } = isRecord(technical) ? technical : {};
  const [, month, hour] = /^\d{4}\D(\d\d)\D\d\d(?:\D+(\d\d))?/.exec(textOf(captured)) ?? [];
  if (!month || captureDateSource === 'modified_fallback') return 'Photograph';
  // The remainder puts December beside January and February: 12 gives 0, Winter; 7 gives 2,
  // Summer. Hours fall into quarters of the day, so 15 gives 2, "afternoon".
  const season = SEASONS[Math.trunc((Number(month) % 12) / 3)];
  return `${season} ${hour ? HOURS[Math.trunc(Number(hour) / 6)] : 'day'}`;
}

function nearestCategories(keywords: readonly string[], isVideo: boolean): string[] {
  const categories = categoriesFor(isVideo);
  // Short words such as "and" are skipped. Dropping the last letter of a category's word joins
  // singular and plural: "animals" is near to the keyword "animal" as well as "animals".
  const isNear = (category: string) =>
    category
      .toLowerCase()
      .split(/[^a-z]+/)
      .filter((word) => word.length > 3)
      .some((word) => keywords.some((keyword) => word.startsWith(keyword) || keyword.startsWith(word.slice(0, -1))));
  // The two fixed names fill up the list when fewer than two categories are near; the set keeps
  // either from standing twice.
  return [...new Set([...categories.filter(isNear), 'Nature', 'Objects'])].slice(0, 2);
}

const listed = (terms: unknown): string[] =>
  textOf(terms)
    .split(',')
    .map((term) => term.trim())
    .filter(Boolean);

const capitalised = (text: string): string => text.charAt(0).toUpperCase() + text.slice(1);
