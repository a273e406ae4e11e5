import { chmodSync, copyFileSync, mkdirSync, renameSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type AssetFixture, createAssetFixture } from '../asset-service.fixture.ts';
import { withoutPrivileges } from '../files/without-privileges.fixture.ts';

let fixture: AssetFixture;
beforeEach(() => {
  fixture = createAssetFixture();
  vi.spyOn(console, 'warn').mockImplementation(() => {});
});
afterEach(() => {
  fixture.assets.cancelDirectoryScan(fixture.caller, 'scan');
  fixture.remove();
  vi.restoreAllMocks();
});

const WAIT = { timeout: 20_000, interval: 50 };
const changes = () => fixture.told.flatMap(([name, payload]) => (name === 'onFolderChanged' ? [payload] : []));
const gone = () => changes().flatMap((change) => (change.gone ?? []).map((path) => basename(path)));
const read = () =>
  fixture.embedded.readEmbeddedRecords.mock.calls.flatMap(([paths]) => paths.map((path) => basename(path)));

test('files that come, go or change are told alone, and only once they are whole', async () => {
  for (const name of ['a.jpg', 'b.jpg', 'c.jpg']) await fixture.photo(name, '#123456');
  await fixture.scan();
  fixture.embedded.readEmbeddedRecords.mockClear();
  fixture.told.length = 0;

  await fixture.photo('b.jpg', '#ff8800', 200);
  await fixture.photo('new.jpg', '#00ff88');
  rmSync(join(fixture.folder, 'a.jpg'));
  writeFileSync(join(fixture.folder, 'notes.txt'), 'no picture');
  await vi.waitFor(() => expect(gone()).toEqual(['a.jpg']), WAIT);
  await vi.waitFor(() => expect(read().sort()).toEqual(['b.jpg', 'new.jpg']), WAIT);
  await vi.waitFor(() => expect(fixture.events().join()).toContain('new.jpg!'), WAIT);

  // What this program writes itself is known already.
  fixture.embedded.readEmbeddedRecords.mockClear();
  const [own, temporary] = [join(fixture.folder, 'c.jpg'), join(fixture.folder, '.c.tmp')];
  copyFileSync(own, temporary);
  renameSync(temporary, own);
  const { size, mtime } = statSync(own);
  fixture.library.saveFileStat(own, { size, modified: mtime.toISOString() });
  await fixture.photo('last.jpg', '#0000ff');
  await vi.waitFor(() => expect(read()).toEqual(['last.jpg']), WAIT);
}, 60_000);

test('a vector is told anew when the picture beside it comes, is replaced, renamed or deleted', async () => {
  writeFileSync(join(fixture.folder, 'logo.eps'), '%!PS');
  await fixture.scan();
  const becomes = (picture: string | null, width?: number) =>
    vi.waitFor(() => {
      const shown = fixture.told.flatMap(([name, payload]) => (name === 'onScanAssets' ? payload.assets : []));
      const logo = shown.findLast(({ name }) => name === 'logo.eps');
      expect(logo).toMatchObject({
        detailsLoaded: true,
        epsJpegCompanionPath: picture && join(fixture.folder, picture),
      });
      expect(logo?.epsJpegTechnical?.width).toBe(width);
    }, WAIT);
  const picture = await fixture.photo('logo.jpg');
  await becomes('logo.jpg', 64);
  await fixture.photo('logo.jpg', '#ff8800', 200);
  await becomes('logo.jpg', 200);
  const renamed = join(fixture.folder, 'other.jpg');
  renameSync(picture, renamed);
  await becomes(null);
  renameSync(renamed, join(fixture.folder, 'logo.jpeg'));
  await becomes('logo.jpeg', 200);
  rmSync(join(fixture.folder, 'logo.jpeg'));
  await becomes(null);
}, 60_000);

test('a folder whose disk goes away keeps its photos, and is read again once it is back', async () => {
  await fixture.photo('a.jpg');
  await fixture.scan();
  const elsewhere = `${fixture.folder} elsewhere`;
  renameSync(fixture.folder, elsewhere);
  mkdirSync(fixture.folder);
  await vi.waitFor(() => expect(changes().map(({ isAway }) => isAway)).toEqual([true]), WAIT);
  rmSync(fixture.folder, { recursive: true });
  renameSync(elsewhere, fixture.folder);
  await vi.waitFor(() => expect(changes().map(({ isAway }) => isAway)).toEqual([true, false]), WAIT);
  expect(gone()).toEqual([]);
}, 60_000);

test('a folder that may not be read says so', async () => {
  const { root, folder, caller } = fixture;
  await fixture.photo('a.jpg');
  chmodSync(root, 0o755);
  chmodSync(folder, 0o311);
  await withoutPrivileges(async () => {
    expect(await fixture.scan()).toBeNull();
    const [answer] = await fixture.folders.checkAvailability(caller, [{ name: '', path: folder }]);
    expect(answer).toEqual({ path: folder, available: true, isLocked: true });
  });
  chmodSync(folder, 0o755);
});

test('while a question about a copy is open, and after it, the folder is followed as ever', async () => {
  fixture.tags.set(await fixture.photo('../elsewhere/a.jpg'), { title: 'First' });
  await fixture.scan(join(fixture.root, 'elsewhere'));
  await fixture.scan();
  let answer = (_: { response: number }) => {};
  fixture.dialogs.messageBox.mockImplementation(() => new Promise((resolve) => (answer = resolve)));
  const copy = join(fixture.folder, 'a.jpg');
  fixture.tags.set(copy, { title: 'Second' });
  copyFileSync(join(fixture.root, 'elsewhere/a.jpg'), copy);
  await vi.waitFor(() => expect(fixture.dialogs.messageBox).toHaveBeenCalled(), WAIT);
  const follows = async (name: string) => {
    const photo = await fixture.photo(name, '#00ff88');
    await vi.waitFor(() => expect(fixture.events().join()).toContain(`${name}!`), WAIT);
    rmSync(photo);
    await vi.waitFor(() => expect(gone()).toContain(name), WAIT);
  };
  await follows('b.jpg');
  answer({ response: 1 });
  await vi.waitFor(() => expect(fixture.events().join()).toContain('a.jpg:Second!'), WAIT);
  await follows('c.jpg');
}, 60_000);

test('photos that this program itself is renaming are not called deleted', async () => {
  const photo = await fixture.photo('a.jpg');
  await fixture.photo('b.jpg', '#ff0000');
  await fixture.scan();
  const hidden = join(fixture.folder, '.a.tmp');
  const renaming = fixture.service.runOn(fixture.service.fileAt(photo), async () => {
    renameSync(photo, hidden);
    await new Promise((resolve) => setTimeout(resolve, 6000));
    renameSync(hidden, photo);
  });
  rmSync(join(fixture.folder, 'b.jpg'));
  await renaming;
  await vi.waitFor(() => expect(gone()).toEqual(['b.jpg']), WAIT);
}, 60_000);
