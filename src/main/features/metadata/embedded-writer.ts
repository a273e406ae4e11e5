import type { Stats } from 'node:fs';
import { stat, utimes } from 'node:fs/promises';
import { resolve } from 'node:path';
import type { AssetRecord } from '../../../shared/records/asset.ts';
import { IMAGE_METADATA_EXTENSIONS } from '../../../shared/rules/media-types.ts';
import { ui } from '../../../shared/ui.ts';
import { errorText } from '../../../shared/values.ts';
import type { ExifToolProcess } from '../../integrations/media-tools/exiftool.ts';
import { extensionOf } from '../../platform/file-names.ts';
import { recodingOptions } from './character-sets.ts';
import { writeSvgMetadata } from './svg-metadata.ts';
import type { WriteWithRecovery } from './write-recovery.ts';
import { writtenTags } from './written-tags.ts';

/** What a write needs of an asset record. */
export type WritableAsset = Pick<AssetRecord, 'path' | 'metadata'>;

export interface WrittenFile {
  size: number;
  modified: string;
  /** Where the temporary file of an interrupted write was kept; only when there was one. */
  recoveredTempPath?: string;
}

export interface EmbeddedWriter {
  /** Writes the asset's metadata into its file, after all earlier writes of that file. */
  writeEmbeddedImageMetadata(asset: WritableAsset): Promise<WrittenFile>;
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
        throw new Error(ui('Embedded metadata writing is supported for image assets only.'));
      }
      const key = resolve(asset.path);
      const earlier = Promise.allSettled([pendingWrites.get(key)]);
      const write = earlier.then(() => writeAndKeepPreviews(asset, dependencies));
      pendingWrites.set(key, write);
      try {
        return await write;
      } finally {
        if (pendingWrites.get(key) === write) pendingWrites.delete(key);
      }
    },
  };
}

function takesMetadata(path: unknown): boolean {
  return typeof path === 'string' && IMAGE_METADATA_EXTENSIONS.has(extensionOf(path));
}

async function writeAndKeepPreviews(asset: WritableAsset, dependencies: WriterDependencies): Promise<WrittenFile> {
  const { path } = asset;
  const before = await stat(path);
  const recovered = await writeFile(asset, dependencies);
  // ExifTool keeps whole seconds only: photos of one second would change places in the gallery.
  await utimes(path, before.atime, before.mtime).catch(() => {});
  const after = await stat(path);
  try {
    await dependencies.preserveMetadataPreviews(path, before, after);
  } catch (error) {
    console.warn('Unable to preserve metadata-only previews:', errorText(error));
  }
  return { size: after.size, modified: after.mtime.toISOString(), ...recovered };
}

/** SVG files take an element of their own, all others tags. */
async function writeFile(
  { path, metadata = {} }: WritableAsset,
  { exiftool, writeWithRecovery }: WriterDependencies,
): Promise<Pick<WrittenFile, 'recoveredTempPath'>> {
  if (extensionOf(path) === '.svg') {
    await writeSvgMetadata(path, metadata);
    return {};
  }
  const tags = writtenTags(metadata);
  const options = await recodingOptions(path, tags, exiftool);
  const { result, ...recovered } = await writeWithRecovery(path, () => exiftool.writeTags(path, tags, options));
  return recovered;
}
