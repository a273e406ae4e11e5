import { createHash, randomUUID } from 'node:crypto';
import type { Stats } from 'node:fs';
import { copyFile, rename, rm, stat } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { IMAGE_EXTENSIONS } from '../../../shared/rules/media-types.ts';
import { extensionOf } from '../../platform/file-names.ts';

/** The sizes a cached picture can have, ascending: those of the pages and those of metadata generation. */
export const PREVIEW_TIERS = [240, 480, 512, 960, 1024, 1600, 2048, 2400, 3200, 4000];

const VECTOR_PIPELINES: Record<string, string> = { '.eps': 'eps-preview-v1', '.svg': 'svg-xmp-preview-v1' };
const [EPS_BASED_AI, PDF_BASED_AI, LIBVIPS, OTHER] = [
  'ai-eps-preview-v1',
  'ai-pdf-preview-v2',
  'libvips-v1',
  'native-v2',
];

export type FileState = Pick<Stats, 'size' | 'mtimeMs'>;

interface PicturedFile {
  path: string;
  state: FileState;
}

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
 * After the program itself has written a file's tags or moved it, its pictures are the same but their keys are
 * not: they are copied to the new keys. Pictures still being made follow later; nothing here ever fails a save.
 */
export async function carryPreviewsOver(
  folder: string,
  before: PicturedFile,
  after: PicturedFile,
  pending: ReadonlyMap<string, Promise<unknown>>,
): Promise<void> {
  const pipelines = new Set([true, false].map((epsBasedAi) => pipelineFor(after.path, epsBasedAi)));
  const copies = [...pipelines].flatMap((pipeline) =>
    PREVIEW_TIERS.map(async (tier) => {
      const [from, to] = [before, after].map(({ path, state }) => fileKey(path, state, tier, pipeline));
      if (from === undefined || from === to) return;
      const copy = () => copyPreview(join(folder, `${from}.jpg`), join(folder, `${to}.jpg`), after);
      const running = pending.get(from);
      if (running) running.then(copy).catch(() => {});
      else await copy();
    }),
  );
  await Promise.allSettled(copies);
}

async function copyPreview(from: string, to: string, { path, state }: PicturedFile): Promise<void> {
  const temporary = `${to}.${randomUUID()}.metadata.part`;
  try {
    await copyFile(from, temporary);
    const { size, mtimeMs } = await stat(path);
    if (size === state.size && mtimeMs === state.mtimeMs) await rename(temporary, to);
  } catch {
    // Without an old picture there is nothing to carry over.
  } finally {
    await rm(temporary, { force: true });
  }
}
