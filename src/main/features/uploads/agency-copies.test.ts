/*
 * Builds the upload copies for three agencies from real small files and reads the results back
 * with ExifTool and unzip. The pictures are drawn by sharp at sizes just around the agencies'
 * limits, and drawing one again under the same name replaces it for the next step. The tests share
 * one media folder and one ExifTool process, which is closed at the end.
 */
import { existsSync, readFileSync, rmSync, statSync } from 'node:fs';
import { basename, join } from 'node:path';
import sharp from 'sharp';
import { afterAll, expect, test } from 'vitest';
import { exiftool } from '../../integrations/media-tools/exiftool.ts';
import { hashFile } from '../../platform/hash-file.ts';
import { createEmbeddedMetadata } from '../metadata/embedded.ts';
import { createMediaFolder, makePicture, run, tag, tagsOf } from '../metadata/media.fixture.ts';
import { readTechnicalMetadata } from '../metadata/technical.ts';
import { createAgencyCopies } from './agency-copies.ts';
import type { UploadCopy } from './upload-copy.ts';

const folder = createMediaFolder();
/**
 * The writer is the real one; its dialog, windows, translation and preview keeping are replaced by
 * stubs, so no desktop is needed.
 */
const { writeEmbeddedImageMetadata } = createEmbeddedMetadata({
  dialogs: { messageBox: async () => ({ response: 0, checkboxChecked: false }) },
  windows: { focused: () => null },
  translate: (text) => text,
  preserveMetadataPreviews: async () => {},
});
const copies = createAgencyCopies({ writeEmbeddedImageMetadata, readTechnicalMetadata });
afterAll(() => exiftool.close());

const metadata = { title: 'A long sentence about the sea', description: 'Sea', keywords: ['sea', 'sky'] };

const photo = async (name: string, width: number, height: number) => {
  const file = join(folder, name);
  await sharp({ create: { width, height, channels: 3, background: '#3366aa' } }).toFile(file);
  return file;
};
/** The archive's files in order, with their tags; the caller's duty to delete the folder is done too. */
const unpacked = ({ directory, path }: UploadCopy) => {
  // With -Z1, unzip lists the bare names one per line, in the order of the archive.
  const names = run('unzip', '-Z1', path).trim().split('\n');
  run('unzip', path, '-d', join(directory, 'unpacked'));
  const files = names.map((name) => ({ name, tags: tagsOf(join(directory, 'unpacked', name)) }));
  rmSync(directory, { recursive: true });
  return files;
};

test('Shutterstock gets a copy with title and description exchanged, the source stays', async () => {
  const source = await photo('IMG_1.JPG', 60, 40);
  // A tag that the metadata does not mention, to show that writing the copy keeps it.
  tag(source, 'XMP-dc:Creator=Ann');
  const before = readFileSync(source);
  const copy = await copies.createShutterstockMetadataUploadCopy(source, metadata);
  // The copy's name drops that of the source, and its extension is in lower case although the
  // source ends in .JPG.
  expect(basename(copy?.path ?? '')).toBe('asset.jpg');
  expect(tagsOf(copy?.path ?? '')).toMatchObject({
    'XMP-dc:Title': 'Sea',
    'XMP-dc:Description': metadata.title,
    'XMP-dc:Creator': 'Ann',
  });
  // Size and fingerprint must belong to the copy after its tags were written, since these are the
  // bytes to be sent.
  expect(copy).toMatchObject({ size: statSync(copy?.path ?? '').size, fingerprint: await hashFile(copy?.path ?? '') });
  expect(readFileSync(source)).toEqual(before);
  rmSync(copy?.directory ?? '', { recursive: true });
  // This film was never created: the answer depends on the extension and comes before the file is
  // touched.
  expect(await copies.createShutterstockMetadataUploadCopy(join(folder, 'film.mp4'), metadata)).toBeNull();
});

test('Depositphotos gets the untouched vector and its described picture', async () => {
  const vector = await makePicture(folder, 'icons.eps');
  await expect(copies.createDepositphotosUploadPackage(vector, metadata)).rejects.toMatchObject({
    message: 'Depositphotos vectors require a matching JPEG or PNG preview.',
    failureCode: 'eligibility',
  });
  await photo('icons.png', 2400, 1700);
  // The PNG beside it is large enough, so the refusal that follows proves that the JPEG is
  // preferred. 600 × 400 is 0.24 MP, while the later 2400 × 1700 is 4.08 MP.
  await photo('icons.jpg', 600, 400);
  const tooSmall = copies.createDepositphotosUploadPackage(vector, metadata);
  await expect(tooSmall).rejects.toMatchObject({
    message: expect.stringContaining('3.8 MP'),
    failureCode: 'eligibility',
  });
  await photo('icons.jpg', 2400, 1700);
  const zip = await copies.createDepositphotosUploadPackage(vector, metadata);
  // The size is compared before unpacked runs, because that deletes the folder with the archive.
  expect(zip).toMatchObject({ remoteName: 'icons.zip', size: statSync(zip.path).size });
  const [first, second, ...others] = unpacked(zip);
  expect([first?.name, second?.name, others]).toEqual(['icons.eps', 'icons.jpg', []]);
  // The vector travels without the new title; the picture alone carries the metadata.
  expect(first?.tags).not.toHaveProperty('XMP-dc:Title');
  expect(second?.tags).toMatchObject({ 'XMP-dc:Title': metadata.title });
});

test('Pond5 gets vector and picture, both described, and only a large picture', async () => {
  const vector = await makePicture(folder, 'map.eps');
  const isRefused = expect.objectContaining({ failureCode: 'eligibility' });
  await expect(copies.createPond5EpsUploadPackage(vector, metadata)).rejects.toEqual(isRefused);
  // One pixel short in height, although the picture has far more than four million pixels: each
  // side counts by itself.
  await photo('map.jpg', 3000, 1999);
  await expect(copies.createPond5EpsUploadPackage(vector, metadata)).rejects.toThrow('at least 2000 × 2000 px');
  // Exactly the minimum on both sides must pass.
  await photo('map.jpg', 2000, 2000);
  const zip = await copies.createPond5EpsUploadPackage(vector, metadata);
  const files = unpacked(zip);
  expect(files.map(({ name }) => name)).toEqual(['map.eps', 'map.jpg']);
  for (const { tags } of files) expect(tags).toMatchObject({ 'XMP-dc:Title': metadata.title });
  expect(existsSync(zip.directory)).toBe(false);
});
