import type { AssetRecord, StoredAssetDetails } from '../../../shared/records/asset.ts';
import type { Library } from '../../persistence/operations.ts';

/**
 * Changes single fields of a stored asset. Everything else stays as the library has it now, because the
 * user may have changed it since the scan read the record.
 */
export function changeStored(
  library: Library,
  record: AssetRecord,
  change: (stored: StoredAssetDetails) => Partial<StoredAssetDetails> | null,
): void {
  const stored = library.readAsset(record.path);
  const changes = stored && change(stored);
  if (!stored || !changes) return;
  library.saveAssetState({ ...record, ...stored, ...changes });
  Object.assign(record, stored, changes);
}

/** Brings a record that is about to be shown to what the library has now. */
export function refreshFromLibrary(library: Library | null, record: AssetRecord): void {
  Object.assign(record, library?.readAsset(record.path));
}
