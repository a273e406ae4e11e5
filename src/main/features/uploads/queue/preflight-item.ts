import type { AssetRecord, TechnicalMetadata } from '../../../../shared/records/asset.ts';
import type { PreflightResult, UploadItem } from '../../../../shared/records/upload.ts';
import { ui } from '../../../../shared/ui.ts';
import { errorText } from '../../../../shared/values.ts';
import type { GetDatabase } from '../../../persistence/operations.ts';
import { findVectorPreviewCompanions, vectorCompanionFields } from '../../assets/files/vector-companions.ts';
import { filenameRefusal, measurePreview } from './check-upload.ts';
import { requireReadable } from './source-files.ts';
import { readingProblem } from './upload-failure.ts';

export interface PreflightDependencies {
  getDatabase: GetDatabase;
  inspectAsset(path: string): Promise<AssetRecord | null>;
  readTechnicalMetadata(path: string): Promise<TechnicalMetadata>;
}

/** Looks at a queued file before its turn comes. A failure of the file is an answer too; no job changes. */
export function createItemPreflight({ getDatabase, inspectAsset, readTechnicalMetadata }: PreflightDependencies) {
  return async (item: UploadItem): Promise<PreflightResult> => {
    const library = getDatabase();
    if (!library || typeof item?.sourcePath !== 'string' || typeof item.agency !== 'string') {
      return { ok: false, reason: ui('Queue item could not be verified.') };
    }
    const { sourcePath, agency } = item;
    const depositphotosPreviewTechnical = await measurePreview(item, inspectAsset);
    const info = library.getUploadPreflightInfo(sourcePath, agency);
    if (!info) return { ok: false, fileReadable: false, reason: ui('Asset is no longer in the library.') };
    if (info.filenameIssue) return { ...info, ok: false, code: 'filename', reason: filenameRefusal(info) };
    try {
      await requireReadable(sourcePath);
      const companions = await findVectorPreviewCompanions(sourcePath);
      const jpeg = companions?.jpegPath;
      return {
        ...info,
        ok: true,
        fileReadable: true,
        depositphotosPreviewTechnical,
        ...vectorCompanionFields(sourcePath, companions),
        ...(jpeg && { epsJpegTechnical: await readTechnicalMetadata(jpeg).catch(() => ({})) }),
      };
    } catch (error) {
      return {
        ...info,
        ok: false,
        fileReadable: false,
        reason: readingProblem(error) ?? ui`Could not read source file: ${errorText(error)}`,
      };
    }
  };
}
