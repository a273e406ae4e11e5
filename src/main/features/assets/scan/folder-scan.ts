import { dirname, join, resolve } from 'node:path';
import type { AssetRecord } from '../../../../shared/records/asset.ts';
import type { GetDatabase, ListedAsset } from '../../../persistence/operations.ts';
import { exists } from '../../../platform/exists.ts';
import { createSlots } from '../../../platform/slots.ts';
import { type CreateFingerprints, type Fingerprints, isSettled } from '../duplicates/fingerprint-pass.ts';
import { FINGERPRINT_VERSION } from '../duplicates/picture-fingerprint.ts';
import type { FileTurns, TrackedFile } from '../files/file-turns.ts';
import { findVectorPreviewCompanions } from '../files/vector-companions.ts';
import { rememberListings } from '../folder-listing.ts';
import { discoverRecords, type InspectFile } from './discover-records.ts';
import { firstInDisplayOrder, frontByTime, inDisplayOrder } from './display-order.ts';
import type { FreshReads, StartReading } from './fresh-reads.ts';
import type { SettleRecords, TakeInRecords } from './fresh-records.ts';
import { groupsOf, SCAN_BATCH_SIZE, yieldToOthers } from './groups.ts';
import { versionField } from './media-readers.ts';
import type { BatchProgress, ScanContext, StageProgress } from './scan-context.ts';

interface FolderScanDependencies {
  getDatabase: GetDatabase;
  turns: Pick<FileTurns, 'fileAt' | 'movesNoted' | 'runOn'>;
  inspect: InspectFile;
  createFingerprints: CreateFingerprints;
  startReading: StartReading;
  takeIn: TakeInRecords;
  refreshCachedVideoDetails(records: readonly AssetRecord[], scan: ScanContext, progress: StageProgress): Promise<void>;
  settle: SettleRecords;
  /** Where an inspection finds the files that a scan is reading. */
  scanJobs: Map<string, Promise<AssetRecord | null>>;
  queueAudioChecks(records: readonly AssetRecord[], scan: ScanContext): void;
}

const DEFAULT_ASSET_DISPLAY_BATCH_SIZE = 100;
const SCREEN_FULL = 48;
/** Batches whose files are read while an earlier one is taken into the library. */
const BATCHES_AHEAD = 2;

