import type { Dirent } from 'node:fs';
import { join } from 'node:path';
import type { AssetRecord } from '../../../../shared/records/asset.ts';
import { errorText } from '../../../../shared/values.ts';
import { stemOf } from '../../../platform/file-names.ts';
import { companionsAmong, isVector, type VectorCompanions } from '../files/vector-companions.ts';
import { listFolder, visibleMediaEntries } from '../folder-listing.ts';
import { groupsOf, yieldToOthers } from './groups.ts';
import type { ScanContext } from './scan-context.ts';

export type InspectFile = (path: string, companions: VectorCompanions | null) => Promise<AssetRecord>;

/** The records of a folder's media files, in the folder's order; none when it cannot be listed or the scan is cancelled. */
export async function discoverRecords(
  folder: string,
  scan: ScanContext,
  batchSize: number,
  inspect: InspectFile,
): Promise<AssetRecord[]> {
  const listing = await listFolder(folder).catch((error) => {
    console.warn(`Unable to scan ${folder}: ${errorText(error)}`);
    return null;
  });
  if (!listing) return [];
  const entries = visibleMediaEntries(listing);
  const companionsOf = companionFinder(listing);
  scan.events.count(entries.length);
  scan.events.progress('discovering', 0, entries.length);

  const records: AssetRecord[] = [];
  for (const [index, batch] of groupsOf(batchSize, entries).entries()) {
    if (scan.isCancelled()) return [];
    const found = await Promise.all(
      batch.map(async ({ name }) => {
        const path = join(folder, name);
        try {
          return await inspect(path, companionsOf(path));
        } catch (error) {
          console.warn(`Unable to inspect ${path}: ${errorText(error)}`);
          return null;
        }
      }),
    );
    records.push(...found.filter((record) => record !== null));
    scan.events.progress('discovering', Math.min((index + 1) * batchSize, entries.length), entries.length);
    await yieldToOthers();
  }
  return records;
}

/** Looks up the companions of many vector files in one listing. */
function companionFinder(listing: readonly Dirent[]): (path: string) => VectorCompanions | null {
  let names: Map<string, string[]> | null = null;
  return (path) => {
    if (!isVector(path)) return null;
    names ??= namesByStem(listing);
    return companionsAmong(path, names.get(stemOf(path)) ?? []);
  };
}

function namesByStem(listing: readonly Dirent[]): Map<string, string[]> {
  const names = new Map<string, string[]>();
  for (const entry of listing) {
    if (!entry.isFile()) continue;
    const stem = stemOf(entry.name);
    names.set(stem, [...(names.get(stem) ?? []), entry.name]);
  }
  return names;
}
