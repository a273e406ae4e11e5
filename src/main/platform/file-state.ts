import type { Stats } from 'node:fs';
import { stat } from 'node:fs/promises';

/** Changes with every write of the file, also with one that keeps its size and date. */
export const fileState = ({ size, mtimeMs, ctimeMs, ino }: Stats): string => [size, mtimeMs, ctimeMs, ino].join(' ');

export const stateAt = async (path: string): Promise<string> => fileState(await stat(path));
