/*
 * Merges the dictionary keywords of an answer into an asset's Getty keywords and their mapping
 * rows. Earlier rows made by this merge are removed first, with the keywords that rest on them
 * alone; then each new selection is added if it is usable, not refused, not yet present and within
 * the limit. The metadata passed in is not changed, as the result is a new object.
 */
import type { AssetMetadata, GettyKeywordMapping } from '../../../../shared/records/asset.ts';
import { contextKey, GETTY_KEYWORD_LIMIT, mappingsOf, normalize } from '../../../../shared/rules/getty-keywords.ts';
import { itemsOf, textOf, trimmedText } from '../../../../shared/rules/text.ts';

/** Marks the rows that this merge owns. */
const SELECTED_BY_AI = 'openai-dictionary';

type Row = Record<string, unknown>;

/** The metadata with the server's selections from the Getty dictionary in place of its earlier ones. */
export function applyGettyAiResults(metadata: AssetMetadata, result: Row): AssetMetadata {
  if (!Array.isArray(result.gettyKeywordMappings)) return metadata;
  // A replacing answer also empties exclusions and rejections, so keywords refused earlier can be
  // selected again.
  const start: AssetMetadata = result.replaceGetty
    ? {
        ...metadata,
        gettyKeywords: [],
        gettyKeywordMappings: [],
        gettyKeywordExclusions: [],
        gettyKeywordRejections: [],
      }
    : metadata;
  // Both lists are fresh arrays from `filter`, so the pushes below do not reach the stored
  // metadata.
  const { keywords, rows } = withoutAiSelections(start);
  const taken = new Set([...keywords, ...refusedKeywords(start)].map(normalize));
  const version = textOf(result.gettyDictionaryVersion);

  for (const selection of result.gettyKeywordMappings as Row[]) {
    const keyword = trimmedText(selection?.keyword);
    const id = selection?.dictionaryKeywordId;
    // The id must be a positive whole number: 0, 1.5 and the text "7" are all turned down.
    const isUsable = keyword && !taken.has(normalize(keyword)) && Number.isSafeInteger(id) && Number(id) > 0;
    if (!isUsable || keywords.length >= GETTY_KEYWORD_LIMIT) continue;
    // Marked as taken at once, so a keyword repeated within the same answer is added only the
    // first time.
    taken.add(normalize(keyword));
    keywords.push(keyword);
    rows.push(mappingRow(keyword, id, metadata, version));
  }
  return { ...start, gettyKeywords: keywords, gettyKeywordMappings: rows, gettyDictionaryVersion: version };
}

function mappingRow(keyword: string, id: unknown, metadata: AssetMetadata, version: string): GettyKeywordMapping {
  return {
    source: 'OpenAI metadata',
    keyword,
    origin: 'automatic',
    confidence: 'ai-selected',
    contextKey: contextKey(metadata),
    dictionaryVersion: version,
    dictionarySha256: version,
    dictionaryKeywordId: id,
    dictionaryIdNamespace: 'ferlane-dictionary',
    selectionMethod: SELECTED_BY_AI,
    needsReview: false,
    reviewReason: '',
  };
}

/** A keyword stays when the user, or another source, chose it too. */
function withoutAiSelections(metadata: AssetMetadata): { keywords: string[]; rows: GettyKeywordMapping[] } {
  const all = mappingsOf(metadata);
  const rows = all.filter((row) => row.selectionMethod !== SELECTED_BY_AI);
  const others = new Set(rows.map((row) => normalize(row.keyword)));
  // A keyword goes only if it had an AI row and has no other. "Fog" with an AI row and a manual
  // row "fog" stays; with the AI row alone it goes; a keyword without rows is untouched.
  const dropped = new Set(all.filter((row) => !rows.includes(row)).map((row) => normalize(row.keyword)));
  const keywords = itemsOf(metadata.gettyKeywords).map(textOf);
  return { rows, keywords: keywords.filter((word) => !dropped.has(normalize(word)) || others.has(normalize(word))) };
}

function refusedKeywords({ gettyKeywordExclusions, gettyKeywordRejections }: AssetMetadata): unknown[] {
  return [...itemsOf(gettyKeywordExclusions), ...itemsOf(gettyKeywordRejections).flatMap(rejectedKeyword)];
}

/** A rejection is the JSON text of its source and its keyword. */
function rejectedKeyword(rejection: unknown): unknown[] {
  // The text '["ocean","sea"]' yields "sea". Broken JSON or anything but a pair yields an empty
  // list, which `flatMap` drops.
  try {
    const pair: unknown = JSON.parse(textOf(rejection));
    return Array.isArray(pair) && pair.length === 2 ? [pair[1]] : [];
  } catch {
    return [];
  }
}
