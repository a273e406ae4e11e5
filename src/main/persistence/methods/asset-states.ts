/*
 * Writes what is learned about an asset after its scan: edited metadata, new file times, measured
 * silence and agency statuses. Values read from the file are kept apart from what a page sends, so
 * a page with older values cannot overwrite them. A status change passes two gates: it is refused
 * if an upload is open or the caller's view of the history is outdated, and otherwise the rules
 * may store another status than the wanted one.
 */
import { basename } from 'node:path';
import { depositphotos } from '../../../shared/agencies/depositphotos.ts';
import { gettyImages } from '../../../shared/agencies/getty-images.ts';
import type { AssetMetadata, DeliveryStatus, StatusChange } from '../../../shared/records/asset.ts';
import { agencyMetadataReady } from '../../../shared/rules/agency-metadata.ts';
import { issue as filenameIssue } from '../../../shared/rules/filename-rules.ts';
import { storedMedia } from '../database/asset-reader.ts';
import type { AssetStore, LibraryContext } from '../database/asset-store.ts';
import { inOneCommit } from '../database/connection.ts';
import { agencyColumns, agencyDetails } from '../database/delivery-entries.ts';
import { assetParams, metadataOf, type RecordedAsset, technicalOf } from '../database/row-mappers.ts';
import type { AssetRow } from '../database/rows.ts';
import { OPEN_STAGES } from '../database/upload-jobs.ts';
import { agencyId, customAgencyStatus, historicalStatuses, isCustomAgency } from '../helpers/agency-names.ts';
import { isWaitingForUpload } from '../helpers/delivery-status.ts';
import type { MediaEligibility } from '../helpers/media-eligibility.ts';
import type { AssetRecordOperations } from '../operations.ts';

/** What pages and services save of an asset they know. */
export function createAssetStates(
  context: LibraryContext,
  store: AssetStore,
  eligibility: MediaEligibility,
): Pick<AssetRecordOperations, 'saveAssetState' | 'changeStatuses' | 'saveFileStat' | 'saveVideoAudioSilence'> {
  const { db, statements } = context;
  const saveStat = db.prepare<[size: number | null, modified: string, path: string]>(
    'UPDATE assets SET file_size_bytes = ?, modified_at = ? WHERE source_path = ?',
  );
  // IS also matches null, which an equals sign would not. If size or time differ from the measured
  // file, no row is updated.
  const saveSilence = db.prepare<[silent: number, id: string, size: number | null, modified: string | null]>(
    'UPDATE assets SET audio_silent = ? WHERE id = ? AND file_size_bytes IS ? AND modified_at IS ?',
  );

  return {
    changeStatuses: createStatusChanges(context, store, eligibility),

    saveAssetState(asset) {
      // An asset without a path is looked up by its id; with neither, nothing is saved and the
      // answer is false.
      const path = asset.path || asset.id;
      if (!path) return false;
      inOneCommit(db, () => {
        // The path may be a former one. The record found keeps its own id, path and name, so
        // saving under a former path does not move it.
        const existing = store.behind(path);
        const columns = existing
          ? { ...assetParams(withStoredFile(asset, existing)), ...identityOf(existing) }
          : { ...assetParams({ ...asset, path, name: basename(path) }), id: store.newId(path) };
        store.write(columns, existing);
        store.replaceMetadata(columns.id, asset.metadata);
      });
      return true;
    },

    saveFileStat(sourcePath, { size, modified }) {
      // Zero means an unknown size and is stored as null, in the same way as the silence update
      // compares it.
      saveStat.run(size || null, modified, sourcePath);
    },

    saveVideoAudioSilence(asset, silent) {
      // The id helps when no record lies at the path itself, as with a former path.
      const record = store.at(asset.path) ?? statements.getAssetById.get(asset.id || asset.path);
      if (record) saveSilence.run(silent ? 1 : 0, record.id, asset.size || null, asset.modified || null);
    },
  };
}

function identityOf({ id, source_path, original_filename }: AssetRow) {
  return { id, source_path, original_filename };
}

