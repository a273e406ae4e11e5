/*
 * Answers the windows' calls about the companion app's database: finding it, testing a chosen one,
 * matching a folder's files and taking over their statuses. Matching and the folder check read
 * from the same list of places. Both also leave out the rows that otherFilesSent assigns
 * elsewhere, so that they agree on what belongs to a file.
 */
import { basename, join } from 'node:path';
import type { InsightsLocalAsset } from '../../../shared/records/insights.ts';
import { insightsAgencyName } from '../../../shared/rules/insights-agencies.ts';
import { trimmedText } from '../../../shared/rules/text.ts';
import { ui } from '../../../shared/ui.ts';
import { isRecord } from '../../../shared/values.ts';
import type { InsightsReader } from '../../integrations/insights/insights-reader.ts';
import type { WorkspaceGroup } from '../../ipc/caller.ts';
import type { GetDatabase } from '../../persistence/operations.ts';
import { exists } from '../../platform/exists.ts';
import { createFolderChecks } from './folder-checks.ts';
import { otherFilesSent } from './other-files.ts';

interface Dependencies {
  /** The system's folder for the data of all programs. */
  appData(): string;
  getDatabase: GetDatabase;
  reader: InsightsReader;
  /** Tells all windows a file's statuses. */
  tellStatuses(path: string): void;
}

/**
 * A longer list is refused whole, whereas paths and names beyond their limits are cut.
 */
const MAX_ASSETS = 10_000;
const MAX_PATH = 8_192;
const MAX_NAME = 1_024;
/** The companion app's name, and its former one. */
const FOLDERS = ['Ferlane Insights', 'Morvessa'];

/** The companion statistics app's database: it is only ever read. */
export function createInsightsHandlers({
  appData,
  getDatabase,
  reader,
  tellStatuses,
}: Dependencies): WorkspaceGroup<'insights'> {
  const standardPaths = () => FOLDERS.map((name) => join(appData(), name, 'data', 'microstock.sqlite'));

  /** The place that the user named comes last. */
  function databasePaths(): string[] {
    // A blank preference, or one that is not text, adds nothing. If it repeats a standard place,
    // the Set keeps just the first, so no database is listed twice.
    const saved = getDatabase()?.getPreference('morvessa.databasePath');
    const own = typeof saved === 'string' ? saved.trim() : '';
    return [...new Set([...standardPaths(), ...(own ? [own] : [])])];
  }

  // Created once, because it remembers which folders are being checked; one for each call would
  // not notice a check already running.
  const checkFolder = createFolderChecks({
    getDatabase,
    tellStatuses,
    // The places are worked out at each reading, so a newly saved path counts without a restart.
    readReports: (assets) => reader.reports(databasePaths(), assets),
  });

  return {
    async findInsightsDatabase() {
      // Looks at the standard places only, in their order; the path that the user saved is not
      // considered.
      for (const path of standardPaths()) if (await exists(path)) return path;
      return null;
    },
    testInsightsDatabase: (_caller, databasePath) => {
      const path = trimmedText(typeof databasePath === 'string' ? databasePath : '');
      return path ? reader.test(path) : { ok: false, error: ui('Choose a Ferlane Insights SQLite database first.') };
    },
    matchInsightsFolderAssets: async (_caller, assets) => {
      if (!Array.isArray(assets) || assets.length > MAX_ASSETS) {
        return { ok: false, error: ui('The current folder asset list is invalid or too large to import.') };
      }
      // An entry without a text path and name becomes an empty list and so disappears without an
      // error. The matches can therefore be fewer than the assets sent.
      const answer = await reader.match(databasePaths(), assets.flatMap(localAsset));
      if (!answer.ok) return answer;
      const others = otherFilesSent(
        getDatabase,
        answer.matches.flatMap(({ path, matched }) => (matched ? path : [])),
      );
      const matches = answer.matches.map((match) => {
        const rows = match.rows.filter((row) => !others.has(match.path, insightsAgencyName(row.agency_id)));
        // Decided anew from what is left: a match whose two rows both belong to other files ends
        // with no rows and as unmatched.
        return { ...match, rows, matched: rows.length > 0 };
      });
      return { ...answer, matches };
    },
    reconcileInsightsFolder: (_caller, directory, assetPaths) => checkFolder(directory, assetPaths),
  };
}

function localAsset(asset: unknown): InsightsLocalAsset[] {
  if (!isRecord(asset) || typeof asset.path !== 'string' || typeof asset.name !== 'string') return [];
  // A missing or unreadable number becomes 0, so the reader gets no NaN.
  const numbers = ['width', 'height', 'duration', 'fps', 'fileSize'].map((name) => [name, Number(asset[name]) || 0]);
  return [
    {
      path: asset.path.slice(0, MAX_PATH),
      name: basename(asset.name).slice(0, MAX_NAME),
      isVideo: Boolean(asset.isVideo),
      ...Object.fromEntries(numbers),
    },
  ];
}
