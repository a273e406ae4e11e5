import type { Stats } from 'node:fs';
import { stat } from 'node:fs/promises';
import { basename } from 'node:path';
import { pathToFileURL } from 'node:url';
import type { AssetRecord, TechnicalMetadata } from '../../../../shared/records/asset.ts';
import { VIDEO_EXTENSIONS } from '../../../../shared/rules/media-types.ts';
import type { GetDatabase } from '../../../persistence/operations.ts';
import { extensionOf } from '../../../platform/file-names.ts';
import { createSlots } from '../../../platform/slots.ts';
import type { FileTurns } from '../files/file-turns.ts';
import { type VectorCompanions, vectorCompanionFields } from '../files/vector-companions.ts';
import { DETAIL_GROUP_SIZE } from './groups.ts';
import type { MediaReaders } from './media-readers.ts';

/** Makes the record of a file from its state and its companions, without reading the file itself. */
export function createFileInspector(
  readers: Pick<MediaReaders, 'readTechnicalMetadata'>,
  getDatabase: GetDatabase,
  turns: Pick<FileTurns, 'lookAt'>,
) {
  // A scan looks at hundreds of files at once, but pictures are read into memory.
  const inDetailSlot = createSlots(DETAIL_GROUP_SIZE);
  return async (path: string, companions: VectorCompanions | null): Promise<AssetRecord> => {
    const preview = isSoldWithPreview(path) ? (companions?.jpegPath ?? companions?.previewPath ?? null) : null;
    const noteFile = turns.lookAt(path);
    const [state, depositphotosPreviewTechnical] = await Promise.all([
      stat(path).then((found) => {
        noteFile();
        return found;
      }),
      preview ? measurePreview(path, preview).catch(() => ({})) : null,
    ]);
    return {
      depositphotosPreviewTechnical,
      ...fileFacts(path, state),
      ...vectorCompanionFields(path, companions),
      ...(extensionOf(path) === '.eps' && {
        epsJpegTechnical: companions?.jpegPath ? depositphotosPreviewTechnical : null,
      }),
    };
  };

  /** Kept in the library, which checks Depositphotos' rules with it; an unchanged picture is not measured again. */
  async function measurePreview(path: string, preview: string): Promise<TechnicalMetadata> {
    const state = await stat(preview);
    const known = getDatabase()?.getDepositphotosPreview(path, preview, state);
    if (known?.width && known.height) return known;
    const technical = await inDetailSlot(() => readers.readTechnicalMetadata(preview));
    getDatabase()?.saveDepositphotosPreview(path, preview, state, technical);
    return technical;
  }
}

const isSoldWithPreview = (path: string): boolean => ['.eps', '.ai'].includes(extensionOf(path));

/** The file's facts as every record carries them. */
export function fileFacts(path: string, state: Stats) {
  const extension = extensionOf(path);
  return {
    id: path,
    name: basename(path),
    path,
    url: pathToFileURL(path).href,
    type: extension.slice(1).toUpperCase(),
    size: state.size,
    modified: state.mtime.toISOString(),
    created: state.birthtimeMs > 0 ? state.birthtime.toISOString() : '',
    isVideo: VIDEO_EXTENSIONS.has(extension),
  };
}
