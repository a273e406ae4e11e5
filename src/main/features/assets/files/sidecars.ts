import type { FileMove } from '../../../../shared/records/asset.ts';
import { exists } from '../../../platform/exists.ts';

const SIDECAR = '.xmp';

/**
 * The moves that take along what other programs have written beside the given files, as `a.jpg.xmp`. Nobody sees
 * these files in the program: one whose new name is taken stays, and does not keep back its photo. An `a.xmp` stays
 * too: it may belong to a raw file.
 */
export async function sidecarMoves(moves: readonly FileMove[]): Promise<FileMove[]> {
  const sidecars = moves.map(({ from, to }) => ({ from: from + SIDECAR, to: to + SIDECAR }));
  const canMove = await Promise.all(sidecars.map(async ({ from, to }) => (await exists(from)) && !(await exists(to))));
  return sidecars.filter((_, place) => canMove[place]);
}

/** The user is told of assets. */
export const withoutSidecars = (moves: readonly FileMove[]): FileMove[] =>
  moves.filter(({ from }) => !from.endsWith(SIDECAR));
