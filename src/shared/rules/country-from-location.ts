import { textOf } from './text.ts';

/** The officially assigned ISO 3166-1 codes, in alphabetical order. */
const REGIONS = `
  AD AE AF AG AI AL AM AO AQ AR AS AT AU AW AX AZ BA BB BD BE BF BG BH BI BJ BL BM BN BO BQ BR BS BT BV BW BY BZ
  CA CC CD CF CG CH CI CK CL CM CN CO CR CU CV CW CX CY CZ DE DJ DK DM DO DZ EC EE EG EH ER ES ET FI FJ FK FM FO FR
  GA GB GD GE GF GG GH GI GL GM GN GP GQ GR GS GT GU GW GY HK HM HN HR HT HU ID IE IL IM IN IO IQ IR IS IT JE JM JO JP
  KE KG KH KI KM KN KP KR KW KY KZ LA LB LC LI LK LR LS LT LU LV LY
  MA MC MD ME MF MG MH MK ML MM MN MO MP MQ MR MS MT MU MV MW MX MY MZ NA NC NE NF NG NI NL NO NP NR NU NZ OM
  PA PE PF PG PH PK PL PM PN PR PS PT PW PY QA RE RO RS RU RW SA SB SC SD SE SG SH SI SJ SK SL SM SN SO SR SS ST SV SX
  SY SZ TC TD TF TG TH TJ TK TL TM TN TO TR TT TV TW TZ UA UG UM US UY UZ VA VC VE VG VI VN VU WF WS YE YT ZA ZM ZW
`
  .trim()
  .split(/\s+/);

const LANGUAGES = ['en', 'nl', 'es', 'de', 'fr', 'it', 'pt'];

/** These win over a country's own name. */
const ALIASES = { usa: 'US', us: 'US', uk: 'GB', uae: 'AE', 'the netherlands': 'NL' };

/** Everyday names that the Unicode data has replaced or keeps only in a long form. */
const FORMER_AND_SHORT_NAMES = {
  turkey: 'TR',
  'czech republic': 'CZ',
  'hong kong': 'HK',
  macau: 'MO',
  macao: 'MO',
  'ivory coast': 'CI',
  burma: 'MM',
  swaziland: 'SZ',
  'great britain': 'GB',
  'east timor': 'TL',
  'dr congo': 'CD',
  'democratic republic of the congo': 'CD',
};

/** Enough for the texts of a large library; a full memory starts anew. */
const REMEMBERED_ANSWERS = 50_000;

/** Folded name, in any of the languages, to English name. */
const countryByName = nameTable();
const rankByName = new Map(
  [...countryByName.keys()].sort((a, b) => b.length - a.length).map((name, rank) => [name, rank]),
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

/** The first part between commas, semicolons or bars that is exactly a country. */
function namedPart(location: string): string | undefined {
  return location
    .split(/[,;|]/)
    .map(folded)
    .find((part) => countryByName.has(part));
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
  const table = new Map<string, string>();
  const englishNames = regionNames('en');
  const add = (name: string, region: string) => table.set(name, englishNames.of(region) ?? '');
  for (const language of LANGUAGES) {
    const names = regionNames(language);
    for (const region of REGIONS) {
      const name = folded(names.of(region) ?? '');
      if (name) add(name, region);
    }
  }
  for (const [name, region] of Object.entries(ALIASES)) add(name, region);
  for (const [name, region] of Object.entries(FORMER_AND_SHORT_NAMES)) {
    if (!table.has(name)) add(name, region);
  }
  return table;
}

function regionNames(language: string): Intl.DisplayNames {
  return new Intl.DisplayNames([language], { type: 'region', fallback: 'none' });
}
