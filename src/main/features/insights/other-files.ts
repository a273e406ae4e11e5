import type { GetDatabase } from '../../persistence/operations.ts';

/**
 * The companion app knows files by their names, and cameras count from the start again: what it says of a name that
 * we have sent to an agency belongs to the file that we have sent.
 */
export function otherFilesSent(getDatabase: GetDatabase, paths: readonly string[]) {
  const key = (path: string, agency: string | undefined) => `${agency}\0${path}`;
  const sent = getDatabase()?.getSentNamesakes(paths) ?? [];
  const keys = new Set(sent.map(({ sourcePath, agency }) => key(sourcePath, agency)));
  return { has: (path: string, agency: string | undefined) => keys.has(key(path, agency)) };
}
