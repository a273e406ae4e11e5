/*
 * Opens a database file and builds from it one object with all operations of the library. The
 * connection is first given its tables and indexes, then wrapped in a context that the groups of
 * operations share. Groups that others depend on are made first and handed on; the agencies are
 * seeded once preferences and rules exist. Finally the groups are joined, and the result is copied
 * onto the instance. Whoever opens a library has to close it, which ends the background flushing
 * too.
 */
import { createAssetReader } from './database/asset-reader.ts';
import { createAssetStore, type LibraryContext } from './database/asset-store.ts';
import { type Connection, inOneCommit, openConnection } from './database/connection.ts';
import { type Checkpoint, flushInBackground } from './database/disk-flush.ts';
import { createPathAliases } from './database/path-aliases.ts';
import { seedAgencies } from './database/seed-agencies.ts';
import { prepareStatements } from './database/statements.ts';
import { createCompanionFiles } from './helpers/companion-files.ts';
import { joinGroups } from './helpers/join-groups.ts';
import { createMediaEligibility } from './helpers/media-eligibility.ts';
import { createAgencyFiles } from './methods/agency-files.ts';
import { createAgencyInclusion } from './methods/agency-inclusion.ts';
import { createAgencyRules } from './methods/agency-rules.ts';
import { createAssetListings } from './methods/asset-listings.ts';
import { createAssetMoves } from './methods/asset-moves.ts';
import { createAssetRegistration } from './methods/asset-registration.ts';
import { createAssetStates } from './methods/asset-states.ts';
import { createDepositphotosPreviews } from './methods/depositphotos-previews.ts';
import { createFailureHistory } from './methods/failure-history.ts';
import { createFingerprints } from './methods/fingerprints.ts';
import { createFolderCollections } from './methods/folder-collections.ts';
import { createGenerations } from './methods/generations.ts';
import { createInsights } from './methods/insights.ts';
import { createPathReconciliation } from './methods/path-reconciliation.ts';
import { createPreferences } from './methods/preferences.ts';
import { createScanCache } from './methods/scan-cache.ts';
import { createSettingsMigration } from './methods/settings-migration.ts';
import { createUnwrittenFiles } from './methods/unwritten-files.ts';
import { createCsvBatches } from './methods/upload-csv-batches.ts';
import { createUploadLifecycle } from './methods/upload-lifecycle.ts';
import { createUploadPreflight } from './methods/upload-preflight.ts';
import { createUploadRecords } from './methods/upload-records.ts';
import { createUploadRequests } from './methods/upload-requests.ts';
import { createUploadScheduling } from './methods/upload-scheduling.ts';
import type { Library } from './operations.ts';
import { createGenerationTotals } from './schema/generation-totals.ts';
import { createIndexes } from './schema/indexes.ts';
import { initializeSchema } from './schema/initialize-schema.ts';
import { createPendingGenerationsTable } from './schema/pending-generations.ts';
import { createPictureLooksTable } from './schema/picture-looks.ts';
import { createUnwrittenFilesTable } from './schema/unwritten-files.ts';

/**
 * The library database. Opening a file brings it to the newest schema and completes its agencies; when that fails, the
 * file is closed again. The path ":memory:" gives a private library without a file. With a `checkpoint`, commits never wait
 * for the disk.
 */
export const AssetDatabase = class {
  constructor(filePath: string, checkpoint?: Checkpoint) {
    // Outside the `try`: if this throws, there is no connection here to close.
    const db = openConnection(filePath);
    try {
      // The operations become the instance's own properties, not methods of a prototype, so a
      // subclass method of the same name would be hidden by them. The cast below gives the class
      // its `Library` type, which the compiler cannot derive from this copying.
      Object.assign(this, openLibrary(db, checkpoint));
    } catch (error) {
      db.close();
      throw error;
    }
  }
} as new (
  filePath: string,
  checkpoint?: Checkpoint,
) => Library;

function openLibrary(db: Connection, checkpoint: Checkpoint | undefined): Library {
  // The schema comes before `prepareStatements`: SQLite looks up tables and columns when it
  // prepares a statement and refuses one whose table is missing.
  initializeSchema(db);
  createIndexes(db);
  createUnwrittenFilesTable(db);
  createPendingGenerationsTable(db);
  createPictureLooksTable(db);
  createGenerationTotals(db);
  const context: LibraryContext = { db, agencyNames: [], statements: prepareStatements(db) };
  // The same array as in the context, and it is handed out below as well. Names must be added and
  // removed in place; a new array in the context would leave this one behind.
  const { agencyNames } = context;

  const previews = createDepositphotosPreviews(context);
  const companions = createCompanionFiles();
  const eligibility = createMediaEligibility({
    companions,
    getDepositphotosPreview: previews.getDepositphotosPreview,
  });
  const store = createAssetStore(context);
  const aliases = createPathAliases(context, store);
  const reader = createAssetReader(context, store, eligibility);

  // The order follows the dependencies: the rules need the preferences, and scheduling needs both.
  const preferences = createPreferences(context);
  const agencyRules = createAgencyRules(context, store, eligibility, preferences);
  const scheduling = createUploadScheduling(context, store, eligibility, agencyRules, preferences);
  const folders = createFolderCollections(context);
  // Done before the library is returned, so that no caller meets it without its agencies. If it
  // throws, flushing has not begun, and closing the connection is enough.
  seedAgencies(context, { ...preferences, ...agencyRules });
  const stopFlushing = flushInBackground(db, checkpoint);

  return joinGroups(
    {
      agencyNames,
      readAsset: reader.readAsset,
      // Gives the `source_path` of the record that the store finds behind a path; a path without
      // one comes back unchanged.
      placeOf: (path: string) => store.behind(path)?.source_path ?? path,
      // The call inside goes to the imported function, not to this property, and passes on what
      // `work` returns.
      inOneCommit: <Result>(work: () => Result) => inOneCommit(db, work),
      close() {
        // Flushing uses the connection, so it has to stop before that is closed.
        stopFlushing();
        db.close();
      },
    },
    previews,
    agencyRules,
    createUploadRecords(context, store),
    scheduling,
    createUploadLifecycle(context, agencyRules),
    createAgencyFiles(context),
    createUploadRequests(context, store, agencyRules),
    createUploadPreflight(context, {
      store,
      reader,
      companions,
      rules: agencyRules,
      exclusiveContext: scheduling.exclusiveContext,
    }),
    createCsvBatches(context),
    createAssetListings(context, reader),
    createScanCache(aliases, reader),
    createAssetRegistration(context, store, aliases, reader),
    createAssetStates(context, store, eligibility),
    createAssetMoves(context, store),
    createUnwrittenFiles(context),
    createFingerprints(context, store),
    createPathReconciliation(context, store, aliases),
    createInsights(context, reader),
    preferences,
    createAgencyInclusion(context),
    folders,
    createFailureHistory(context),
    createGenerations(context),
    createSettingsMigration({ ...preferences, ...folders }),
  );
}
