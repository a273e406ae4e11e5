import { trimmedText } from './text.ts';

/** One of our category names, which are Shutterstock's, with the Adobe Stock category it stands for. */
export type CategoryMapping = readonly [name: string, adobeId: string, adobeName: string, imageOnly?: boolean];

const MAPPINGS = frozenRows([
  ['Abstract', '8', 'Graphic Resources', true],
  ['Animals/Wildlife', '1', 'Animals'],
  ['Arts', '8', 'Graphic Resources'],
  ['Backgrounds/Textures', '8', 'Graphic Resources'],
  ['Beauty/Fashion', '12', 'Lifestyle', true],
  ['Buildings/Landmarks', '2', 'Buildings and Architecture'],
  ['Business/Finance', '3', 'Business'],
  ['Celebrities', '13', 'People', true],
  ['Education', '12', 'Lifestyle'],
  ['Food and drink', '7', 'Food'],
  ['Healthcare/Medical', '16', 'Science'],
  ['Holidays', '21', 'Travel'],
  ['Industrial', '10', 'Industry'],
  ['Interiors', '2', 'Buildings and Architecture', true],
  ['Miscellaneous', '8', 'Graphic Resources', true],
  ['Nature', '5', 'The Environment'],
  ['Objects', '8', 'Graphic Resources'],
  ['Parks/Outdoor', '5', 'The Environment', true],
  ['People', '13', 'People'],
  ['Religion', '15', 'Culture and Religion'],
  ['Science', '16', 'Science'],
  ['Signs/Symbols', '8', 'Graphic Resources'],
  ['Sports/Recreation', '18', 'Sports'],
  ['Technology', '19', 'Technology'],
  ['Transportation', '20', 'Transport'],
  ['Vintage', '8', 'Graphic Resources', true],
]);

const VIDEO_MAPPINGS = frozenRows(MAPPINGS.filter(([, , , imageOnly]) => !imageOnly));

/** Spellings that stored metadata may still hold. */
const FORMER_NAMES: ReadonlyMap<string, string> = new Map([
  ['Art', 'Arts'],
  ['Food and Drink', 'Food and drink'],
]);

/** The categories offered for a still, or for a video. */
export function mappingsFor(isVideo = false): readonly CategoryMapping[] {
  return isVideo ? VIDEO_MAPPINGS : MAPPINGS;
}

export function categoriesFor(isVideo = false): string[] {
  return mappingsFor(isVideo).map(([name]) => name);
}

/** The trimmed name in today's spelling; whether it is one of the categories is not checked. */
export function normalize(value: unknown): string {
  const name = trimmedText(value);
  return FORMER_NAMES.get(name) ?? name;
}

function frozenRows(rows: readonly CategoryMapping[]): readonly CategoryMapping[] {
  return Object.freeze(rows.map((row) => Object.freeze(row)));
}
