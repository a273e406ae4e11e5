import type { AssetRecord, TechnicalMetadata } from '../../../../shared/records/asset.ts';
import { errorText } from '../../../../shared/values.ts';
import type { GetDatabase } from '../../../persistence/operations.ts';
import { changeStored } from '../stored-state.ts';
import { DETAIL_GROUP_SIZE, groupsOf } from './groups.ts';
import type { MediaReaders } from './media-readers.ts';
import type { ScanContext, StageProgress } from './scan-context.ts';

/** Reads what stored video records lack: their duration, or whether they have sound. */
export function createCachedVideoRefresh(
  readers: Pick<MediaReaders, 'readVideoTechnicalMetadata'>,
  getDatabase: GetDatabase,
) {
  return async (
    records: readonly AssetRecord[],
    scan: ScanContext,
    { offset, total }: StageProgress,
  ): Promise<void> => {
    const incomplete = records.filter((record) => record.isVideo && missingDetails(record.technical).length > 0);
    let handled = 0;
    for (const group of groupsOf(DETAIL_GROUP_SIZE, incomplete)) {
      if (scan.isCancelled()) return;
      const changed = await Promise.all(group.map(completeDetails));
      scan.events.assets(
        group.filter((_, index) => changed[index]).map((record) => ({ ...record, detailsLoaded: true })),
      );
      handled += group.length;
      scan.events.progress('technical', Math.min(offset + handled, total), total);
    }
  };

  async function completeDetails(record: AssetRecord): Promise<boolean> {
    try {
      const found = await readers.readVideoTechnicalMetadata(record.path);
      const names = missingDetails(record.technical).filter((name) => !missingDetails(found).includes(name));
      if (names.length === 0) return false;
      const taken = Object.fromEntries(names.map((name) => [name, found[name]]));
      record.technical = { ...record.technical, ...taken };
      const library = getDatabase();
      if (library) changeStored(library, record, ({ technical }) => ({ technical: { ...technical, ...taken } }));
      return true;
    } catch (error) {
      console.warn(`Unable to read video details for ${record.name}: ${errorText(error)}`);
      return false;
    }
  }
}

function missingDetails({ duration, hasAudio }: TechnicalMetadata = {}): ('duration' | 'hasAudio')[] {
  const missing: ('duration' | 'hasAudio')[] = [];
  if (!(Number(duration) > 0)) missing.push('duration');
  if (typeof hasAudio !== 'boolean') missing.push('hasAudio');
  return missing;
}