/** Reads a folder batch by batch; the page has each batch's records before anything else about them. */
export function createFolderScan(dependencies: FolderScanDependencies) {
  const { getDatabase, turns, scanJobs, startReading } = dependencies;
  const inTurn = createSlots(1);
  return { discoverMedia, readNews, findDeleted };

  /**
   * The folder's records in display order, as far as a cancelled scan came. Files can be moved at any moment: ask for
   * the `latest` records when nothing else has to be waited for.
   */
  async function discoverMedia(
    directory: string,
    scan: ScanContext,
    requestedBatchSize?: unknown,
    sortMode?: unknown,
  ): Promise<{ count: number; latest(): Promise<AssetRecord[]> }> {
    const batchSize = displayBatchSize(requestedBatchSize);
    const files = new Map<string, TrackedFile>();
    const inspect: InspectFile = async (path, companions) => {
      const record = await dependencies.inspect(path, companions);
      files.set(path, turns.fileAt(path));
      return record;
    };
    const discovered = await discoverRecords(directory, scan, batchSize, inspect, (inspectFirst) =>
      showKnown(directory, scan, sortMode, inspectFirst),
    );
    // The place of one that has been moved away may be another file's by now.
    const isThere = ({ path }: AssetRecord) => files.get(path)?.path === path;
    await yieldToOthers();
    const batches = displayBatches(inDisplayOrder(discovered, sortMode), batchSize);
    await yieldToOthers();
    const answer: AssetRecord[] = [];
    for (const [index, batch] of batches.entries()) {
      if (scan.isCancelled()) break;
      answer.push(...(await scanBatch(batch, batches.slice(index + 1, index + 1 + BATCHES_AHEAD), scan, isThere)));
      await yieldToOthers();
    }
    await scan.answered;
    return { count: answer.length, latest: () => followMoves(answer, files) };
  }

  /**
   * Single files of a folder that was read before: the page hears of those that it does not show yet, and of those that
   * have changed. Two windows that show the folder do not read the same file at once.
   */
  async function readNews(
    directory: string,
    names: readonly string[],
    shown: Pick<ReadonlySet<string>, 'has'>,
    scan: ScanContext,
  ): Promise<void> {
    const list = rememberListings();
    const inspect = async (name: string) => {
      const path = join(directory, name);
      return dependencies.inspect(path, await findVectorPreviewCompanions(path, list)).catch(() => null);
    };
    for (const group of groupsOf(SCAN_BATCH_SIZE, names)) {
      await inTurn(async () => {
        const found = (await Promise.all(group.map(inspect))).filter((record) => record !== null);
        const news = found.filter((record) => !shown.has(record.name) || !isCached(lookUp(record)));
        const [batch] = displayBatches(news, SCAN_BATCH_SIZE);
        if (batch && !scan.isCancelled()) await scanBatch(batch, [], scan, () => true);
      });
    }
  }

  /** Those of the missing files that other programs have taken away: this one may be renaming some just now. */
  async function findDeleted(paths: readonly string[]): Promise<string[]> {
    const isDeleted = async (path: string) => {
      const file = turns.fileAt(path);
      return turns.runOn(file, async () => file.path === path && !(await exists(path)));
    };
    const answers = await Promise.all(paths.map(isDeleted));
    return paths.filter((_, place) => answers[place]);
  }

  /**
   * Looking at many files takes time, on a slow disk much: a screen full of those that the library has in
   * front is shown before.
   */
  async function showKnown(
    directory: string,
    scan: ScanContext,
    sortMode: unknown,
    inspect: (path: string) => Promise<AssetRecord>,
  ): Promise<void> {
    const first = firstInDisplayOrder(await listKnown(resolve(directory), scan, sortMode), sortMode, SCREEN_FULL);
    // Looking up an asset takes a while too: most screens are full with the first of these groups.
    for (const group of groupsOf(SCAN_BATCH_SIZE, first)) {
      const records = await Promise.all(group.map(({ path }) => inspect(path).catch(() => null)));
      if (scan.isCancelled()) return;
      scan.events.assets(records.flatMap((record) => (record && lookUp(record)) ?? []).filter(isCached));
      await yieldToOthers();
    }
  }

  /** What the library has of a folder, or of it all that can stand in front. */
  async function listKnown(folder: string, scan: ScanContext, sortMode: unknown): Promise<ListedAsset[]> {
    const library = getDatabase();
    if (!library) return [];
    const front = frontByTime(sortMode);
    if (front) return library.firstByTime(folder, front, SCREEN_FULL);
    const own: ListedAsset[] = [];
    for (const portion of library.listAssetsUnderDirectory(folder)) {
      if (scan.isCancelled()) return [];
      own.push(...portion.filter(({ path }) => dirname(path) === folder));
      await yieldToOthers();
    }
    return own;
  }

  /**
   * Files that this program has renamed meanwhile have their new names; what it has moved away is left out. The scan
   * may have passed over a file that was written just then: by now the library knows it.
   */
  async function followMoves(
    records: readonly AssetRecord[],
    files: ReadonlyMap<string, TrackedFile>,
  ): Promise<AssetRecord[]> {
    const moveCount = turns.movesNoted();
    const followed = await Promise.all(
      records.map(async (record) => {
        const path = files.get(record.path)?.path ?? record.path;
        if (path === record.path && isCached(record)) return record;
        if (dirname(path) !== dirname(record.path)) return null;
        const renamed = dependencies.inspect(path, await findVectorPreviewCompanions(path));
        return renamed.then(lookUp).catch(() => null);
      }),
    );
    // While one was looked at, others may have been moved.
    if (turns.movesNoted() !== moveCount) return followMoves(records, files);
    return followed.filter((record) => record !== null);
  }

  async function scanBatch(
    batch: DisplayBatch,
    next: readonly DisplayBatch[],
    scan: ScanContext,
    isThere: (record: AssetRecord) => boolean,
  ) {
    const records = batch.records.map(lookUp);
    const cached = records.filter(isCached);
    const missed = records.filter((record) => !isCached(record));
    scan.events.assets(records.filter(isThere));

    const refreshing = Promise.all([
      keepFingerprints(cached, scan, batch.progress),
      dependencies.refreshCachedVideoDetails(cached, scan, batch.progress),
    ]);
    refreshing.catch(() => {});
    const fresh = missed.length > 0 ? await readMissed(missed, readsOf(batch, missed, next, scan), scan, batch) : [];
    const [unsettled] = await refreshing;
    if (unsettled.size > 0 && !scan.isCancelled()) {
      const late = cached.filter(({ path }) => unsettled.has(path));
      await dependencies.settle(late, unsettled, scan);
    }
    const byPath = new Map(fresh.map((record) => [record.path, record]));
    const latest = records.map((record) => byPath.get(record.path) ?? record);
    if (!scan.isCancelled()) dependencies.queueAudioChecks(latest, scan);
    return latest;
  }

  /** The reading of a batch's missed files; that of the next batches starts along with it. */
  function readsOf(
    batch: DisplayBatch,
    missed: readonly AssetRecord[],
    next: readonly DisplayBatch[],
    scan: ScanContext,
  ): FreshReads {
    const isUnderWay = missed.every(({ path }) => batch.reads?.files.has(path));
    const reads = (isUnderWay && batch.reads) || startReading(missed, scan, batch.progress);
    batch.reads = null;
    for (const later of next) {
      const unknown = later.reads ? [] : later.records.filter((record) => !isCached(lookUp(record)));
      if (unknown.length > 0) later.reads = startReading(unknown, scan, later.progress);
    }
    return reads;
  }

  /** What the library knows of a file that has not changed; otherwise the bare record, whose details are missing. */
  function lookUp(record: AssetRecord): AssetRecord {
    // The version must not stay on a record that is read anew: a cancelled scan would store it without details.
    const question = { ...record, ...versionField(record) };
    const cached = getDatabase()?.getCachedScanResult(question, { allowStatOnly: true });
    return cached ?? { ...record, detailsLoaded: false };
  }

  /** Answers those of files that an interrupted scan has left unsettled. */
  async function keepFingerprints(
    cached: readonly AssetRecord[],
    scan: ScanContext,
    progress: BatchProgress,
  ): Promise<Fingerprints> {
    const computed = await dependencies.createFingerprints(cached, scan, progress);
    const library = getDatabase();
    const unsettled: Fingerprints = new Map();
    for (const record of cached) {
      const { path } = record;
      const fingerprint = computed.get(path);
      // What has been edited and read since has another one.
      if (fingerprint === undefined || !library?.isAsRead(record)) continue;
      const isCut = fingerprint === '';
      if (isCut !== (record.technical?.isCut === true)) {
        Object.assign(record, library.registerAssets([{ ...record, technical: { ...record.technical, isCut } }])[0]);
        scan.events.assets([record]);
      }
      const isKnown = isSettled(library, path);
      library.saveFingerprint(path, fingerprint, FINGERPRINT_VERSION, isKnown);
      if (!isKnown) unsettled.set(path, fingerprint);
    }
    return unsettled;
  }

  /** While the files are being read, an inspection of one of them waits for the scan's record. */
  async function readMissed(
    missed: readonly AssetRecord[],
    reads: FreshReads,
    scan: ScanContext,
    { progress }: DisplayBatch,
  ): Promise<AssetRecord[]> {
    const reading = dependencies.takeIn(missed, reads, scan, progress);
    const byPath = reading.then(
      (records) => new Map(records.map((record) => [record.path, record])),
      () => new Map<string, AssetRecord>(),
    );
    const jobs = missed.map((record) => {
      const job = byPath.then((found) => {
        const read = found.get(record.path);
        return read && isCached(read) ? read : null;
      });
      scanJobs.set(record.path, job);
      return [record.path, job] as const;
    });
    try {
      return await reading;
    } finally {
      for (const [path, job] of jobs) if (scanJobs.get(path) === job) scanJobs.delete(path);
    }
  }
}

interface DisplayBatch {
  records: AssetRecord[];
  progress: BatchProgress;
  /** The reading that has started ahead of the batch's turn. */
  reads: FreshReads | null;
}

function displayBatches(records: readonly AssetRecord[], size: number): DisplayBatch[] {
  return groupsOf(size, records).map((batch, index) => ({
    records: batch,
    progress: { offset: index * size, total: records.length, counter: { value: 0 } },
    reads: null,
  }));
}

const isCached = (record: AssetRecord): boolean => record.detailsLoaded === true;

/** At most 24, so that the first files show soon. */
function displayBatchSize(requested: unknown): number {
  const size = Math.floor(Number(requested) || DEFAULT_ASSET_DISPLAY_BATCH_SIZE);
  return Math.min(Math.max(size, 1), SCAN_BATCH_SIZE);
}
