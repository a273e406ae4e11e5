/*
 * Looks up the open folder's files in the companion app and takes over missing metadata or agency
 * statuses. `offerInsightsImport` only puts two functions on the context's extensions, each
 * running `importInsights` with the other part switched off. An import loads the files' details,
 * matches them in batches, saves what the matches offer, redraws, and returns counts with a
 * sentence made from them. A failed lookup throws before anything has been changed, while failed
 * saves are collected and counted.
 */
import type { AssetRecord } from '../../../shared/records/asset.ts';
import type { InsightsLocalAsset, InsightsMatch } from '../../../shared/records/insights.ts';
import { ui } from '../../../shared/ui.ts';
import type { WorkspaceContext } from '../../runtime/context.ts';
import { assetKey, pathKey } from '../../runtime/keys.ts';
import { activeAsset } from '../../state/selected-assets.ts';
import { availableFiles } from '../file-actions/folder-files.ts';
import { missingWords } from './missing-words.ts';
import { reportedStatuses } from './reported-statuses.ts';

/**
 * A part left out means yes to `importInsights` but no to `summaryText`, which is why the latter
 * is handed both values explicitly.
 */
interface ImportParts {
  metadata?: boolean;
  status?: boolean;
}

export interface InsightsImportSummary {
  /** Files with at least one row. */
  matched: number;
  /**
   * Matched files less those that failed to save, so a file that already had everything counts
   * here as well.
   */
  updated: number;
  unmatched: number;
  /** Files of which several rows fit equally well at an agency. */
  ambiguous: number;
  /**
   * Counts agencies, not files: one file can add several.
   */
  statusCount: number;
  saveFailures: number;
  message: string;
}

/**
 * Adds the two functions to the type shared by the features. They are optional because they exist
 * only after `offerInsightsImport` has run.
 */
declare module '../../runtime/context.ts' {
  interface WorkspaceExtensions {
    /** Fills missing metadata of the open folder from Ferlane Insights. */
    ferlaneImportInsightsMetadata?: () => Promise<InsightsImportSummary>;
    /** Takes over its agency statuses. */
    ferlaneImportInsightsStatus?: () => Promise<InsightsImportSummary>;
  }
}

/** How many files are looked up at a time: their rows have to pass through the main process. */
const LOOKED_UP = 500;

