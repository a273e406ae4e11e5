/** Words that say nothing about a picture. */
export const silentWords = new Set(
  `a an and are as at be by do for from he her his i if in into is it its me my no not of off on or our out over she so
  some than that the their them then they this to up us was we were what when which who will with without you your used
  usually having being made make something someone one two very any other such can has have had have more most especially
  often etc between through title description existing keywords`.split(/\s+/),
);

export interface Vocabulary {
  /**
   * Ids run from 0 to one below this number, so relateWords and the vector table can use an id as
   * a row number.
   */
  size: number;
  /** Singular and plural are one word; undefined for what says nothing, or is not known. */
  idOf(word: string): number | undefined;
}

export function createVocabulary(tokens: readonly string[]): Vocabulary {
  const words = tokens.filter((token) => /^[a-z]{2,}$/.test(token) && !silentWords.has(token));
  const known = new Set(words);
  // Endings are tried in order, and a shorter form counts only when it is itself a known token:
  // "berries" gives "berry", while "lakes" passes over "lak" and ends at "lake". A plural without
  // a known singular keeps its own id, and "glass" is left whole.
  const singular = (word: string) => {
    if (word.endsWith('ss')) return word;
    const forms = [word.replace(/ies$/, 'y'), word.replace(/es$/, ''), word.replace(/s$/, '')];
    return forms.find((form) => form !== word && known.has(form)) ?? word;
  };
  const ids = new Map([...new Set(words.map(singular))].map((word, id) => [word, id]));
  return { size: ids.size, idOf: (word) => (silentWords.has(word) ? undefined : ids.get(singular(word))) };
}
