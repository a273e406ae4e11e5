import type { Stats } from 'node:fs';
import { stat } from 'node:fs/promises';
import { extname, resolve } from 'node:path';
import type { AssetRecord } from '../../../shared/records/asset.ts';
import { IMAGE_METADATA_EXTENSIONS } from '../../../shared/rules/media-types.ts';
import type { ExifToolProcess } from '../../integrations/media-tools/exiftool.ts';
import { errorText } from '../assets/error-text.ts';
import { recodingOptions } from './iptc-character-set.ts';
import { writeSvgMetadata } from './svg-metadata.ts';
import type { WriteWithRecovery } from './write-recovery.ts';
import { writtenTags } from './written-tags.ts';

export interface WrittenFile {
  size: number;
  modified: string;
  /** Where the temporary file of an interrupted write was kept; only when there was one. */
  recoveredTempPath?: string;
}

export interface EmbeddedWriter {
  /**
   * Writes the asset's metadata into its file, after all earlier writes of that file, and sets the record's
   * size and time to the file's new ones.
   */
  writeEmbeddedImageMetadata(asset: AssetRecord): Promise<WrittenFile>;
  /** Settles when every write of these files that was pending has ended, well or not. */
  writesSettled(paths: readonly string[]): Promise<void>;
}

interface WriterDependencies {
  exiftool: Pick<ExifToolProcess, 'readTags' | 'writeTags'>;
  writeWithRecovery: WriteWithRecovery;
  preserveMetadataPreviews(path: string, before: Stats, after: Stats): Promise<unknown>;
}

export function createEmbeddedWriter(dependencies: WriterDependencies): EmbeddedWriter {
  const pendingWrites = new Map<string, Promise<unknown>>();
  return {
    writeEmbeddedImageMetadata: async (asset) => {
      if (!takesMetadata(asset.path)) {
        throw new Error('Embedded metadata writing is supported for image assets only.');
      }
      const key = resolve(asset.path);
      const write = settled(pendingWrites.get(key)).then(() => writeAndKeepPreviews(asset, dependencies));
      pendingWrites.set(key, write);
      try {
        return await write;
      } finally {
        if (pendingWrites.get(key) === write) pendingWrites.delete(key);
      }
    },
    writesSettled: async (paths) => {
      await Promise.all(paths.map((path) => settled(pendingWrites.get(resolve(path)))));
    },
  };
}

function takesMetadata(path: unknown): boolean {
  return typeof path === 'string' && IMAGE_METADATA_EXTENSIONS.has(extname(path).toLowerCase());
}

function settled(work: Promise<unknown> | undefined): Promise<unknown> {
  return Promise.allSettled([work]);
}

async function writeAndKeepPreviews(asset: AssetRecord, dependencies: WriterDependencies): Promise<WrittenFile> {
  const { path } = asset;
  const before = await stat(path);
  const recovered = await writeFile(asset, dependencies);
  const after = await stat(path);
  try {
    await dependencies.preserveMetadataPreviews(path, before, after);
  } catch (error) {
    console.warn('Unable to preserve metadata-only previews:', errorText(error));
  }
  asset.size = after.size;
  asset.modified = after.mtime.toISOString();
  return { size: asset.size, modified: asset.modified, ...recovered };
}

/** SVG files take an element of their own, all others tags. */
async function writeFile(
  { path, metadata = {} }: AssetRecord,
  { exiftool, writeWithRecovery }: WriterDependencies,
): Promise<Pick<WrittenFile, 'recoveredTempPath'>> {
  if (extname(path).toLowerCase() === '.svg') {
    await writeSvgMetadata(path, metadata);
    return {};
  }
  const tags = writtenTags(metadata);
  const options = await recodingOptions(path, tags, exiftool);
  const { result, ...recovered } = await writeWithRecovery(path, () => exiftool.writeTags(path, tags, options));
  return recovered;
}
