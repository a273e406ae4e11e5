/*
 * Judges queued files before their upload: the api looks at a file for its agency, and the answer
 * becomes a verdict, either ok or refused with a code and a reason. A key moves from `waiting`
 * through `running` to `verdicts`. `sync` replaces the queue, `next` starts looks up to the limit,
 * and a finished `look` stores its verdict, makes room for the next one and calls `whenKnown`.
 * `judge` holds the rules and gives the page's own checks an asset that `assetOf` builds from the
 * answer.
 */
import type { AssetRecord } from '../../../shared/records/asset.ts';
import type { PreflightResult, UploadItem, UploadJob } from '../../../shared/records/upload.ts';
import { countryFromLocation } from '../../../shared/rules/country-from-location.ts';
import { isMetadataReady } from '../../../shared/rules/metadata-readiness.ts';
import { ui } from '../../../shared/ui.ts';
import type { WorkspaceContext } from '../../runtime/context.ts';
import { reasonOf } from './entry-texts.ts';
import { GETTY, type PreflightRefusal, type PreflightVerdict, queueItemKey } from './queue-entry.ts';

/** Each look reads a file's state from the disk. */
const AT_ONCE = 8;

type Context = Pick<WorkspaceContext, 'api' | 'extensions'>;

/** Looks once at each queued file for as long as it stays in the queue; `whenKnown` follows each verdict. */
export function createUploadPreflight({ api, extensions }: Context, whenKnown: () => void) {
  const verdicts = new Map<string, PreflightVerdict>();
  let waiting = new Map<string, UploadItem>();
  let visible = new Set<string>();
  const running = new Set<string>();

  // Starts looks in the order of `waiting` until the limit is reached. Of 20 files 8 start and 12
  // wait; each look that ends calls this again and so pulls in another.
  function next(): void {
    for (const [key, item] of waiting) {
      if (running.size >= AT_ONCE) return;
      if (running.has(key)) continue;
      waiting.delete(key);
      running.add(key);
      void look(key, item);
    }
  }

  async function look(key: string, { sourcePath, agency }: UploadItem): Promise<void> {
    let verdict: PreflightVerdict;
    try {
      verdict = judge(await api.preflightUploadItem({ sourcePath, agency }), agency, extensions);
    } catch (error) {
      verdict = refused('failed', reasonOf(error, ui('Preflight check failed.')));
    }
    running.delete(key);
    // The item may have left the queue during the look; its verdict is then dropped, or it would
    // stay in the map and be stale if the item came back.
    if (visible.has(key)) verdicts.set(key, verdict);
    next();
    whenKnown();
  }

  return {
    verdictOf: (item: UploadItem) => verdicts.get(queueItemKey(item)),
    /** The queue as it is now, what is needed first in front. */
    sync(items: readonly (UploadItem & Partial<Pick<UploadJob, 'failureCode'>>)[]): void {
      // A file whose folder is away is looked at when it is back.
      const reachable = items.filter(({ failureCode }) => failureCode !== 'folder-away');
      const entries = new Map(reachable.map((item) => [queueItemKey(item), item]));
      visible = new Set(entries.keys());
      for (const key of verdicts.keys()) if (!visible.has(key)) verdicts.delete(key);
      // Built anew in the given order, so a changed queue also changes what is looked at next.
      // Files that are judged or being looked at are not asked again.
      waiting = new Map([...entries].filter(([key]) => !verdicts.has(key) && !running.has(key)));
      next();
    },
    /** Looks again, unless it is looking already. */
    repeat(item: UploadItem): void {
      const key = queueItemKey(item);
      if (running.has(key) || waiting.has(key)) return;
      verdicts.delete(key);
      // Put in front of the others. Until the new look ends, `verdictOf` answers undefined for the
      // item.
      waiting = new Map([[key, item], ...waiting]);
      next();
    },
  };
}

const refused = (code: PreflightRefusal, reason: string): PreflightVerdict => ({ state: 'refused', code, reason });

/**
 * The first rule that fails gives the reason, so the order matters: a file that cannot be read is
 * refused before its contents are judged. A null answer counts as an unverified file.
 */
function judge(
  result: PreflightResult | null,
  agency: string,
  { ferlaneAgencyTechnicalIssues }: Context['extensions'],
): PreflightVerdict {
  if (!result?.ok || result.fileReadable === false)
    return refused(result?.code ?? 'file', result?.reason || ui('Source file could not be verified.'));
  if (result.agencyIncluded === false)
    return refused('excluded', ui('This agency or media type is excluded in Agency settings.'));
  const issue = result.mediaEligibilityIssue || result.metadataIssue;
  if (issue) return refused('eligibility', issue);
  if (result.deliveryStatus?.toLowerCase() === 'not eligible')
    return refused('eligibility', ui('This asset is marked not eligible for this agency.'));
  const asset = assetOf(result);
  if (agency === GETTY && !countryFromLocation(asset.metadata?.location))
    return refused('eligibility', ui('Getty Images / iStock requires a country in the Location field before upload.'));
  // Without the extension there are no technical issues to find, and the file passes this step.
  const issues = ferlaneAgencyTechnicalIssues?.(asset, agency) ?? [];
  if (issues.length > 0) return refused('eligibility', issues.join(' '));
  return { state: 'ok', metadataReady: isMetadataReady(asset) };
}

/** What the page's own rules need to know of the file. */
function assetOf(result: PreflightResult): AssetRecord {
  // Fields that the answer lacks get empty values, so that the rules can read them without checks
  // of their own. The path also serves as the id.
  const { sourcePath = '', filename = '', extension = '', modifiedAt, metadata = {}, technical = {} } = result;
  return {
    id: sourcePath,
    path: sourcePath,
    name: filename,
    url: '',
    type: extension,
    size: result.fileSizeBytes ?? 0,
    modified: modifiedAt ?? '',
    created: '',
    isVideo: result.mediaKind === 'video',
    epsJpegCompanionPath: result.epsJpegCompanionPath ?? null,
    epsJpegTechnical: result.epsJpegTechnical ?? null,
    epsPreviewPath: result.epsPreviewPath ?? null,
    svgPreviewPath: result.svgPreviewPath ?? null,
    depositphotosPreviewTechnical: result.depositphotosPreviewTechnical ?? null,
    metadata,
    technical,
  };
}
