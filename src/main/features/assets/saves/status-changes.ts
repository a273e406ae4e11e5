import type { MetadataUpdate, StatusChanges } from '../../../../shared/records/asset.ts';
import type { GetDatabase } from '../../../persistence/operations.ts';
import type { FileTurns } from '../files/file-turns.ts';

interface StatusDependencies {
  getDatabase: GetDatabase;
  turns: Pick<FileTurns, 'fileAt'>;
  publish(update: MetadataUpdate): void;
}

/** What becomes of a photo at the agencies. It never travels with words, which take other roads. */
export function createStatusChanges({ getDatabase, turns, publish }: StatusDependencies) {
  return { changeStatuses, tellStatuses };

  /** False when one of them was refused. */
  function changeStatuses(sourcePath: string, changes: StatusChanges): boolean {
    const library = getDatabase();
    if (!library || typeof sourcePath !== 'string') return false;
    const { path } = turns.fileAt(sourcePath);
    const areTaken = library.changeStatuses(path, changes);
    // Also after a refusal: the page has shown its change already.
    tellStatuses(path);
    return areTaken;
  }

  /** Whoever writes statuses in the library tells all windows by this. */
  function tellStatuses(path: string): void {
    const stored = getDatabase()?.readAsset(path);
    if (stored) publish({ path, delivery: stored.delivery ?? {}, revision: stored.revision });
  }
}
