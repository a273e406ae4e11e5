import { join } from 'node:path';
import type { AssetRecord } from '../../../../shared/records/asset.ts';
import { errorText } from '../../../../shared/values.ts';
import { companionsAmong, type VectorCompanions } from '../files/vector-companions.ts';
import { listFolder, visibleMediaEntries } from '../folder-listing.ts';
import { groupsOf, yieldToOthers } from './groups.ts';
import type { ScanContext } from './scan-context.ts';

export type InspectFile = (path: string, companions: VectorCompanions | null) => Promise<AssetRecord>;

/** The order is only known when all files are: a large folder takes larger steps. */
const MOST_STEPS = 40;
/** Files. More of them would keep this thread from the pages for longer than a frame. */
const MOST_AT_ONCE = 100;

/** The records of a folder's media files, in the folder's order; none when it cannot be listed or the scan is cancelled. */
export async function discoverRecords(
  folder: string,
  scan: ScanContext,
  batchSize: number,
  inspect: InspectFile,
  /** A large folder has been listed, and its files will be looked at next. */
  onLargeFolder: (inspect: (path: string) => Promise<AssetRecord>) => Promise<void>,
): Promise<AssetRecord[]> {
  const listing = await listFolder(folder).catch((error) => {
    console.warn(`Unable to scan ${folder}: ${errorText(error)}`);
    return null;
  });
  if (!listing) return [];
  const entries = visibleMediaEntries(listing);
  scan.events.count(entries.length);
  scan.events.progress('discovering', 0, entries.length);

  const records: AssetRecord[] = [];
  const step = Math.max(batchSize, Math.ceil(entries.length / MOST_STEPS));
  if (step > batchSize) await onLargeFolder((path) => inspect(path, companionsAmong(path, listing)));
  for (const [index, batch] of groupsOf(step, entries).entries()) {
    if (scan.isCancelled()) return [];
    for (const part of groupsOf(MOST_AT_ONCE, batch)) {
      const found = await Promise.all(
        part.map(async ({ name }) => {
          const path = join(folder, name);
          try {
            return await inspect(path, companionsAmong(path, listing));
          } catch (error) {
            console.warn(`Unable to inspect ${path}: ${errorText(error)}`);
            return null;
          }
        }),
      );
      records.push(...found.filter((record) => record !== null));
    }
    scan.events.progress('discovering', Math.min((index + 1) * step, entries.length), entries.length);
    await yieldToOthers();
  }
  return records;
}
