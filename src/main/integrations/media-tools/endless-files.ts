/** A disk that was slow once may be fast again. */
const REMEMBERED_MS = 5 * 60_000;
const endless = new Map<string, number>();

/** Notes a file that would keep ExifTool busy for hours: that costs time once, not with every question about it. */
export const noteEndless = (file: string): void => void endless.set(file, Date.now());

export function refuseEndless(file: string): void {
  if (Date.now() - (endless.get(file) ?? 0) < REMEMBERED_MS)
    throw new Error('Reading this file takes too much work or memory.');
}
