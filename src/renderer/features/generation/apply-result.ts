import type { AssetRecord } from '../../../shared/records/asset.ts';
import type { GenerationResult } from '../../../shared/records/generation.ts';
import type { WorkspaceContext } from '../../runtime/context.ts';
import { lastSegment } from '../folders/folder-paths.ts';

/**
 * Saves a generation's result to its asset, and reports how long everything took. The report that it is saved lets
 * the server forget the result: it is sent only then. Fails with `problem` when the asset could not take it.
 */
export async function applyResult(
  { api, extensions }: Pick<WorkspaceContext, 'api' | 'extensions'>,
  asset: AssetRecord,
  result: GenerationResult,
  problem: string,
  /** When the user has asked for it. */
  clickedAt?: number,
): Promise<void> {
  const { jobId, assetPath, clientTimings } = result;
  const started = performance.now();
  let isSaved = false;
  try {
    isSaved = (await extensions.applyGeneratedMetadataToAsset?.(atPlace(asset, assetPath), result)) ?? false;
  } finally {
    const ended = performance.now();
    const metadata_save_ms = ended - started;
    const end_to_end_ms = ended - (clickedAt ?? started - (clientTimings.main_total_ms ?? 0));
    const outcome = isSaved ? 'completed' : 'local_save_failed';
    const timings = { ...clientTimings, metadata_save_ms, end_to_end_ms, outcome } as const;
    api.reportAiGenerationTiming(jobId, timings).catch(() => {});
  }
  if (!isSaved) throw new Error(problem);
}

/** The asset where its file is now: it may have been moved out of the open folder. */
function atPlace(asset: AssetRecord, path: string): AssetRecord {
  return asset.path === path ? asset : { ...asset, path, id: path, name: lastSegment(path) };
}
