import { basename, dirname, join, parse } from 'node:path';
import type { FileMove } from '../../../../shared/records/asset.ts';
import { extensionOf, stemOf } from '../../../platform/file-names.ts';
import { type ListFolder, listFolder } from '../folder-listing.ts';

/**
 * The moves that take along what other programs have written beside the given files, as `a.jpg.xmp` or `a.xmp`.
 * The second one may be that of a raw file with the same name, and stays with a file that stays.
 */
export async function sidecarMoves(moves: readonly FileMove[], list: ListFolder = listFolder): Promise<FileMove[]> {
  const files = await filesByStem(new Set(moves.map(({ from }) => dirname(from))), list);
  const leaving = new Set(moves.map(({ from }) => from));
  const beside = (path: string, stem: string) => files.get(join(dirname(path), stem)) ?? [];

  const found = moves.flatMap(({ from, to }) => {
    const own = beside(from, basename(from).toLocaleLowerCase()).filter(isSidecar);
    const shared = beside(from, stemOf(from));
    const isShared = shared.some((path) => !isSidecar(path) && !leaving.has(path));
    const withoutExtension = join(dirname(to), parse(to).name);
    return [
      ...own.map((path) => ({ from: path, to: to + parse(path).ext })),
      ...(isShared
        ? []
        : shared.filter(isSidecar).map((path) => ({ from: path, to: withoutExtension + parse(path).ext }))),
    ];
  });
  // Of two files with one sidecar the first takes it.
  return [...new Map(found.toReversed().map((move) => [move.from, move])).values()].filter(
    ({ from, to }) => from !== to,
  );
}

async function filesByStem(folders: ReadonlySet<string>, list: ListFolder): Promise<Map<string, string[]>> {
  const files = new Map<string, string[]>();
  for (const folder of folders) {
    for (const entry of await list(folder).catch(() => [])) {
      if (!entry.isFile()) continue;
      const { name } = entry;
      const key = join(folder, stemOf(name));
      files.set(key, [...(files.get(key) ?? []), join(folder, name)]);
    }
  }
  return files;
}

export const isSidecar = (path: string): boolean => extensionOf(path) === '.xmp';
