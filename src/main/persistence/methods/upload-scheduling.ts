import { gettyImages } from '../../../shared/agencies/getty-images.ts';
import { videoHive } from '../../../shared/agencies/video-hive.ts';
import type { AssetMetadata, DeliveryStatus } from '../../../shared/records/asset.ts';
import type { ScheduledUpload } from '../../../shared/records/upload.ts';
import { agencyMetadataIssue } from '../../../shared/rules/agency-metadata.ts';
import { countryFromLocation } from '../../../shared/rules/country-from-location.ts';
import {
  blockerMessage,
  exclusiveBlocker,
  isExclusive,
  selectionConflict,
  selectionMessage,
} from '../../../shared/rules/exclusive-agencies.ts';
import { issue as issueOf } from '../../../shared/rules/filename-rules.ts';
import { issues as gettyKeywordIssues } from '../../../shared/rules/getty-keywords.ts';
import { ui } from '../../../shared/ui.ts';
import { storedMedia } from '../database/asset-reader.ts';
import type { AssetStore, LibraryContext } from '../database/asset-store.ts';
import { inOneCommit } from '../database/connection.ts';
import { metadataOf } from '../database/row-mappers.ts';
import type { AssetRow } from '../database/rows.ts';
import { OPEN_STAGES } from '../database/upload-jobs.ts';
import { agencyId } from '../helpers/agency-names.ts';
import { isWaitingForUpload } from '../helpers/delivery-status.ts';
import type { MediaEligibility, StoredMedia } from '../helpers/media-eligibility.ts';
import type { AgencyRuleOperations, PreferenceOperations, UploadSchedulingOperations } from '../operations.ts';

const QUEUED: readonly (DeliveryStatus | undefined)[] = ['In queue', 'Queued', 'Uploading'];

