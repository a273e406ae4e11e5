import type { AssetRecord } from '../../../../shared/records/asset.ts';
import type { FolderScanResult } from '../../../../shared/records/folder.ts';

/**
 * Remembers what a scan has told its page, so that the answer need not repeat it: twenty thousand records would hold up
 * everything else that the page waits for.
 */
export function createToldAssets() {
  /** Each record with its fields as they were told: later stages of the scan put others into it. */
  const told = new Map<AssetRecord, AssetRecord>();
  return {
    note(records: readonly AssetRecord[]): void {
      for (const record of records) told.set(record, { ...record });
    },
    newsIn: (assets: readonly AssetRecord[]): Pick<FolderScanResult, 'assets' | 'order'> => ({
      assets: assets.filter((record) => !hasSameFields(record, told.get(record))),
      order: assets.map(({ path }) => path),
    }),
  };
}

function hasSameFields(record: AssetRecord, other: AssetRecord | undefined): boolean {
  const names = Object.keys(record) as (keyof AssetRecord)[];
  return (
    other !== undefined &&
    names.length === Object.keys(other).length &&
    names.every((name) => record[name] === other[name])
  );
}
