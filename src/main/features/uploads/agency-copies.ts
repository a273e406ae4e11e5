/*
 * Builds the files that Shutterstock, Depositphotos and Pond5 receive in place of the source. Each
 * method first checks what can be judged from the originals, then works on copies in a temporary
 * folder, so tags are never written into the user's files. The order there is fixed: copy, write
 * tags, pack where a ZIP is wanted, and measure last, because size and fingerprint must describe
 * the finished bytes. Files that an agency would not take end in an UploadCopyError marked
 * 'eligibility'.
 */
import { constants } from 'node:fs';
import { copyFile, stat } from 'node:fs/promises';
import { basename, join, parse } from 'node:path';
import * as depositphotos from '../../../shared/agencies/depositphotos.ts';
import type { AssetMetadata, TechnicalMetadata } from '../../../shared/records/asset.ts';
import { IMAGE_METADATA_EXTENSIONS } from '../../../shared/rules/media-types.ts';
import { textOf } from '../../../shared/rules/text.ts';
import { ui } from '../../../shared/ui.ts';
import { extensionOf } from '../../platform/file-names.ts';
import { hashFile } from '../../platform/hash-file.ts';
import { createZipArchive } from '../../platform/zip.ts';
import { findEpsCompanions, findVectorPreviewCompanions } from '../assets/files/vector-companions.ts';
import type { WritableAsset } from '../metadata/embedded-writer.ts';
import { imageDimensions } from '../previews/image-dimensions.ts';
import { inTemporaryFolder, type UploadCopy, UploadCopyError } from './upload-copy.ts';

/**
 * Decimal megabytes: an archive of exactly 50,000,000 bytes still passes.
 */
const MAX_DEPOSITPHOTOS_ZIP = 50_000_000;
/**
 * Pixels, for width and height each.
 */
const MIN_POND5_PREVIEW = 2000;

interface Dependencies {
  writeEmbeddedImageMetadata(asset: WritableAsset): Promise<unknown>;
  readTechnicalMetadata(path: string): Promise<TechnicalMetadata>;
}

/**
 * A returned copy lies in its own directory, which the caller deletes after use.
 */
export interface AgencyCopies {
  /** Title and description exchanged, as Shutterstock reads them; null for files without tags. */
  createShutterstockMetadataUploadCopy(path: string, metadata: AssetMetadata): Promise<UploadCopy | null>;
  /** A ZIP of the vector and its picture. */
  createDepositphotosUploadPackage(path: string, metadata: AssetMetadata): Promise<UploadCopy>;
  /** A ZIP of the EPS and its JPEG, both with the metadata. */
  createPond5EpsUploadPackage(path: string, metadata: AssetMetadata): Promise<UploadCopy>;
}

