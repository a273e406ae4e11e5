import { silentWords, type WordNet } from './wordnet.ts';

export const DIMENSIONS = 768;
const PLACES = 24;

/**
 * Gives words a vector by what they mean, so that "lake" lies near "pond" and "water": every word and every
 * meaning marks some fixed places, and a meaning adds what it is a kind of.
 */
export function createWordVectors(net: WordNet, counts: Map<string, number>): (word: string) => Float32Array {
  const known = new Map<string, Float32Array>();

  const meaningVector = (id: string): Float32Array => {
    const found = known.get(id);
    if (found) return found;
    const vector = new Float32Array(DIMENSIONS);
    // Stored before it is finished, because some meanings point at each other.
    known.set(id, vector);
    const { above, words } = net.meanings.get(id) ?? { above: [], words: [] };
    mark(vector, id, 1);
    for (const word of words) mark(vector, word, 0.4 * Math.min(1, 60 / (net.uses.get(word) ?? 1)));
    for (const higher of above) add(vector, meaningVector(higher), 0.5 / Math.sqrt(above.length));
    return vector;
  };

  const sensesOf = (word: string) =>
    net.senses.get(word) ??
    net.senses.get(word.replace(/ies$/, 'y')) ??
    net.senses.get(word.replace(/(es|s|ing|ed)$/, ''));

  return (word) => {
    const vector = new Float32Array(DIMENSIONS);
    if (silentWords.has(word)) return vector;
    mark(vector, word, 1);
    const senses = sensesOf(word);
    for (const [id, weight] of senses ?? []) add(vector, meaningVector(id), weight);
    // Words that everybody uses say less about a text, unknown ones almost nothing.
    const rarity = Math.min(1, 1 / Math.log10(10 + (counts.get(word) ?? 0) / 200));
    const size = ((senses ? 1 : 0.3) * rarity) / Math.hypot(...vector);
    return vector.map((value) => value * size);
  };
}

function add(vector: Float32Array, other: Float32Array, factor: number): void {
  for (let k = 0; k < DIMENSIONS; k++) vector[k] = (vector[k] ?? 0) + (other[k] ?? 0) * factor;
}

/** Adds or takes away a weight at places that follow from the name alone. */
function mark(vector: Float32Array, name: string, weight: number): void {
  let random = 2166136261;
  for (const character of name) random = Math.imul(random ^ (character.codePointAt(0) ?? 0), 16777619);
  for (let i = 0; i < PLACES; i++) {
    random ^= random << 13;
    random ^= random >>> 17;
    random ^= random << 5;
    const place = (random >>> 0) % DIMENSIONS;
    vector[place] = (vector[place] ?? 0) + (random & 0x10000 ? weight : -weight);
  }
}
