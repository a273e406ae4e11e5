/** What a page sends of a file's words is laid over what the program knows of them by now. */
import type { AssetMetadata } from '../../../../shared/records/asset.ts';
import type { ChangedFields } from '../../../../shared/records/save.ts';
import { mergedValue } from '../../../../shared/rules/field-values.ts';

/** The stored words with what the page has changed. */
export function withPageChanges(
  stored: AssetMetadata,
  sent: AssetMetadata = {},
  { before = {}, isUndo = false }: ChangedFields,
): AssetMetadata {
  const changed = Object.entries(before).map(([field, value]) => [
    field,
    mergedValue(value, sent[field], stored[field], isUndo),
  ]);
  const fields = Object.entries({ ...stored, ...Object.fromEntries(changed) });
  return Object.fromEntries(fields.filter(([, value]) => value !== undefined));
}

/** The page's words with the stored values of the given fields; a field that is not stored is left out. */
export function withStoredFields(
  sent: AssetMetadata = {},
  stored: AssetMetadata,
  fields: readonly string[],
): AssetMetadata {
  const kept = new Set(fields);
  const fromPage = Object.entries(sent).filter(([key]) => !kept.has(key));
  const fromLibrary = Object.entries(stored).filter(([key]) => kept.has(key));
  return Object.fromEntries([...fromPage, ...fromLibrary]);
}
