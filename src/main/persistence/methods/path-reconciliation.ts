import type { AssetStore, LibraryContext } from '../database/asset-store.ts';
import { inOneCommit } from '../database/connection.ts';
import { agencyColumns, deliveryEntries } from '../database/delivery-entries.ts';
import { createHandover } from '../database/handover.ts';
import type { PathAliases } from '../database/path-aliases.ts';
import { assetParams } from '../database/row-mappers.ts';
import { agencyId, customAgencyStatus } from '../helpers/agency-names.ts';
import type { FingerprintOperations } from '../operations.ts';

/** Gives a record the path at which a scan has found its file again. */
export function createPathReconciliation(
  { db, agencyNames, statements }: LibraryContext,
  store: AssetStore,
  aliases: PathAliases,
): Pick<FingerprintOperations, 'reconcileAssetPath'> {
  const absorb = createHandover(db, ['upload_jobs', 'asset_path_aliases']);
  // Both files may have been queued for one agency, which needs the picture once.
  const dropRepeatedJobs = db.prepare<{ id: string }>(`
    DELETE FROM upload_jobs WHERE asset_id = @id AND stage IN ('planned', 'waiting') AND id <> (
      SELECT id FROM upload_jobs AS job
      WHERE asset_id = @id AND job.agency_id = upload_jobs.agency_id AND stage IN ('planned', 'waiting', 'uploading')
      ORDER BY stage = 'uploading' DESC, id LIMIT 1)`);

  return {
    reconcileAssetPath(existingPath, asset, metadata, delivery, fingerprint, version = 1) {
      const existing = store.at(existingPath);
      const scanned = store.at(asset.path);
      if (!existing || !scanned || existing.id === scanned.id || !fingerprint) return false;
      const { id } = existing;
      // The file's tags may have been written since the scan looked at it.
      const { file_size_bytes, modified_at } = scanned;
      const columns = { ...assetParams(asset), id, file_size_bytes, modified_at };

      inOneCommit(db, () => {
        aliases.remember(existing, fingerprint);
        absorb(scanned.id, id);
        dropRepeatedJobs.run({ id });
        store.write(columns, existing);
        store.replaceMetadata(id, metadata);
        for (const { agency, status, details } of deliveryEntries(delivery)) {
          const stored = customAgencyStatus(agency, status, agencyNames);
          const key = agencyId(agency);
          if (statements.getAgencyName.get(key)) statements.upsertAgency.run(agencyColumns(id, key, stored, details));
        }
        statements.upsertFingerprint.run({
          asset_id: id,
          fingerprint,
          version,
          file_size_bytes,
          modified_at: modified_at ?? '',
        });
      });
      return { id, from: existingPath, to: asset.path };
    },
  };
}
