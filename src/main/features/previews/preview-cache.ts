import { createHash, randomUUID } from 'node:crypto';
import type { Stats } from 'node:fs';
import { copyFile, link, readdir, rename, rm, stat } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import type { FileMove } from '../../../shared/records/asset.ts';
import { IMAGE_EXTENSIONS } from '../../../shared/rules/media-types.ts';
import { extensionOf } from '../../platform/file-names.ts';
import { createSlots } from '../../platform/slots.ts';

/** The sizes a cached picture can have, ascending: those of the pages and those of metadata generation. */
export const PREVIEW_TIERS = [240, 480, 512, 960, 1024, 1600, 2048, 2400, 3200, 4000];

/** So that the pages need not wait for thousands of moved files. */
const MOVED_AT_ONCE = 8;

const VECTOR_PIPELINES: Record<string, string> = { '.eps': 'eps-preview-v1', '.svg': 'svg-xmp-preview-v1' };
const [EPS_BASED_AI, PDF_BASED_AI, LIBVIPS, OTHER] = [
  'ai-eps-preview-v1',
  'ai-pdf-preview-v2',
  'libvips-v1',
  'native-v2',
];

export type FileState = Pick<Stats, 'size' | 'mtimeMs'>;

/** Names the way a file's picture is made; part of its key, so that a new way makes new pictures. */
export function pipelineFor(path: string, epsBasedAi: boolean): string {
  const extension = extensionOf(path);
  if (extension === '.ai') return epsBasedAi ? EPS_BASED_AI : PDF_BASED_AI;
  return VECTOR_PIPELINES[extension] ?? (IMAGE_EXTENSIONS.has(extension) ? LIBVIPS : OTHER);
}

/** A hash over everything that decides a derived file. */
export function fileKey(path: string, { size, mtimeMs }: FileState, ...more: (string | number)[]): string {
  return createHash('sha256')
    .update([resolve(path), size, mtimeMs, ...more].join(':'))
    .digest('hex');
}

/** The smallest finished preview that is larger than the size wanted. */
export async function findLargerPreview(
  folder: string,
  path: string,
  state: FileState,
  pixels: number,
  pipeline: string,
): Promise<string | null> {
  for (const tier of PREVIEW_TIERS) {
    if (tier <= pixels) continue;
    const file = join(folder, `${fileKey(path, state, tier, pipeline)}.jpg`);
    if (await isFilledFile(file)) return file;
  }
  return null;
}

export async function isFilledFile(path: string): Promise<boolean> {
  const found = await stat(path).catch(() => null);
  return Boolean(found?.isFile() && found.size > 0);
}

/**
 * After the program itself has written a file's tags, its pictures are the same but their keys are not: they
 * are copied to the new keys. Pictures still being made follow later; nothing here ever fails a save.
 */
export async function carryPreviewsOver(
  folder: string,
  path: string,
  before: FileState,
  after: FileState,
  pending: ReadonlyMap<string, Promise<unknown>>,
): Promise<void> {
  const newKeys = previewKeys(path, after);
  const copies = previewKeys(path, before).map(async (from, place) => {
    const to = newKeys[place];
    if (from === to) return;
    const copy = () => copyPreview(join(folder, `${from}.jpg`), join(folder, `${to}.jpg`), path, after);
    const running = pending.get(from);
    if (running) running.then(copy).catch(() => {});
    else await copy();
  });
  await Promise.allSettled(copies);
}

/** Files that the program itself has moved show their pictures at once. There may be thousands of them. */
export async function linkMovedPreviews(folder: string, moves: readonly FileMove[]): Promise<void> {
  const present = new Set(await readdir(folder).catch(() => []));
  const inSlot = createSlots(MOVED_AT_ONCE);
  const linkPictures = async ({ from, to }: FileMove) => {
    const state = await stat(to);
    const newKeys = previewKeys(to, state);
    for (const [place, key] of previewKeys(from, state).entries()) {
      if (!present.has(`${key}.jpg`)) continue;
      // After an undone rename it is there already.
      await link(join(folder, `${key}.jpg`), join(folder, `${newKeys[place]}.jpg`)).catch(() => {});
    }
  };
  await Promise.allSettled(moves.map((move) => inSlot(() => linkPictures(move))));
}

/** Every name that a picture of the file can have, in one order for all states and places of a file. */
function previewKeys(path: string, state: FileState): string[] {
  const pipelines = new Set([true, false].map((epsBasedAi) => pipelineFor(path, epsBasedAi)));
  return [...pipelines].flatMap((pipeline) => PREVIEW_TIERS.map((tier) => fileKey(path, state, tier, pipeline)));
}

async function copyPreview(from: string, to: string, path: string, expected: FileState): Promise<void> {
  const temporary = `${to}.${randomUUID()}.metadata.part`;
  try {
    await copyFile(from, temporary);
    const { size, mtimeMs } = await stat(path);
    if (size === expected.size && mtimeMs === expected.mtimeMs) await rename(temporary, to);
  } catch {
    // Without an old picture there is nothing to carry over.
  } finally {
    await rm(temporary, { force: true });
  }
}
