import { basename } from 'node:path';

/** A file name reduced to a single name that any server can take as one. */
export function safeRemoteName(filename: string | null | undefined): string {
  const name = basename(filename || 'asset').replace(/[\\/\0]/g, '_');
  return name || 'asset';
}
