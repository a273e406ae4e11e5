import { spawn } from 'node:child_process';
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { build } from 'esbuild';
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import { assetAt } from '../../../../shared/records/asset.fixture.ts';
import { AssetDatabase } from '../../../persistence/asset-database.ts';
import { createMoveJournal } from './move-journal.ts';

/** The bundle must lie where it finds the installed packages. */
const program = join('node_modules', '.cache', `interrupted-moves-${process.pid}.mjs`);
const roots: string[] = [];

beforeAll(async () => {
  const entryPoints = [join(import.meta.dirname, 'interrupted-moves.fixture.ts')];
  await build({ entryPoints, outfile: program, bundle: true, platform: 'node', format: 'esm', packages: 'external' });
});
afterAll(() => {
  for (const path of [program, ...roots]) rmSync(path, { recursive: true, force: true });
});

/** Files that tell their first names, each with a record. */
function makeLibrary(count: number, size: number, targetDisk = tmpdir()) {
  const root = mkdtempSync(join(tmpdir(), 'ferlane-interrupted-'));
  const target = mkdtempSync(join(targetDisk, 'ferlane-target-'));
  roots.push(root, target);
  const folder = join(root, 'photos');
  const libraryPath = join(root, 'ferlane.sqlite');
  const library = new AssetDatabase(libraryPath);
  mkdirSync(folder);
  const names = Array.from({ length: count }, (_, n) => `p${n + 1000}.jpg`);
  library.inOneCommit(() => {
    for (const name of names) {
      const path = join(folder, name);
      writeFileSync(path, name.padEnd(size));
      library.saveAssetState(assetAt(path, { size, metadata: { title: name } }));
    }
  });
  library.close();
  return { folder, target, libraryPath, names };
}

/** Runs the program and kills it as soon as the folder looks as wanted. */
async function killWhen(isReached: () => boolean, ...programArguments: string[]): Promise<void> {
  const child = spawn(process.execPath, [program, ...programArguments], { stdio: ['ignore', 'pipe', 'inherit'] });
  const ended = new Promise((resolve) => child.on('close', resolve));
  await new Promise((resolve) => child.stdout.once('data', resolve));
  while (child.exitCode === null && !isReached()) await new Promise((resolve) => setImmediate(resolve));
  child.kill('SIGKILL');
  await ended;
}

/** Starts anew, and answers what each file holds and what its record says. */
async function restart(libraryPath: string, ...folders: string[]) {
  const library = new AssetDatabase(libraryPath);
  await createMoveJournal(() => library).settle();
  const paths = folders.flatMap((folder) => readdirSync(folder).map((name) => join(folder, name)));
  const files = paths.map((path) => ({
    path,
    content: readFileSync(path, 'utf8').trim(),
    title: library.readAsset(path)?.metadata.title,
  }));
  const recorded = library.getAllAssetFilenames().length;
  library.close();
  return { files, recorded };
}

describe('a program killed', () => {
  const hidden = (folder: string) => readdirSync(folder).filter((name) => name.startsWith('.')).length;
  const renamed = (folder: string) => readdirSync(folder).filter((name) => name.startsWith('renamed')).length;

  test.each([
    ['when the first files have left their places', (folder: string) => hidden(folder) > 5],
    ['when the first files have their new names', (folder: string) => renamed(folder) > 5],
    ['near the end', (folder: string) => renamed(folder) > 490],
  ])('during a rename of 500 files, %s, loses none', async (_moment, isReached) => {
    const { folder, libraryPath, names } = makeLibrary(500, 100);
    await killWhen(() => isReached(folder), libraryPath, folder);
    const { files, recorded } = await restart(libraryPath, folder);
    expect(files.map(({ content }) => content).toSorted()).toEqual(names);
    expect(files.filter(({ content, title }) => content !== title)).toEqual([]);
    expect(recorded).toBe(500);
    // All have their new names, or all the old ones.
    expect([0, 500]).toContain(files.filter(({ path }) => basename(path).startsWith('renamed')).length);
  });

  const otherDisk =
    existsSync('/dev/shm') && statSync('/dev/shm').dev !== statSync(tmpdir()).dev ? '/dev/shm' : tmpdir();
  test.each([1, 10, 19])('during a move to another disk, after %i files, loses and doubles none', async (count) => {
    const size = 2_000_000;
    const { folder, target, libraryPath, names } = makeLibrary(20, size, otherDisk);
    await killWhen(() => readdirSync(target).length > count, libraryPath, folder, target);
    const { files, recorded } = await restart(libraryPath, folder, target);
    expect(files.map(({ content }) => content).toSorted()).toEqual(names);
    expect(files.filter(({ path, content, title }) => content !== title || statSync(path).size !== size)).toEqual([]);
    expect(recorded).toBe(20);
  });

  test('during a move leaves files together that belong together', async () => {
    const { folder, target, libraryPath } = makeLibrary(0, 0);
    const library = new AssetDatabase(libraryPath);
    const names = ['a.eps', 'a.jpg', 'b.jpg', 'a.eps.xmp'];
    for (const name of names) writeFileSync(join(folder, name), name);
    const [from, to, temporary] = [folder, target, join(target, '.hidden-')];
    const files = names.map((name) => ({ from: join(from, name), to: join(to, name), temporary: temporary + name }));
    createMoveJournal(() => library).note('1', 'moving', files);
    library.close();
    renameSync(join(folder, 'a.eps'), join(target, 'a.eps'));
    await restart(libraryPath);
    expect([readdirSync(folder), readdirSync(target)]).toEqual([['b.jpg'], ['a.eps', 'a.eps.xmp', 'a.jpg']]);
  });
});
