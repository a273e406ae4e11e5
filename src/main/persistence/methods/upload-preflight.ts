/*
 * Gathers into one record what is known about sending one file to one agency. The path leads to
 * the asset, and asset and agency to the inclusion settings; after that the rules for media,
 * filename, metadata and exclusive agencies are asked in turn. The method does not decide itself:
 * each finding gets its own field, with the stored details beside it, and the caller weighs them.
 * Null means that the file or the agency is not known.
 */
import { agencyNamed } from '../../../shared/agencies/index.ts';
import type { PreflightInfo } from '../../../shared/records/upload.ts';
import { agencyMetadataIssue } from '../../../shared/rules/agency-metadata.ts';
import { blockerMessage, deliveredStatuses, exclusiveBlocker } from '../../../shared/rules/exclusive-agencies.ts';
import { issue as issueOf } from '../../../shared/rules/filename-rules.ts';
import type { AssetReader } from '../database/asset-reader.ts';
import type { AssetStore, LibraryContext } from '../database/asset-store.ts';
import { AGENCY_ENABLED, MEDIA_INCLUDED } from '../database/upload-jobs.ts';
import { agencyId } from '../helpers/agency-names.ts';
import type { CompanionFiles } from '../helpers/companion-files.ts';
import { uploadStatus } from '../helpers/delivery-status.ts';
import type { AgencyRuleOperations, UploadPreflightOperations, UploadSchedulingOperations } from '../operations.ts';

interface PreflightDependencies {
  store: AssetStore;
  reader: AssetReader;
  rules: AgencyRuleOperations;
  companions: CompanionFiles;
  /**
   * Comes from scheduling, so that both judge exclusivity by the same statuses.
   */
  exclusiveContext: UploadSchedulingOperations['exclusiveContext'];
}

/** Gathers what decides whether a file may go to an agency now. */
export function createUploadPreflight(
  { db, agencyNames }: LibraryContext,
  { store, reader, rules, companions, exclusiveContext }: PreflightDependencies,
): UploadPreflightOperations {
  // The join of assets and agencies has no condition of its own; the two ids in WHERE reduce it to
  // one pair. The LEFT JOIN keeps an agency for which no inclusion has been saved.
  const readInclusion = db.prepare<
    [assetId: string, agencyId: string],
    Pick<PreflightInfo, 'agency' | 'agencyEnabled' | 'mediaIncluded'>
  >(`
    SELECT agency.name AS agency, ${AGENCY_ENABLED} AS agencyEnabled, ${MEDIA_INCLUDED} AS mediaIncluded
    FROM assets asset JOIN agencies agency LEFT JOIN agency_inclusion inclusion ON inclusion.agency_id = agency.id
    WHERE asset.id = ? AND agency.id = ?`);

  return {
    getUploadPreflightInfo(sourcePath, agencyName) {
      const asset = store.behind(sourcePath);
      const inclusion = asset && readInclusion.get(asset.id, agencyId(agencyName));
      // The id alone is not enough: the stored name must equal the requested one to the letter,
      // because the rules and statuses below are looked up by that name.
      if (!inclusion || inclusion.agency !== agencyName) return null;

      const { extension, media_kind: mediaKind, source_path: path } = asset;
      const mediaIssue = rules.mediaEligibilityIssue(extension, mediaKind, agencyName, path) ?? '';
      // Most names break no rule, whatever the agency.
      const filenameIssue = issueOf(asset.original_filename) && rules.enforceFilenameRuleStatus(path, agencyName);
      const details = reader.details(asset);
      // The status and the metadata issue are both worked out from this one object, so they cannot
      // rest on different facts.
      const judged = {
        metadata: details.metadata,
        metadataReady: details.delivery?.metadataReady === true,
        isVideo: mediaKind === 'video',
        filenameIssue,
        // The rules expect a function here. The answer is known already, so calling it costs
        // nothing.
        mediaIssue: () => mediaIssue,
      };
      const { statuses, exclusive } = exclusiveContext(asset.id);
      const blocker = exclusiveBlocker(agencyName, statuses, exclusive, deliveredStatuses);
      // Undefined when the asset has no status at this agency. The delivery status then stays
      // empty instead of being worked out.
      const stored = statuses[agencyName];
      // The details are spread last, so a field of the same name in them would replace one set
      // above. For agencyIncluded, a 0 in either of the two settings is enough to exclude the
      // file.
      return {
        sourcePath: path,
        filename: asset.original_filename,
        extension,
        mediaKind,
        fileSizeBytes: asset.file_size_bytes,
        modifiedAt: asset.modified_at,
        ...inclusion,
        agencyIncluded: inclusion.agencyEnabled !== 0 && inclusion.mediaIncluded !== 0,
        deliveryStatus: stored && uploadStatus(agencyName, stored, judged, agencyNames),
        exclusiveConflict: blocker ? blockerMessage(agencyName, blocker, exclusive) : '',
        epsJpegCompanionPath: isSoldWithJpeg(extension, agencyName) ? findJpeg(path) : null,
        mediaEligibilityIssue: mediaIssue,
        metadataIssue: agencyMetadataIssue(judged, agencyName),
        filenameIssue,
        ...details,
      };
    },
  };

  /** A folder that cannot be listed holds none. */
  function findJpeg(path: string): string | null {
    try {
      return companions.find(path, ['.jpg', '.jpeg']);
    } catch {
      return null;
    }
  }
}

/**
 * EPS in capitals qualifies at any agency, other extensions only where the agency's own pattern
 * matches, for instance ".AI" with its dot. An agency that is not known has no pattern and gives
 * false.
 */
const isSoldWithJpeg = (extension: string, agency: string): boolean =>
  extension === 'EPS' || agencyNamed(agency)?.pairedVectors?.test(`.${extension}`) === true;