/** What some agencies must receive in place of the source file. */
export function createAgencyCopies({ writeEmbeddedImageMetadata, readTechnicalMetadata }: Dependencies): AgencyCopies {
  const write = (path: string, metadata: AssetMetadata) => writeEmbeddedImageMetadata({ path, metadata });
  return {
    createShutterstockMetadataUploadCopy: async (path, metadata) => {
      const extension = extensionOf(path);
      if (!IMAGE_METADATA_EXTENSIONS.has(extension)) return null;
      return inTemporaryFolder('ferlane-shutterstock-', async (directory) => {
        // The fixed name keeps that of the source out of the upload: IMG_1.JPG becomes asset.jpg.
        const copy = await copyInto(directory, path, `asset${extension}`);
        const { title, description } = metadata;
        // The exchange happens in a new object, so the caller's metadata stays as it was. The
        // title 'A long sentence about the sea' with the description 'Sea' gives a copy titled
        // 'Sea'.
        await write(copy, { ...metadata, title: textOf(description), description: textOf(title) });
        return { directory, ...(await describe(copy)) };
      });
    },

    createDepositphotosUploadPackage: async (path, metadata) => {
      const preview = await depositphotosPreview(path);
      // Checked before the temporary folder exists, so an unfit picture costs no copying.
      await requireEligiblePreview(preview, metadata, readTechnicalMetadata);
      return inTemporaryFolder('ferlane-depositphotos-', async (directory) => {
        const [vector, picture] = [await copyInto(directory, path), await copyInto(directory, preview)];
        // The vector is packed as it came; the tags go into the picture alone.
        await write(picture, metadata);
        const zip = await packed(directory, path, [vector, picture]);
        // Compression decides the size, so the limit can be tested only on the finished archive.
        if (zip.size > MAX_DEPOSITPHOTOS_ZIP) {
          throw new UploadCopyError(ui('Depositphotos vector ZIP exceeds 50 MB.'), 'eligibility');
        }
        return zip;
      });
    },

    createPond5EpsUploadPackage: async (path, metadata) => {
      const { jpegPath } = await findEpsCompanions(path);
      if (!jpegPath) {
        const message = ui('Pond5 EPS vectors require a matching JPEG preview in the same folder.');
        throw new UploadCopyError(message, 'eligibility');
      }
      await requireLargePreview(jpegPath);
      return inTemporaryFolder('ferlane-pond5-eps-', async (directory) => {
        const copies = [await copyInto(directory, path), await copyInto(directory, jpegPath)];
        // The two writes touch different files and may run side by side, but both must be done
        // before packing, or the archive could hold a file without its tags.
        await Promise.all(copies.map((copy) => write(copy, metadata)));
        return packed(directory, path, copies);
      });
    },
  };
}

async function depositphotosPreview(path: string): Promise<string> {
  const companions = await findVectorPreviewCompanions(path);
  const jpegPath = companions && 'jpegPath' in companions ? companions.jpegPath : null;
  // A JPEG comes first; the general preview, which may be a PNG, serves when there is none.
  const preview = jpegPath ?? companions?.previewPath;
  if (preview) return preview;
  throw new UploadCopyError(ui('Depositphotos vectors require a matching JPEG or PNG preview.'), 'eligibility');
}

async function requireEligiblePreview(
  preview: string,
  metadata: AssetMetadata,
  readTechnicalMetadata: Dependencies['readTechnicalMetadata'],
): Promise<void> {
  const technical = await readTechnicalMetadata(preview);
  const { size } = await stat(preview);
  // The rules judge the original picture with its tags still unwritten, so the new metadata is
  // handed over separately.
  const issue = depositphotos.mediaIssue({ name: basename(preview), metadata, technical, size });
  if (issue) throw new UploadCopyError(issue, 'eligibility');
}

/** A preview whose size cannot be read does not stop the package. */
async function requireLargePreview(path: string): Promise<void> {
  const { width, height } = await imageDimensions(path).catch(() => ({ width: undefined, height: undefined }));
  // An unknown side is skipped and the other still counts: 3000 × 1999 fails by its height, 2000 ×
  // 2000 passes.
  if ((width && width < MIN_POND5_PREVIEW) || (height && height < MIN_POND5_PREVIEW)) {
    throw new UploadCopyError(ui('The matching Pond5 JPEG preview must be at least 2000 × 2000 px.'), 'eligibility');
  }
}

async function copyInto(folder: string, source: string, name = basename(source)): Promise<string> {
  const copy = join(folder, name);
  // COPYFILE_EXCL makes the copy fail when the name is taken, instead of replacing a file already
  // collected for the same upload.
  await copyFile(source, copy, constants.COPYFILE_EXCL);
  return copy;
}

async function packed(directory: string, source: string, files: string[]): Promise<UploadCopy> {
  // For icons.eps the archive is icons.zip. It lies in the same folder as the copies it holds, so
  // removing that folder clears both.
  const remoteName = `${parse(source).name}.zip`;
  const path = join(directory, remoteName);
  await createZipArchive(files, path);
  return { directory, ...(await describe(path)), remoteName };
}

async function describe(path: string): Promise<Pick<UploadCopy, 'path' | 'size' | 'fingerprint'>> {
  // Reads the file as it is now, so a later change to it would make size and fingerprint wrong.
  return { path, size: (await stat(path)).size, fingerprint: await hashFile(path) };
}
