import { countryNames } from './country-names.ts';
import { textOf } from './text.ts';

/** These win over a country's own name. */
const ALIASES = {
  usa: 'United States',
  us: 'United States',
  uk: 'United Kingdom',
  uae: 'United Arab Emirates',
  'the netherlands': 'Netherlands',
};

/** Names that the table has replaced or writes otherwise, and regions that bear another country's name. */
const FURTHER_NAMES = {
  turkey: 'Türkiye',
  'czech republic': 'Czechia',
  'hong kong': 'Hong Kong SAR China',
  hongkong: 'Hong Kong SAR China',
  macau: 'Macao SAR China',
  macao: 'Macao SAR China',
  'ivory coast': 'Côte d’Ivoire',
  burma: 'Myanmar (Burma)',
  swaziland: 'Eswatini',
  'great britain': 'United Kingdom',
  'east timor': 'Timor-Leste',
  'dr congo': 'Congo - Kinshasa',
  'democratic republic of the congo': 'Congo - Kinshasa',
  palestine: 'Palestinian Territories',
  palestina: 'Palestinian Territories',
  palastina: 'Palestinian Territories',
  bonaire: 'Caribbean Netherlands',
  'saint helena': 'St. Helena',
  'saint kitts and nevis': 'St. Kitts & Nevis',
  'saint pierre and miquelon': 'St. Pierre & Miquelon',
  'saint vincent and the grenadines': 'St. Vincent & Grenadines',
  'south georgia and the south sandwich islands': 'South Georgia & South Sandwich Islands',
  'new jersey': 'United States',
  'new mexico': 'United States',
  'northern ireland': 'United Kingdom',
  england: 'United Kingdom',
  scotland: 'United Kingdom',
  wales: 'United Kingdom',
  'new england': 'United States',
  'new south wales': 'Australia',
  holland: 'Netherlands',
  korea: 'South Korea',
  'u s a': 'United States',
  'u s': 'United States',
  'u k': 'United Kingdom',
  'u a e': 'United Arab Emirates',
};

/** Iceland in German, but "Long Island" lies elsewhere: it is a country only where it stands alone. */
const ISLAND = 'island';

/** Enough for the texts of a large library; a full memory starts anew. */
const REMEMBERED_ANSWERS = 50_000;

/** Folded name, in any of the languages, to English name. */
const countryByName = nameTable();
const englishNames = new Set([...(countryNames[0] ?? []).map(folded), ...Object.keys(ALIASES)]);
const rankByName = new Map(
  [...countryByName.keys()]
    .filter((name) => name !== ISLAND)
    .sort((a, b) => b.length - a.length)
    .map((name, rank) => [name, rank]),
);
const longestNameInWords = Math.max(...[...countryByName.keys()].map((name) => name.split(' ').length));
const answers = new Map<string, string>();

/**
 * The English name of the country that a free text such as "Berlin, Deutschland" names, or the empty text.
 * Countries are known in seven languages, with or without accents, in any letter case.
 */
export function countryFromLocation(location: string | null | undefined): string {
  const text = textOf(location);
  const known = answers.get(text);
  if (known !== undefined) return known;
  const name = namedPart(text) ?? longestNameIn(folded(text));
  const country = countryByName.get(name ?? '') ?? '';
  if (answers.size >= REMEMBERED_ANSWERS) answers.clear();
  answers.set(text, country);
  return country;
}

/**
 * The first part between commas, semicolons or bars that is exactly a country. English names go first:
 * Granada and Salvador are towns, and countries in other languages.
 */
function namedPart(location: string): string | undefined {
  const parts = location.split(/[,;|]/).map(folded);
  return parts.find((part) => englishNames.has(part)) ?? parts.find((part) => countryByName.has(part));
}

/** The longest country name that occurs in the text as whole words. */
function longestNameIn(text: string): string | undefined {
  const words = text.split(' ');
  let best: string | undefined;
  for (let start = 0; start < words.length; start += 1) {
    for (let end = start + 1; end <= Math.min(words.length, start + longestNameInWords); end += 1) {
      const name = words.slice(start, end).join(' ');
      if (rankOf(name) < rankOf(best)) best = name;
    }
  }
  return best;
}

function rankOf(name: string | undefined): number {
  return rankByName.get(name ?? '') ?? Number.POSITIVE_INFINITY;
}

/** ASCII words in lower case, separated by single blanks. */
function folded(text: string): string {
  return text
    .normalize('NFD')
    .replace(/[\u0300-\u036f]/g, '')
    .toLowerCase()
    .replaceAll('&', 'and')
    .replace(/[^a-z0-9]+/g, ' ')
    .trim();
}

function nameTable(): Map<string, string> {
  const englishNames = countryNames[0] ?? [];
  const table = new Map<string, string>();
  for (const names of countryNames) {
    for (const [country, name] of names.entries()) table.set(folded(name), englishNames[country] ?? '');
  }
  for (const [name, country] of Object.entries(ALIASES)) table.set(name, country);
  for (const [name, country] of Object.entries(FURTHER_NAMES)) {
    if (!table.has(name)) table.set(name, country);
  }
  return table;
}
