/*
 * Chooses the companion search by extension: `.eps` has its own, `.svg` and `.ai` share one, and
 * anything else gives null without a search. A search that fails rejects to the caller.
 */
import { extensionOf } from '../../platform/file-names.ts';

/** The picture beside a vector file that stands for it, or null. */
export type VectorCompanionFinder = (path: string) => Promise<string | null>;

interface Finders {
  findEpsCompanions(path: string): Promise<{ previewPath: string | null }>;
  findSvgCompanions(path: string): Promise<{ previewPath: string | null }>;
}

export function createCompanionFinder({ findEpsCompanions, findSvgCompanions }: Finders): VectorCompanionFinder {
  return async (path) => {
    const extension = extensionOf(path);
    if (extension === '.eps') return (await findEpsCompanions(path)).previewPath;
    if (extension === '.svg' || extension === '.ai') return (await findSvgCompanions(path)).previewPath;
    return null;
  };
}