/** What was read from the file belongs to whoever has read it; a page may hold older values, or none yet. */
function withStoredFile(asset: RecordedAsset, record: AssetRow): RecordedAsset {
  // Size and time come from the row in any case, technical values only if the asset brings none. A
  // reader version of 0 counts as missing, hence the different operator.
  return {
    ...asset,
    size: record.file_size_bytes ?? 0,
    modified: record.modified_at ?? '',
    technical: asset.technical ?? technicalOf(record),
    technicalMetadataVersion: asset.technicalMetadataVersion || (record.technical_metadata_version ?? 0),
  };
}

function createStatusChanges(
  { db, agencyNames, statements }: LibraryContext,
  store: AssetStore,
  eligibility: MediaEligibility,
): AssetRecordOperations['changeStatuses'] {
  const hasOpenJob = db.prepare<[assetId: string, agencyId: string]>(
    `SELECT 1 FROM upload_jobs WHERE asset_id = ? AND agency_id = ? AND stage IN ${OPEN_STAGES}`,
  );

  /** Fewer rules than for showing a status: those are applied whenever it is read. */
  const createRules = (record: AssetRow) => {
    // Words and keywords are read once for the record and serve every agency in the change.
    const words = statements.getMetadata.get(record.id);
    const media = storedMedia(record, words);
    const metadata = metadataOf(words, statements.getKeywords.all(record.id));
    return (agency: string, wanted: DeliveryStatus): DeliveryStatus => {
      // Comes before the other rules: a GIF that is online stays Online, though it would not be
      // eligible for a new upload.
      if (historicalStatuses.has(wanted)) return wanted;
      if (eligibility(media, agency)) return 'Not eligible';
      if (!isCustomAgency(agency, agencyNames) && filenameIssue(record.original_filename)) return 'Metadata';
      return isWaitingForUpload(wanted) && missesMetadata(agency, metadata) ? 'Metadata' : wanted;
    };
  };

  return (sourcePath, changes) => {
    const record = store.behind(sourcePath);
    if (!record) return false;
    const allowedStatus = createRules(record);
    const rows = new Map(statements.getAgencies.all(record.id).map((row) => [row.agency_id, row]));
    const change = ([agency, { status, before, ...details }]: [string, StatusChange]): boolean => {
      const id = agencyId(agency);
      // An unknown agency gets no row, and an open job keeps its status until it ends.
      if (statements.getAgencyName.get(id) === undefined || hasOpenJob.get(record.id, id)) return false;
      const stored = rows.get(id);
      const happened = historyOf(stored?.delivery_status);
      // One match is enough. With Uploaded stored, a caller who still assumes In queue cannot set
      // To upload, but one who names Uploaded can, and repeating the stored status passes too.
      if (happened !== historyOf(before) && happened !== historyOf(status)) return false;
      const allowed = customAgencyStatus(agency, allowedStatus(agency, status), agencyNames);
      // Undefined leaves the stored detail alone, while null passes the filter and clears it.
      const given = Object.entries(details).filter(([, value]) => value !== undefined);
      const now = { ...(stored && agencyDetails(stored)), ...Object.fromEntries(given) };
      statements.setAgency.run(agencyColumns(record.id, id, allowed, now));
      return true;
    };
    // Each change is tried before the results are combined, so a refusal does not keep later
    // agencies from their turn. The answer is false if one was refused and true for an empty set.
    return inOneCommit(db, () => Object.entries(changes).map(change).every(Boolean));
  };
}

/** What has happened at an agency, as far as it matters to a later change; null before any upload. */
function historyOf(status: DeliveryStatus | null | undefined): DeliveryStatus | null {
  if (!status || !historicalStatuses.has(status)) return null;
  // An upload under way counts the same as waiting in the queue, so a caller who last saw In queue
  // is not outdated once it starts.
  return status === 'Queued' || status === 'Uploading' ? 'In queue' : status;
}

/** The others are asked when the status is read. */
const ASKED_AT_ONCE = [gettyImages.name, depositphotos.name];

const missesMetadata = (agency: string, metadata: AssetMetadata): boolean =>
  ASKED_AT_ONCE.includes(agency) && !agencyMetadataReady({ metadata }, agency);
