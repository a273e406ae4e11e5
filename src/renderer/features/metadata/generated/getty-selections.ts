import type { AssetMetadata } from '../../../../shared/records/asset.ts';
import { itemsOf, textOf, trimmedText } from '../../../../shared/rules/text.ts';

const MAXIMUM_KEYWORDS = 50;
/** Marks the rows that this merge owns. */
const SELECTED_BY_AI = 'openai-dictionary';

type Row = Record<string, unknown>;

/** The metadata with the server's selections from the Getty dictionary in place of its earlier ones. */
export function applyGettyAiResults(metadata: AssetMetadata, result: Row): AssetMetadata {
  if (!Array.isArray(result.gettyKeywordMappings)) return metadata;
  const start: AssetMetadata = result.replaceGetty
    ? {
        ...metadata,
        gettyKeywords: [],
        gettyKeywordMappings: [],
        gettyKeywordExclusions: [],
        gettyKeywordRejections: [],
      }
    : metadata;
  const { keywords, rows } = withoutAiSelections(start);
  const taken = new Set([...keywords.map(folded), ...refusedKeywords(start)]);

  for (const selection of result.gettyKeywordMappings as Row[]) {
    const keyword = trimmedText(selection?.keyword);
    const id = selection?.dictionaryKeywordId;
    const isUsable = keyword && !taken.has(folded(keyword)) && Number.isSafeInteger(id) && Number(id) > 0;
    if (!isUsable || keywords.length >= MAXIMUM_KEYWORDS) continue;
    taken.add(folded(keyword));
    keywords.push(keyword);
    rows.push(mappingRow(keyword, id, metadata, result.gettyDictionaryVersion));
  }
  return {
    ...start,
    gettyKeywords: keywords,
    gettyKeywordMappings: rows,
    gettyDictionaryVersion: result.gettyDictionaryVersion,
  };
}

function mappingRow(keyword: string, id: unknown, { title, description }: AssetMetadata, version: unknown): Row {
  return {
    source: 'OpenAI metadata',
    keyword,
    origin: 'automatic',
    confidence: 'ai-selected',
    contextKey: JSON.stringify([trimmedText(title), trimmedText(description)]),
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
function withoutAiSelections({ gettyKeywords, gettyKeywordMappings }: AssetMetadata): {
  keywords: string[];
  rows: Row[];
} {
  const all = itemsOf(gettyKeywordMappings) as Row[];
  const rows = all.filter((row) => row.selectionMethod !== SELECTED_BY_AI);
  const others = new Set(rows.map((row) => folded(row.keyword)));
  const dropped = new Set(all.filter((row) => !rows.includes(row)).map((row) => folded(row.keyword)));
  const keywords = itemsOf(gettyKeywords).map(textOf);
  return { rows, keywords: keywords.filter((word) => !dropped.has(folded(word)) || others.has(folded(word))) };
}

function refusedKeywords({ gettyKeywordExclusions, gettyKeywordRejections }: AssetMetadata): string[] {
  return [...itemsOf(gettyKeywordExclusions), ...itemsOf(gettyKeywordRejections).flatMap(rejectedKeyword)].map(folded);
}

/** A rejection is the JSON text of its source and its keyword. */
function rejectedKeyword(rejection: unknown): unknown[] {
  try {
    const pair: unknown = JSON.parse(textOf(rejection));
    return Array.isArray(pair) && pair.length === 2 ? [pair[1]] : [];
  } catch {
    return [];
  }
}

function folded(keyword: unknown): string {
  return trimmedText(keyword).normalize('NFKC').trim().toLowerCase();
}
