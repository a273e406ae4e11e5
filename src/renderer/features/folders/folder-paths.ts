/** Both separators count on every system: a library may come from another one. */
const segmentsOf = (path: string) => path.split(/[\\/]/).filter(Boolean);

export const lastSegment = (path: string): string => segmentsOf(path).at(-1) ?? path;

/** Up to two folders above this one, without the drive's letter. */
export function parentLine(path: string): string {
  const names = segmentsOf(path).filter((segment) => !segment.endsWith(':'));
  return names.slice(0, -1).slice(-2).join(' / ');
}

export function isSameOrInside(path: string, directory: string): boolean {
  const folder = withoutEnd(directory);
  return withoutEnd(path) === folder || path.startsWith(`${folder}/`) || path.startsWith(`${folder}\\`);
}

/** And in no folder below it. */
export function isDirectlyIn(path: string, directory: string): boolean {
  return isSameOrInside(path, directory) && !/[\\/]/.test(path.slice(withoutEnd(directory).length + 1));
}

/** The path of a drive ends with the separator that all paths inside it have in common. */
const withoutEnd = (path: string) => path.replace(/[\\/]$/, '');
