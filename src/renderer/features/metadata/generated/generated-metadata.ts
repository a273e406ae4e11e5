import type { AssetMetadata, AssetRecord } from '../../../../shared/records/asset.ts';
import { itemsOf, textOf, trimmedText } from '../../../../shared/rules/text.ts';
import { editorialPrefix } from '../form/editorial-prefix.ts';
import { MOVEMENTS, SHOT_SPEEDS } from '../form/video-options.ts';
import { foldedKeyword } from '../keywords/keyword-list.ts';
import { applyGettyAiResults } from './getty-selections.ts';

export type GenerationResult = Record<string, unknown>;

/** What an answer says about one field that has a fixed list of choices. */
type GeneratedOption =
  { kind: 'absent' } | { kind: 'not inferred' } | { kind: 'invalid' } | { kind: 'match'; choice: string };

const VIDEO_FIELDS = [
  { name: 'shotSpeed', keys: ['shotSpeed', 'shot_speed'], choices: SHOT_SPEEDS },
  { name: 'movement', keys: ['movement', 'cameraMovement', 'camera_movement'], choices: MOVEMENTS },
] as const;

interface MergedGeneration {
  metadata: AssetMetadata;
  /** Video fields that the answer filled, and those that it looked for in vain. */
  inferred: string[];
  notInferred: string[];
}

/** The asset's metadata with a generation's answer merged in. */
export function mergeGenerated(asset: AssetRecord, result: GenerationResult): MergedGeneration {
  const { gettyOnly } = result;
  const generatedFields = itemsOf(result.generatedFields);
  const mayUpdate = (field: string) => !gettyOnly || generatedFields.includes(field);
  const metadata: AssetMetadata = { ...asset.metadata };

  if (mayUpdate('title')) metadata.title = trimmedText(result.title);
  if (mayUpdate('description')) metadata.description = trimmedText(result.description);
  if (mayUpdate('keywords')) metadata.keywords = uniqueKeywords(result.keywords);
  if (gettyOnly) Object.assign(metadata, echoedTexts(result));
  if (mayUpdate('categories')) {
    const [category, category2] = itemsOf(result.categories).map(textOf);
    Object.assign(metadata, { category: category ?? '', category2: category2 ?? '' });
  }
  const videoFields = asset.isVideo ? VIDEO_FIELDS.filter(({ name }) => mayUpdate(name)) : [];
  const outcomes = videoFields.map(({ name, keys, choices }) => {
    const option = generatedVideoOption(result, keys, choices);
    if (option.kind === 'match') metadata[name] = option.choice;
    if (option.kind === 'invalid') console.warn(`Ignoring unsupported generated ${name} for ${asset.name}.`);
    return { name, kind: option.kind };
  });
  metadata.editorialPrefix = metadata.editorial ? editorialPrefix(asset, metadata.location) : '';

  const fieldsOf = (kind: GeneratedOption['kind']) =>
    outcomes.filter((outcome) => outcome.kind === kind).map(({ name }) => name);
  return {
    metadata: applyGettyAiResults(metadata, result),
    inferred: fieldsOf('match'),
    notInferred: fieldsOf('not inferred'),
  };
}

/** Matches one field of an answer against its choices; "slow-motion" stands for "Slow Motion". */
function generatedVideoOption(
  result: GenerationResult,
  keys: readonly string[],
  choices: readonly string[],
): GeneratedOption {
  const key = keys.find((name) => Object.hasOwn(result, name));
  if (key === undefined) return { kind: 'absent' };
  const value = result[key];
  if (value === null || value === '') return { kind: 'not inferred' };
  const choice = typeof value === 'string' && choices.find((option) => foldedOption(option) === foldedOption(value));
  return choice ? { kind: 'match', choice } : { kind: 'invalid' };
}

/** A Getty-only run sends the texts back with which it was asked, the user's edits included. */
function echoedTexts({ title, description, keywords }: GenerationResult): AssetMetadata {
  return {
    ...(title !== undefined && title !== null && { title: textOf(title) }),
    ...(description !== undefined && description !== null && { description: textOf(description) }),
    ...(Array.isArray(keywords) && { keywords: keywords.map(textOf) }),
  };
}

/** Each keyword stands where it came first, spelt as it came last. */
function uniqueKeywords(keywords: unknown): string[] {
  const words = itemsOf(keywords).map(trimmedText).filter(Boolean);
  return [...new Map(words.map((word) => [foldedKeyword(word), word])).values()];
}

function foldedOption(text: string): string {
  return text.toLocaleLowerCase().replace(/[^a-z0-9]/g, '');
}
