import { basename, resolve } from 'node:path';
import { VIDEO_EXTENSIONS } from '../../../shared/rules/media-types.ts';
import { errorText } from '../../../shared/values.ts';
import type { ExifToolProcess } from '../../integrations/media-tools/exiftool.ts';
import type { readTagsOfMany } from '../../integrations/media-tools/exiftool-batch.ts';
import type { TagRecord } from '../../integrations/media-tools/exiftool-records.ts';
import { extensionOf } from '../../platform/file-names.ts';
import { readVideoEmbeddedMetadata } from './box-reader.ts';
import { OLD_EXIF_TEXTS } from './character-sets.ts';
import { EMBEDDED_TAGS, type EmbeddedMetadata, embeddedFields } from './embedded-fields.ts';
import { readImageTags } from './image-tags.ts';

interface ReaderDependencies {
  exiftool: Pick<ExifToolProcess, 'readTags'>;
  readBatch: typeof readTagsOfMany;
}

/** Reads files in one ExifTool run, and one by one when that run fails. */
export function createEmbeddedReader({ exiftool, readBatch }: ReaderDependencies) {
  return async (paths: string[]): Promise<Map<string, EmbeddedMetadata>> => {
    const found = new Map<string, EmbeddedMetadata>();
    if (paths.length === 0) return found;
    const batch = await readTagBatch(paths, readBatch);
    const readOne = async (path: string) => {
      const tags = batch.get(resolve(path));
      const fields = tags ? embeddedFields(tags) : await readSingleFile(path, exiftool);
      if (fields) found.set(path, fields);
    };
    await Promise.all(paths.map(readOne));
    return found;
  };
}

/** The records by absolute path; none at all when the run fails. */
async function readTagBatch(
  paths: string[],
  readBatch: ReaderDependencies['readBatch'],
): Promise<Map<string, TagRecord>> {
  try {
    const files = paths.map((path) => resolve(path));
    const records = (await readBatch(files, EMBEDDED_TAGS, OLD_EXIF_TEXTS)) ?? [];
    return new Map(records.map((record) => [resolve(String(record.SourceFile)), record]));
  } catch (error) {
    console.warn('ExifTool metadata batch failed; using bundled reader:', errorText(error));
    return new Map();
  }
}

/** One file, by the ExifTool process that is always there; null when it cannot be read. */
export async function readSingleFile(
  path: string,
  exiftool: ReaderDependencies['exiftool'],
): Promise<EmbeddedMetadata | null> {
  try {
    if (VIDEO_EXTENSIONS.has(extensionOf(path))) return await readVideoEmbeddedMetadata(path);
    return embeddedFields(await readSingleTags(path, exiftool));
  } catch (error) {
    console.warn(`Unable to read embedded metadata for ${basename(path)}:`, errorText(error));
    return null;
  }
}

/** ExifTool knows the old character sets; the reader in this process serves where no Perl is installed. */
async function readSingleTags(path: string, exiftool: ReaderDependencies['exiftool']): Promise<TagRecord> {
  try {
    return await exiftool.readTags(path, EMBEDDED_TAGS, OLD_EXIF_TEXTS);
  } catch (error) {
    const tags = await readImageTags(path).catch(() => null);
    if (!tags) throw error;
    return tags;
  }
}
