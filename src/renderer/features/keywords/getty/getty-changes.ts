/*
 * Works out what a record's Getty fields become when terms are approved, removed or moved, and
 * stores nothing itself. An edit takes the metadata and hands back a patch with the changed
 * fields, so the same edit can run on several assets. Keywords are compared in their normalized
 * form but kept as written: 'SUNSET' and 'Sunset' are one keyword.
 */
import type { AssetMetadata } from '../../../../shared/records/asset.ts';
import { approve, mappingsOf, normalize } from '../../../../shared/rules/getty-keywords.ts';
import { itemsOf, textOf } from '../../../../shared/rules/text.ts';
import { ui } from '../../../../shared/ui.ts';
import { errorText } from '../../../../shared/values.ts';
import { controlById } from '../../metadata/form/form-controls.ts';
import type { MetadataPatch } from '../../metadata/types.ts';
import { movedBeside } from '../editor/chip-drag.ts';
import type { GettyTerm } from './getty-entry.ts';

const FIELDS = [
  'gettyKeywords',
  'gettyKeywordMappings',
  'gettyKeywordExclusions',
  'gettyKeywordRejections',
  'gettyDictionaryVersion',
] as const;

/** Nothing else of a record is ever changed with Getty's keywords. */
export function gettyFields(metadata: AssetMetadata): MetadataPatch {
  // A field that the record lacks stays out of the patch, rather than being set to undefined.
  return Object.fromEntries(FIELDS.flatMap((field) => (field in metadata ? [[field, metadata[field]]] : [])));
}

export const gettyKeywordsOf = (metadata: AssetMetadata = {}): string[] => itemsOf(metadata.gettyKeywords).map(textOf);

/** With title and description as they stand in the form. */
export function withFormTexts(metadata: AssetMetadata): AssetMetadata {
  // A control that is not on the page gives an empty text, not the one stored in the record.
  const [title, description] = ['title-input', 'description-input'].map((id) => controlById(id)?.value);
  return { ...metadata, title: title ?? '', description: description ?? '' };
}

/** Remembers for which title and description it was made. What is beyond the limit is left out, which `problem` says. */
export function approved(
  metadata: AssetMetadata,
  terms: readonly GettyTerm[],
): { change: MetadataPatch; problem: string } {
  let result = metadata;
  let problem = '';
  for (const { keyword, isCustom } of terms) {
    try {
      // One term at a time, each on top of the last result: if the second of three is refused, the
      // first and third are still approved. Of several errors the last one is told.
      result = approve(result, [keyword], isCustom ? { origin: 'custom' } : {});
    } catch (error) {
      problem = errorText(error);
    }
  }
  return { change: gettyFields(result), problem };
}

/** Removes these keywords, and remembers that nothing automatic may bring them back. */
export function removed(metadata: AssetMetadata, keywords: readonly string[]): MetadataPatch {
  const keys = new Set(keywords.map(normalize));
  // The exclusions are kept normalized and without doubles: with 'sunset' already there, removing
  // 'Sunset' and 'Sea' leaves 'sunset' and 'sea'.
  const excluded = itemsOf(metadata.gettyKeywordExclusions).map(textOf);
  return {
    gettyKeywords: gettyKeywordsOf(metadata).filter((keyword) => !keys.has(normalize(keyword))),
    gettyKeywordMappings: mappingsOf(metadata).filter(({ keyword }) => !keys.has(normalize(keyword))),
    gettyKeywordExclusions: [...new Set([...excluded, ...keys])],
  };
}

export function reordered(
  metadata: AssetMetadata,
  dragged: string,
  target: string,
  isAfter: boolean,
): MetadataPatch | null {
  const keywords = gettyKeywordsOf(metadata);
  const placeOf = (keyword: string) => keywords.findIndex((other) => normalize(other) === normalize(keyword));
  const moved = movedBeside(keywords, placeOf(dragged), placeOf(target), isAfter);
  // The mappings can stay as they are, because they are found by keyword and not by place.
  return moved && { gettyKeywords: moved };
}

/** Where an approved keyword came from, a line for each of its sources. */
export function originOf(metadata: AssetMetadata, keyword: string): { isCustom: boolean; text: string } {
  const rows = mappingsOf(metadata).filter((row) => normalize(row.keyword) === normalize(keyword));
  // A single custom row decides, whatever the other rows of the keyword say.
  if (rows.some(({ origin }) => origin === 'custom')) {
    return { isCustom: true, text: ui('not present in the Getty dictionary') };
  }
  const lines = rows.map(({ source, needsReview, reviewReason }) => {
    // A reason for review goes before the source. A keyword without any mapping ends up with an
    // empty text.
    if (needsReview && reviewReason) return reviewReason;
    return source ? ui`Mapped from: ${source}` : ui('Manually approved');
  });
  return { isCustom: false, text: lines.join('\n') };
}