/** Makes upload jobs: one for each agency of a request, or none at all. */
export function createUploadScheduling(
  { db, agencyNames, statements }: LibraryContext,
  store: AssetStore,
  eligibility: MediaEligibility,
  { enforceFilenameRuleStatus }: AgencyRuleOperations,
  { getPreference }: PreferenceOperations,
): UploadSchedulingOperations {
  const readInclusion = db.prepare<
    [agencyId: string],
    { enabled: number; include_photos: number; include_videos: number }
  >('SELECT enabled, include_photos, include_videos FROM agency_inclusion WHERE agency_id = ?');
  const readMarked = db
    .prepare<[], string>(
      'SELECT name FROM agency_inclusion JOIN agencies ON agencies.id = agency_id WHERE exclusive = 1',
    )
    .pluck();
  const hasOpenJob = db.prepare<[assetId: string, agencyId: string]>(
    `SELECT 1 FROM upload_jobs WHERE asset_id = ? AND agency_id = ? AND stage IN ${OPEN_STAGES}`,
  );
  // A granted repeat is used up by this one job.
  const insertJob = db.prepare(`
    INSERT INTO upload_jobs
      (asset_id, agency_id, stage, scheduled_at, batch_id, created_at, without_sound, allow_duplicate_upload)
    SELECT asset_id, agency_id, @stage, @scheduledAt, @batchId, @createdAt, @withoutSound, allow_duplicate_upload = 1
    FROM asset_agency_metadata WHERE asset_id = @assetId AND agency_id = @agencyId`);
  // One whose file may have arrived is kept until that is known: its file need not be sent again.
  const removeFailed = db.prepare<[assetId: string, agencyId: string]>(`
    DELETE FROM upload_jobs WHERE asset_id = ? AND agency_id = ? AND stage = 'failed'
      AND NOT EXISTS (SELECT 1 FROM agency_files file WHERE job_id = upload_jobs.id AND part = 'file' AND state = 'naming')`);
  const markQueued = db.prepare<[assetId: string, agencyId: string]>(`
    UPDATE asset_agency_metadata SET delivery_status = 'In queue', allow_duplicate_upload = 0
    WHERE asset_id = ? AND agency_id = ?`);

  return {
    exclusiveContext,

    scheduleUploadJobs(sourcePath, requested, time = null, batchId = null) {
      checkRequest(sourcePath, requested);
      const scheduledAt = time === null ? null : futureTime(time);
      checkBatch(batchId);
      const asset = store.behind(sourcePath);
      if (!asset) throw new Error(ui('The selected asset is not in the library database.'));
      const names = [...new Set(requested)];
      const words = statements.getMetadata.get(asset.id);
      const metadata = metadataOf(words, statements.getKeywords.all(asset.id));
      const media = storedMedia(asset, words);
      for (const name of names) checkRules(name, asset, media, metadata);

      const stage = scheduledAt === null ? 'waiting' : 'planned';
      const removesSound = getPreference('metadata.removeVideoAudioBeforeUpload') === true;
      const withoutSound = Number(removesSound && asset.media_kind === 'video');
      const createdAt = new Date().toISOString();
      const job = { stage, scheduledAt, batchId, createdAt, withoutSound, assetId: asset.id } as const;
      return inOneCommit(db, () => {
        const { statuses, exclusive } = exclusiveContext(asset.id);
        const conflict = selectionConflict(names, exclusive);
        if (conflict) throw new Error(selectionMessage(conflict));
        return names.map((agency): ScheduledUpload => {
          checkState(agency, asset, statuses, exclusive);
          // What has failed before is tried again by this one.
          removeFailed.run(asset.id, agencyId(agency));
          const { lastInsertRowid } = insertJob.run({ ...job, agencyId: agencyId(agency) });
          markQueued.run(asset.id, agencyId(agency));
          return { id: Number(lastInsertRowid), agency, stage };
        });
      });
    },
  };

  function exclusiveContext(assetId: string) {
    const rows = statements.getAgencies.all(assetId);
    const marked = new Set(readMarked.all());
    return {
      statuses: Object.fromEntries(rows.map(({ name, delivery_status }) => [name, delivery_status])),
      exclusive: agencyNames.filter((name) => isExclusive(name, marked.has(name))),
    };
  }

  /** What the file and its words are like. */
  function checkRules(agency: string, asset: AssetRow, media: StoredMedia, metadata: AssetMetadata): void {
    if (!agencyNames.includes(agency)) throw new Error(ui`Unknown agency: ${agency}`);
    if (agency === gettyImages.name) checkGetty(metadata);
    refuseFor(eligibility(media, agency));
    if (agency === videoHive.name) refuseFor(agencyMetadataIssue({ metadata, isVideo: true }, agency));
    // Most names break no rule, whatever the agency.
    const filenameIssue = issueOf(asset.original_filename) && enforceFilenameRuleStatus(asset.source_path, agency);
    if (filenameIssue) throw new Error(ui`Filename does not meet ${agency} requirements: ${filenameIssue}`);
  }

  /** What has become of the asset, at this agency and the others. */
  function checkState(
    agency: string,
    asset: AssetRow,
    statuses: Record<string, DeliveryStatus>,
    exclusive: readonly string[],
  ): void {
    const inclusion = readInclusion.get(agencyId(agency));
    const takesKind = asset.media_kind === 'video' ? inclusion?.include_videos : inclusion?.include_photos;
    if (inclusion && !(inclusion.enabled && takesKind)) throw new Error(ui`${agency} is excluded for this asset type.`);
    const status = statuses[agency];
    const blocker = exclusiveBlocker(agency, statuses, exclusive);
    if (blocker && !QUEUED.includes(status)) throw new Error(blockerMessage(agency, blocker, exclusive));
    const isQueued = QUEUED.includes(status);
    if (!isQueued && !(status && isWaitingForUpload(status))) throw new Error(ui`${agency} is not ready to upload.`);
    if (isQueued || hasOpenJob.get(asset.id, agencyId(agency))) {
      throw new Error(ui`Already in the upload queue: ${agency}.`);
    }
  }
}

function checkRequest(sourcePath: unknown, agencies: unknown): void {
  if (typeof sourcePath !== 'string' || !sourcePath) throw new Error(ui('Select an asset to upload.'));
  if (!Array.isArray(agencies) || agencies.length === 0) throw new Error(ui('Select at least one agency.'));
}

function checkBatch(id: unknown): void {
  const isBatchId = typeof id === 'string' && id.length > 0 && id.length <= 100;
  if (id !== null && !isBatchId) throw new Error(ui('Invalid upload batch.'));
}

/** In the one form in which times are stored, which can be compared as texts. */
export function futureTime(time: unknown): string {
  const date = new Date(typeof time === 'string' ? time : Number.NaN);
  if (!(date.getTime() > Date.now())) throw new Error(ui('Choose a future date and time.'));
  return date.toISOString();
}

function checkGetty(metadata: AssetMetadata): void {
  if (!countryFromLocation(metadata.location)) {
    throw new Error(
      ui('Getty Images / iStock requires a country in the Location field before the asset can be queued.'),
    );
  }
  refuseFor(gettyKeywordIssues(metadata).join(' '));
}

function refuseFor(issue: string | null): void {
  if (issue) throw new Error(issue);
}
