import { stat } from 'node:fs/promises';
import type { AssetRecord, TechnicalMetadata } from '../../../shared/records/asset.ts';
import { ui } from '../../../shared/ui.ts';
import type { GetDatabase } from '../../persistence/operations.ts';
import { pause } from '../../platform/pause.ts';
import type { FileTurns, TrackedFile } from './files/file-turns.ts';
import { findVectorPreviewCompanions } from './files/vector-companions.ts';
import type { InspectFile } from './scan/discover-records.ts';
import { fileFacts } from './scan/discovered-record.ts';
import type { StartReading } from './scan/fresh-reads.ts';
import type { TakeInRecords } from './scan/fresh-records.ts';
import { type MediaReaders, readTechnical, technicalMetadataVersionFor, versionField } from './scan/media-readers.ts';
import { quietScan } from './scan/scan-context.ts';

const LEFT_AFTER_MS = 60_000;
/** A scan reads ordinary files in less; a damaged one holds up those that are read with it. */
const SCAN_PATIENCE_MS = 1000;

interface InspectionDependencies {
  getDatabase: GetDatabase;
  turns: Pick<FileTurns, 'fileAt' | 'runOn'>;
  readers: MediaReaders;
  inspect: InspectFile;
  startReading: StartReading;
  takeIn: TakeInRecords;
  /** The files that a scan is reading; null for one that it has not read to the end. */
  scanJobs: ReadonlyMap<string, Promise<AssetRecord | null>>;
}

/** Reads single files on request, each once however many ask. */
export function createInspection({
  getDatabase,
  turns,
  readers,
  inspect,
  startReading,
  takeIn,
  scanJobs,
}: InspectionDependencies) {
  const inspectionJobs = new Map<TrackedFile, Promise<AssetRecord>>();
  return { inspectAsset, refreshTechnicalMetadata };

  /**
   * The full record of one file; null without a path. Fails when the file cannot be read. A file that has been
   * renamed or moved meanwhile is read at its new place.
   */
  async function inspectAsset(path: unknown): Promise<AssetRecord | null> {
    if (typeof path !== 'string' || path === '') return null;
    const file = turns.fileAt(path);
    const running = inspectionJobs.get(file);
    if (running) return running;
    const job = inspectFile(file).finally(() => inspectionJobs.delete(file));
    inspectionJobs.set(file, job);
    return job;
  }

  async function inspectFile(file: TrackedFile, isSecondTry = false): Promise<AssetRecord> {
    const { path } = file;
    try {
      const record = await joinOrRead(path);
      // By now another file may lie there.
      if (file.path === path) return record;
    } catch (error) {
      // This program itself may have written or moved the file meanwhile.
      await turns.runOn(file, async () => {});
      if (file.path === path && isSecondTry) throw error;
    }
    return inspectFile(file, file.path === path);
  }

  async function joinOrRead(path: string): Promise<AssetRecord> {
    return (await readByScan(path)) ?? readFile(path);
  }

  /** Null when no scan is reading the file, or none that is done soon. */
  async function readByScan(path: string): Promise<AssetRecord | null> {
    const job = scanJobs.get(path);
    return job ? Promise.race([job, pause(SCAN_PATIENCE_MS).then(() => null)]) : null;
  }

  async function readFile(path: string): Promise<AssetRecord> {
    const scan = quietScan();
    const record = await inspect(path, await findVectorPreviewCompanions(path));
    const cached = getDatabase()?.getCachedScanResult({ ...record, ...versionField(record) });
    if (cached) return cached;
    const progress = { offset: 0, total: 1, counter: { value: 0 } };
    const [registered] = await takeIn([record], startReading([record], scan, progress), scan, progress);
    // Shown without its words, a file that is still being written would lose them with the next save.
    if (!registered && !isLeftEmpty(record)) throw new Error(ui('The file could not be read.'));
    return { ...record, ...registered, detailsLoaded: true };
  }

  /** Reads a stored file's technical details again; null for a path that the library does not know. */
  async function refreshTechnicalMetadata(
    path: unknown,
  ): Promise<{ path: string; size: number; modified: string; technical: TechnicalMetadata } | null> {
    if (typeof path !== 'string' || path === '' || !getDatabase()?.readAsset(path)) return null;
    const facts = fileFacts(path, await stat(path));
    const details = await readTechnical(facts, readers);
    const updated = getDatabase()?.refreshTechnicalMetadata(path, facts, details, technicalMetadataVersionFor(facts));
    if (!updated) return null;
    const { size, modified, technical = {} } = updated;
    return { path, size, modified, technical };
  }
}

/** As by a copy that has failed; what has just been made may get its content yet. */
const isLeftEmpty = ({ size, modified }: AssetRecord): boolean =>
  size === 0 && Date.now() - Date.parse(modified) > LEFT_AFTER_MS;
