import { rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { type AssetFixture, createAssetFixture } from '../asset-service.fixture.ts';

let test: AssetFixture;
beforeEach(() => {
  test = createAssetFixture();
  test.writesTags();
});
afterEach(() => test.remove());

const words = { title: 'The old harbour', description: 'Harbour', keywords: ['sea'] };

it('writes into a file what it lacks of the words that the library holds, and only then', async () => {
  const path = await test.photo('a.jpg');
  test.tags.set(path, words);
  await test.scan();
  const writes = test.embedded.writeEmbeddedImageMetadata;
  await test.service.settleWords(path);
  expect(writes).not.toHaveBeenCalled();

  // Such as the original of a copy for which words were typed.
  const [asset] = test.library.getAssetsUnderDirectory(test.folder);
  if (asset) test.library.saveAssetState({ ...asset, metadata: { ...words, title: 'The new harbour' } });
  await test.service.settleWords(path);
  expect(writes).toHaveBeenCalledOnce();
  expect(writes.mock.calls[0]?.[0].metadata?.title).toBe('The new harbour');
  expect(test.library.isUnwritten(path)).toBe(false);

  writes.mockRejectedValueOnce(new Error('Error writing file'));
  await expect(test.service.settleWords(path)).rejects.toThrow('Error writing file');
  expect(test.library.isUnwritten(path)).toBe(true);
});

it('gives the JPEG beside an EPS its words, also when it was exported after them', async () => {
  const path = join(test.folder, 'logo.eps');
  writeFileSync(path, 'a drawing');
  test.tags.set(path, words);
  await test.scan();
  const jpeg = await test.photo('logo.jpg');
  await test.service.settleWords(path);
  const written = test.embedded.writeEmbeddedImageMetadata.mock.calls.map(([asset]) => [
    asset.path,
    asset.metadata?.title,
  ]);
  expect(written).toContainEqual([jpeg, words.title]);

  test.tags.set(jpeg, words);
  test.embedded.writeEmbeddedImageMetadata.mockClear();
  await test.service.settleWords(path);
  expect(test.embedded.writeEmbeddedImageMetadata).not.toHaveBeenCalled();
});

it('leaves another picture that lies there by now with the words it came with', async () => {
  const path = await test.photo('a.jpg');
  test.tags.set(path, words);
  await test.scan();
  await test.photo('a.jpg', '#ff0000', 96);
  test.tags.set(path, { ...words, title: 'A red wall' });
  await test.service.settleWords(path);
  expect(test.library.readAsset(path)?.metadata.title).toBe('A red wall');
  expect(test.embedded.writeEmbeddedImageMetadata).not.toHaveBeenCalled();
});

it('knows the picture beside a drawing from the photo whose place it has taken, also with the words of the drawing in it', async () => {
  const photo = await test.photo('a.jpg');
  const drawing = join(test.folder, 'logo.eps');
  writeFileSync(drawing, 'a drawing');
  test.tags.set(photo, { ...words, title: 'A quiet beach' });
  test.tags.set(drawing, words);
  await test.scan();
  rmSync(photo);
  await test.photo('logo.jpg', '#ff0000', 96);
  await test.assets.renameAsset(test.caller, drawing, 'a');
  const renamed = join(test.folder, 'a.eps');
  test.tags.set(renamed, words);
  test.tags.delete(photo);

  await test.service.settleWords(renamed);
  expect(test.embedded.writeEmbeddedImageMetadata.mock.calls.map(([asset]) => asset.path)).toContain(photo);
  test.tags.set(photo, words);
  await test.service.settleWords(photo);
  expect(test.library.readAsset(photo)?.metadata.title).toBe(words.title);
});
