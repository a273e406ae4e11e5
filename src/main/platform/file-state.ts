import type { BigIntStats } from 'node:fs';

/** Changes with every write of the file, also with one that keeps its size and date. */
export const fileState = ({ size, mtimeNs, ctimeNs, ino }: BigIntStats): string =>
  [size, mtimeNs, ctimeNs, ino].join(' ');
