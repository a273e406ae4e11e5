import { basename } from 'node:path';
import type { DeliveryState, DeliveryStatus } from '../../../shared/records/asset.ts';
import { gettyMetadataReady } from '../../../shared/rules/agency-metadata.ts';
import { issue as filenameIssue } from '../../../shared/rules/filename-rules.ts';
import { isMetadataReady } from '../../../shared/rules/metadata-readiness.ts';
import { storedMedia } from '../database/asset-reader.ts';
import type { AssetStore, LibraryContext } from '../database/asset-store.ts';
import { inOneCommit } from '../database/connection.ts';
import { agencyColumns, deliveryEntries } from '../database/delivery-entries.ts';
import { assetParams, type RecordedAsset, technicalOf } from '../database/row-mappers.ts';
import type { AssetRow } from '../database/rows.ts';
import { agencyId, customAgencyStatus, historicalStatuses, isCustomAgency } from '../helpers/agency-names.ts';
import { GETTY, isWaitingForUpload } from '../helpers/delivery-status.ts';
import type { MediaEligibility } from '../helpers/media-eligibility.ts';
import type { AssetRecordOperations } from '../operations.ts';

/** What pages and services save of an asset they know. */
export function createAssetStates(
  context: LibraryContext,
  store: AssetStore,
  eligibility: MediaEligibility,
): Pick<AssetRecordOperations, 'saveAssetState' | 'saveFileStat' | 'saveVideoAudioSilence'> {
  const { db, statements } = context;
  const saveStat = db.prepare<[size: number | null, modified: string, path: string]>(
    'UPDATE assets SET file_size_bytes = ?, modified_at = ? WHERE source_path = ?',
  );
  const saveStatOfCopy = db.prepare<[size: number, modified: string, path: string]>(
    'UPDATE asset_path_aliases SET file_size_bytes = ?, modified_at = ? WHERE alias_path = ?',
  );
  const saveSilence = db.prepare<[silent: number, id: string, size: number | null, modified: string | null]>(
    'UPDATE assets SET audio_silent = ? WHERE id = ? AND file_size_bytes IS ? AND modified_at IS ?',
  );
  const saveStatuses = createStatusSaves(context, eligibility);

  return {
    saveAssetState(asset, delivery) {
      const path = asset.path || asset.id;
      if (!path) return false;
      inOneCommit(db, () => {
        const existing = store.behind(path);
        const columns = existing
          ? { ...assetParams(withStoredFile(asset, existing)), ...identityOf(existing) }
          : { ...assetParams({ ...asset, path, name: basename(path) }), id: store.newId(path) };
        store.write(columns, existing);
        store.replaceMetadata(columns.id, asset.metadata, Boolean(delivery?.metadataReady));
        saveStatuses(columns.id, asset, delivery);
      });
      return true;
    },

    saveFileStat(sourcePath, { size, modified }) {
      saveStat.run(size || null, modified, sourcePath);
      saveStatOfCopy.run(size, modified, sourcePath);
    },

    saveVideoAudioSilence(asset, silent) {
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
  return {
    ...asset,
    size: record.file_size_bytes ?? 0,
    modified: record.modified_at ?? '',
    technical: asset.technical ?? technicalOf(record),
    technicalMetadataVersion: asset.technicalMetadataVersion || (record.technical_metadata_version ?? 0),
  };
}

function createStatusSaves({ db, agencyNames, statements }: LibraryContext, eligibility: MediaEligibility) {
  const readStatus = db
    .prepare<[assetId: string, agencyId: string], DeliveryStatus>(
      'SELECT delivery_status FROM asset_agency_metadata WHERE asset_id = ? AND agency_id = ?',
    )
    .pluck();
  const hasOpenJob = db.prepare<[assetId: string, agencyId: string]>(`
    SELECT 1 FROM upload_jobs
    WHERE asset_id = ? AND agency_id = ? AND stage IN ('planned', 'waiting', 'uploading')`);

  const missesMetadata = (agency: string, { metadata }: RecordedAsset): boolean => {
    if (agency === GETTY) return !gettyMetadataReady(metadata ?? {});
    return agency === 'Depositphotos' && !isMetadataReady({ metadata });
  };

  /** Fewer rules than for showing a status: those are applied whenever it is read. */
  const allowedStatus = (agency: string, wanted: DeliveryStatus, assetId: string, asset: RecordedAsset) => {
    if (historicalStatuses.has(wanted)) return wanted;
    const record = statements.getAssetById.get(assetId);
    if (record && eligibility(storedMedia(record, statements.getMetadata.get(assetId)), agency)) return 'Not eligible';
    const isBound = !isCustomAgency(agency, agencyNames);
    if (isBound && record && filenameIssue(record.original_filename)) return 'Metadata';
    return isWaitingForUpload(wanted) && missesMetadata(agency, asset) ? 'Metadata' : wanted;
  };

  return (assetId: string, asset: RecordedAsset, delivery: DeliveryState | null | undefined): void => {
    for (const { agency, status, details } of deliveryEntries(delivery)) {
      const id = agencyId(agency);
      if (!statements.getAgencyName.get(id)) continue;
      const stored = readStatus.get(assetId, id);
      const isOpen = hasOpenJob.get(assetId, id) !== undefined;
      // The page has not heard yet how the upload ended: all it says of this agency is out of date.
      if (status === 'Uploading' && !isOpen) continue;
      const wanted = (isOpen && stored) || status;
      const allowed = customAgencyStatus(agency, allowedStatus(agency, wanted, assetId, asset), agencyNames);
      statements.upsertAgency.run(agencyColumns(assetId, id, allowed, details));
    }
  };
}
