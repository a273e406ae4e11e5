/*
 * Compares a folder's files with the reports of the companion app and stores the statuses that
 * differ. The files are looked up in portions, all reports are read and filtered, and only then
 * are changes written and told to the windows. Between portions other work gets its turn, so a
 * large folder does not block the process. The time of a check is saved only when it succeeded and
 * found files in the library; any other check can be repeated at once.
 */
import { setImmediate as othersTurn } from 'node:timers/promises';
import type {
  InsightsFolderCheckResult,
  InsightsLocalAsset,
  InsightsStatusChange,
} from '../../../shared/records/insights.ts';
import { ui } from '../../../shared/ui.ts';
import { isRecord } from '../../../shared/values.ts';
import type { StatusReport, StatusReports } from '../../integrations/insights/status-reports.ts';
import type { GetDatabase, Library } from '../../persistence/operations.ts';
import { otherFilesSent } from './other-files.ts';

interface Dependencies {
  getDatabase: GetDatabase;
  readReports(assets: InsightsLocalAsset[]): Promise<StatusReports>;
  /** Every window shows the file's statuses as they are now. */
  tellStatuses(path: string): void;
}

const CHECKS_PREFERENCE = 'insights.folderChecks';
const CHECK_INTERVAL_MS = 6 * 60 * 60 * 1000;
/** How many files are looked up, and whose statuses are stored, in one go. */
const LOOKED_UP = 500;
const STORED = 100;

const nothing = { checked: 0, changed: 0 };

/** Takes over the statuses that the companion app reports for a folder's files, at most once in six hours. */
export function createFolderChecks({ getDatabase, readReports, tellStatuses }: Dependencies) {
  // The saved time appears only at the end of a check, so until then this set keeps a second one
  // for the same folder away.
  const running = new Set<string>();

  // Asked for again after each wait, since the database may be gone by then; the check then fails
  // instead of using an old one.
  function library(): Library {
    const database = getDatabase();
    if (!database) throw new Error(ui('Ferlane database is unavailable.'));
    return database;
  }

  async function check(paths: readonly string[]): Promise<InsightsFolderCheckResult> {
    const assets: InsightsLocalAsset[] = [];
    for (const some of portions(paths, LOOKED_UP)) {
      const found = library().getAssetsForInsightsReconciliation({ allStatuses: true, paths: some });
      assets.push(...found.map(({ agencies: _, ...asset }) => asset));
      await othersTurn();
    }
    const reports: StatusReport[] = [];
    for (const some of portions(assets, LOOKED_UP * 4)) {
      const answer = await readReports(some);
      // Nothing has been stored yet, so a failure in a later portion leaves the statuses as they
      // were.
      if (!answer.ok) return { ok: false, checked: assets.length, changed: 0, error: answer.error };
      const others = otherFilesSent(
        library,
        some.map(({ path }) => path),
      );
      // A report is dropped when path and agency together are found among the others; the same
      // file's reports for other agencies stay.
      reports.push(...answer.reports.filter(({ path, agency }) => !others.has(path, agency)));
    }
    const statusChanges = await store(reports);
    // Counts files, not changes: one file with new statuses at two agencies is 1.
    const changed = new Set(statusChanges.map(({ path }) => path)).size;
    return { ok: true, checked: assets.length, changed, ...(assets.length > 0 && { statusChanges }) };
  }

  async function store(reports: readonly StatusReport[]): Promise<InsightsStatusChange[]> {
    const changes: InsightsStatusChange[] = [];
    for (const some of portions(reports, STORED)) {
      const database = library();
      const known = changes.length;
      // Up to 100 reports share one commit. The windows are told after it, so what they then read
      // is already stored.
      database.inOneCommit(() => {
        for (const { path, agency, status: reported, onlineAt, uploadedAt } of some) {
          const status = database.syncAgencyStatusFromInsights(path, agency, reported, onlineAt, uploadedAt);
          // Without a status in the answer there is nothing to tell, and the report leaves no
          // change.
          if (status) changes.push({ path, agency, status, ...(reported === 'Gone' && { gone: true }) });
        }
      });
      // Only the changes added by this portion, and each file once, however many agencies changed.
      for (const path of new Set(changes.slice(known).map((change) => change.path))) tellStatuses(path);
      await othersTurn();
    }
    return changes;
  }

  return async (directory: unknown, paths: unknown): Promise<InsightsFolderCheckResult> => {
    const database = getDatabase();
    if (!database) return { ok: false, ...nothing, error: ui('Ferlane database is unavailable.') };
    if (typeof directory !== 'string' || !directory || !Array.isArray(paths)) {
      return { ok: false, ...nothing, error: ui('The folder to check is invalid.') };
    }
    const isRecent = recentChecks(database.getPreference(CHECKS_PREFERENCE), Date.now()).has(directory);
    // A skipped check is a success with zero counts. Nothing is awaited between this test and the
    // add below, so two calls cannot both pass.
    if (running.has(directory) || isRecent) return { ok: true, ...nothing, skipped: true };
    running.add(directory);
    try {
      const result = await check(paths.filter((path) => typeof path === 'string'));
      if (result.ok && result.checked > 0) {
        // Read afresh, because checks of other folders may have saved their times meanwhile; the
        // earlier value would erase them. Expired times are left out here, which keeps the
        // preference small.
        const checks = recentChecks(library().getPreference(CHECKS_PREFERENCE), Date.now()).set(directory, Date.now());
        library().savePreference(CHECKS_PREFERENCE, Object.fromEntries(checks));
      }
      return result;
    } finally {
      running.delete(directory);
    }
  };
}

/** By folder the time of its last check; one in the future, from a clock that was wrong, does not count. */
function recentChecks(saved: unknown, nowMs: number): Map<string, number> {
  const entries = Object.entries(isRecord(saved) ? saved : {});
  // After a check at 12:00 the folder is skipped until just before 18:00; at exactly six hours it
  // is due again.
  const isRecent = (time: unknown) => typeof time === 'number' && time <= nowMs && nowMs - time < CHECK_INTERVAL_MS;
  return new Map(entries.filter((entry): entry is [string, number] => isRecent(entry[1])));
}

/**
 * 1,200 items in portions of 500 come as 500, 500 and 200; an empty list gives no portion.
 */
function* portions<Item>(items: readonly Item[], size: number): Generator<Item[]> {
  for (let start = 0; start < items.length; start += size) yield items.slice(start, start + size);
}