/** Takes over what the companion statistics app knows of the open folder's files. The files themselves stay as they are. */
export function offerInsightsImport(context: WorkspaceContext): void {
  const { actions, api, bindings, extensions, state } = context;

  async function matchesOf(assets: readonly AssetRecord[]): Promise<InsightsMatch[]> {
    const matches: InsightsMatch[] = [];
    // 1200 files make three calls, with 500, 500 and 200 files. If one of them fails, the matches
    // of the earlier ones are dropped and the import ends.
    for (let start = 0; start < assets.length; start += LOOKED_UP) {
      const answer = await api.matchInsightsFolderAssets(assets.slice(start, start + LOOKED_UP).map(localAsset));
      if (!answer.ok) throw new Error(answer.error || ui('Could not read the Ferlane Insights assets table.'));
      matches.push(...answer.matches);
    }
    return matches;
  }

  async function fillWords(matches: readonly InsightsMatch[]): Promise<ReadonlySet<string>> {
    // `changeAssets` hands its callback the key of each asset, so the rows are filed under the
    // same kind of key.
    const rowsOf = new Map(matches.map(({ path, rows }) => [pathKey(path), rows]));
    const { failed } = await bindings.changeAssets(
      [...rowsOf.keys()],
      ({ metadata }, key) => missingWords(metadata, rowsOf.get(key) ?? []),
      { isDefault: true, inLibraryOnly: true },
    );
    return failed;
  }

  async function takeStatuses(matches: readonly InsightsMatch[], assets: ReadonlyMap<string, AssetRecord>) {
    const failed = new Set<string>();
    let statusCount = 0;
    for (const { path, rows } of matches) {
      const asset = assets.get(path);
      const wanted = asset && reportedStatuses(asset.delivery, rows);
      const agencies = Object.keys(wanted ?? {});
      // Files for which no agency has anything to take over are passed over, without a save.
      if (!asset || !wanted || agencies.length === 0) continue;
      // Compared before saving, against the statuses the asset still has. An agency whose status
      // stays the same is saved with the others but not counted.
      const changed = agencies.filter((agency) => wanted[agency]?.status !== asset.delivery?.agencies?.[agency]);
      // The statuses of one file are saved together: if that fails, none of them is counted, and
      // the loop goes on with the next file.
      if (await bindings.changeStatuses(asset, wanted)) statusCount += changed.length;
      else failed.add(path);
    }
    return { failed, statusCount };
  }

  async function importInsights({ metadata = true, status = true }: ImportParts): Promise<InsightsImportSummary> {
    // Null means that no folder is in view, so there would be nothing to match.
    if (bindings.folderInView() === null) {
      throw new Error(ui('Open a folder in the library before importing Ferlane Insights data.'));
    }
    const files = await availableFiles(context);
    if (files.length === 0) throw new Error(ui('There are no available files in the current folder to match.'));
    // Their sizes tell files of the same name apart.
    const assets = await bindings.loadAssetDetails(files.map(({ path }) => pathKey(path)));
    const matches = await matchesOf(assets);
    // A match may come back without rows. Such a file counts as unmatched.
    const matched = matches.filter((match) => match.rows.length > 0);

    // A part that is not wanted yields an empty result of the same shape, so the counting below
    // needs no special case.
    const unsaved = metadata ? await fillWords(matched) : new Set<string>();
    const byPath = new Map<string, AssetRecord>(assets.map((asset) => [assetKey(asset), asset]));
    const statuses = status ? await takeStatuses(matched, byPath) : { failed: new Set<string>(), statusCount: 0 };
    // Redrawn even if some saves failed, since the other files may have changed. The inspector
    // follows only if an asset is active.
    actions.renderGrid();
    if (activeAsset(state)) actions.renderInspector();

    const saveFailures = new Set([...unsaved, ...statuses.failed]).size;
    const counts = {
      matched: matched.length,
      updated: matched.length - saveFailures,
      unmatched: files.length - matched.length,
      ambiguous: matches.filter((match) => match.ambiguousAgencyIds.length > 0).length,
      statusCount: statuses.statusCount,
      saveFailures,
    };
    return { ...counts, message: summaryText(counts, files.length, { metadata, status }) };
  }

  extensions.ferlaneImportInsightsMetadata = () => importInsights({ status: false });
  extensions.ferlaneImportInsightsStatus = () => importInsights({ metadata: false });
}

/**
 * Picks the fields by which a file can be matched. Without technical details the dimensions,
 * duration and frame rate are undefined.
 */
function localAsset({ path, name, isVideo, size, technical = {} }: AssetRecord): InsightsLocalAsset {
  const { width, height, duration, frameRate } = technical;
  return { path, name, isVideo, width, height, duration, fps: frameRate, fileSize: size };
}

/**
 * Pieces that are false are dropped and the rest joined. The status piece stays even at zero, so
 * that the user learns nothing was new, while the last three appear only above zero. With 2 of 5
 * files matched, statuses only and none changed, it ends "updated 0 agency statuses · 3
 * unmatched."
 */
export function summaryText(
  counts: Omit<InsightsImportSummary, 'message'>,
  files: number,
  { metadata, status }: ImportParts,
): string {
  const { matched, updated, unmatched, ambiguous, statusCount, saveFailures } = counts;
  const pieces = [
    ui`Ferlane Insights matched ${matched} of ${files} files`,
    metadata &&
      (updated === 1
        ? ui`filled missing metadata and saved ${updated} asset record`
        : ui`filled missing metadata and saved ${updated} asset records`),
    status &&
      (statusCount === 1 ? ui`updated ${statusCount} agency status` : ui`updated ${statusCount} agency statuses`),
    unmatched > 0 && ui`${unmatched} unmatched`,
    ambiguous > 0 && ui`${ambiguous} with ambiguous agency matches`,
    saveFailures > 0 && ui`${saveFailures} failed to save`,
  ];
  return `${pieces.filter(Boolean).join(' · ')}.`;
}
