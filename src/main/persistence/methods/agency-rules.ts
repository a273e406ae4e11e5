import { issue as filenameIssue } from '../../../shared/rules/filename-rules.ts';
import { itemsOf } from '../../../shared/rules/text.ts';
import { ui } from '../../../shared/ui.ts';
import { isRecord } from '../../../shared/values.ts';
import { storedMedia } from '../database/asset-reader.ts';
import type { AssetStore, LibraryContext } from '../database/asset-store.ts';
import { inOneCommit } from '../database/connection.ts';
import { agencyId, customAgencyStatus, isCustomAgency, sameName } from '../helpers/agency-names.ts';
import type { MediaEligibility } from '../helpers/media-eligibility.ts';
import type { AgencyRuleOperations, PreferenceOperations } from '../operations.ts';

/** Two names that would share one id. */
export class SimilarAgencyError extends Error {
  constructor() {
    super(ui('An agency with a similar name already exists.'));
  }
}

/** The registered agencies, and what each of them takes. */
export function createAgencyRules(
  { db, agencyNames, statements }: LibraryContext,
  store: AssetStore,
  eligibility: MediaEligibility,
  { getPreference, savePreference }: PreferenceOperations,
): AgencyRuleOperations {
  const register = createRegistration(db);
  const remove = createRemoval(db);

  const filenameRuleIssue = (sourcePath: string, agencyName: string): string => {
    const asset = isCustomAgency(agencyName, agencyNames) ? undefined : store.behind(sourcePath);
    return asset ? filenameIssue(asset.original_filename) : '';
  };

  const savedAgencies = () => itemsOf(getPreference('agency.custom'));

  return {
    addCustomAgency(givenName, persist = true) {
      const name = givenName.trim();
      if (!name || agencyNames.some((known) => sameName(known, name))) return false;
      const id = agencyId(name);
      const holder = statements.getAgencyName.get(id);
      if (holder !== undefined && !sameName(holder, name)) throw new SimilarAgencyError();
      inOneCommit(db, () => {
        register(id, name);
        if (persist) savePreference('agency.custom', [...savedAgencies(), { name }]);
      });
      agencyNames.push(name);
      return true;
    },

    removeCustomAgency(givenName) {
      const name = givenName.trim();
      if (!isCustomAgency(name, agencyNames)) return false;
      inOneCommit(db, () => {
        remove(agencyId(name));
        const others = savedAgencies().filter((agency) => !(isRecord(agency) && agency.name === name));
        savePreference('agency.custom', others);
      });
      agencyNames.splice(agencyNames.indexOf(name), 1);
      return true;
    },

    agencyId,
    isCustomAgency: (name) => isCustomAgency(name, agencyNames),
    customAgencyStatus: (name, status) => customAgencyStatus(name, status, agencyNames),
    filenameRuleIssue,

    enforceFilenameRuleStatus(sourcePath, agencyName) {
      const issue = filenameRuleIssue(sourcePath, agencyName);
      const asset = issue ? store.behind(sourcePath) : undefined;
      const id = agencyId(agencyName);
      if (asset && statements.getAgencyName.get(id)) statements.holdBack.run(asset.id, id);
      return issue;
    },

    mediaEligibilityIssue(extension, mediaKind, agencyName, sourcePath) {
      const asset = store.behind(sourcePath);
      const media = asset
        ? storedMedia(asset, statements.getMetadata.get(asset.id))
        : { path: sourcePath, metadata: { aiGenerated: false, editorial: false } };
      return eligibility({ ...media, extension: extension.replace(/^\./, '').toUpperCase(), mediaKind }, agencyName);
    },
  };
}

/** Every stored asset gets a record at the new agency; one from an earlier registration keeps what has happened. */
function createRegistration(db: LibraryContext['db']) {
  // The name left by an earlier registration may be written in other letters.
  const addAgency = db.prepare<[id: string, name: string]>(
    'INSERT INTO agencies (id, name) VALUES (?, ?) ON CONFLICT (id) DO UPDATE SET name = excluded.name',
  );
  const addInclusion = db.prepare<[id: string]>(
    'INSERT INTO agency_inclusion (agency_id) VALUES (?) ON CONFLICT DO NOTHING',
  );
  const addMissing = missingStatuses(db, 'To upload');
  const reset = db.prepare<[id: string]>(`
    UPDATE asset_agency_metadata SET delivery_status = 'To upload' WHERE agency_id = ? AND delivery_status NOT IN
      ('To upload', 'In queue', 'Uploaded', 'In review', 'To correct', 'Online', 'Rejected')`);
  return (id: string, name: string) => {
    addAgency.run(id, name);
    addInclusion.run(id);
    addMissing(id);
    reset.run(id);
  };
}

/** Gives every asset that has no record at an agency one with this status. */
export function missingStatuses(db: LibraryContext['db'], status: 'To upload' | 'Metadata'): (id: string) => void {
  const isComplete = db
    .prepare<[id: string], number>(`
      SELECT (SELECT count(*) FROM asset_agency_metadata WHERE agency_id = ?) = (SELECT count(*) FROM assets)`)
    .pluck();
  const insert = db.prepare<{ id: string; status: string }>(`
    INSERT INTO asset_agency_metadata (asset_id, agency_id, delivery_status)
    SELECT id, @id, @status FROM assets
    WHERE NOT EXISTS (SELECT 1 FROM asset_agency_metadata WHERE asset_id = assets.id AND agency_id = @id)`);
  return (id) => {
    // Counting two indexes is many times faster than looking for every asset's record.
    if (!isComplete.get(id)) insert.run({ id, status });
  };
}

function createRemoval(db: LibraryContext['db']) {
  const hasUnfinishedJobs = db.prepare<[id: string]>(
    `SELECT 1 FROM upload_jobs WHERE agency_id = ? AND stage IN ('planned', 'waiting', 'uploading', 'failed')`,
  );
  const removeInclusion = db.prepare<[id: string]>('DELETE FROM agency_inclusion WHERE agency_id = ?');
  const removeStatuses = db.prepare<[id: string]>('DELETE FROM asset_agency_metadata WHERE agency_id = ?');
  const removeUnused = db.prepare<{ id: string }>(
    'DELETE FROM agencies WHERE id = @id AND NOT EXISTS (SELECT 1 FROM upload_jobs WHERE agency_id = @id)',
  );
  return (id: string) => {
    if (hasUnfinishedJobs.get(id)) {
      throw new Error(
        'Remove this agency’s planned, waiting, running, and failed queue items before deleting the agency.',
      );
    }
    removeInclusion.run(id);
    removeStatuses.run(id);
    removeUnused.run({ id });
  };
}
