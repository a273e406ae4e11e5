/** Dreamstime's subcategory number for each of our category names. */
const IDS: ReadonlyMap<string, string> = new Map([
  ['Abstract', '112'],
  ['Animals/Wildlife', '168'],
  ['Arts', '163'],
  ['Backgrounds/Textures', '141'],
  ['Beauty/Fashion', '175'],
  ['Buildings/Landmarks', '70'],
  ['Business/Finance', '80'],
  ['Celebrities', '178'],
  ['Education', '150'],
  ['Food and drink', '127'],
  ['Healthcare/Medical', '92'],
  ['Holidays', '202'],
  ['Industrial', '100'],
  ['Interiors', '73'],
  ['Miscellaneous', '145'],
  ['Nature', '146'],
  ['Objects', '145'],
  ['Parks/Outdoor', '146'],
  ['People', '162'],
  ['Religion', '128'],
  ['Science', '209'],
  ['Signs/Symbols', '198'],
  ['Sports/Recreation', '123'],
  ['Technology', '148'],
  ['Transportation', '98'],
  ['Vintage', '152'],
]);

/** Empty for a name that is none of ours. */
export function dreamstimeCategoryFor(name: string): string {
  return IDS.get(name) ?? '';
}
