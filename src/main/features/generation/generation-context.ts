import type { AssetRecord } from '../../../shared/records/asset.ts';
import { itemsOf, trimmedText } from '../../../shared/rules/text.ts';

const METADATA = ['location', 'shotSpeed', 'movement', 'editorial', 'aiGenerated'];
/** Getty keywords are chosen for the words that are there. */
const WORDS = ['title', 'description', 'keywords', 'category', 'category2'];
const TECHNICAL = ['captureDateSource', 'captured', 'creationDate', 'camera'];

/** What the server learns of an asset beside its pictures; nothing of its agencies and deliveries. */
export function generationContext(asset: AssetRecord, isForGetty: boolean): Record<string, unknown> {
  const metadata = present(asset.metadata, isForGetty ? [...METADATA, ...WORDS] : METADATA);
  // Older records hold a list of movements.
  if (Array.isArray(metadata.movement)) metadata.movement = metadata.movement[0] ?? '';
  const { name, isVideo, created, modified } = asset;
  return {
    name,
    isVideo: Boolean(isVideo),
    metadata,
    technical: present(asset.technical, TECHNICAL),
    created,
    modified,
  };
}

/** With these the server needs no picture to choose Getty keywords. */
export function hasAllWords({ metadata }: AssetRecord): boolean {
  const { title, description, keywords } = metadata ?? {};
  return trimmedText(title) !== '' && trimmedText(description) !== '' && itemsOf(keywords).length > 0;
}

function present(fields: object | undefined, names: readonly string[]): Record<string, unknown> {
  const values = { ...fields } as Record<string, unknown>;
  return Object.fromEntries(names.flatMap((name) => (values[name] === undefined ? [] : [[name, values[name]]])));
}
