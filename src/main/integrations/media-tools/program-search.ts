import { existsSync, statSync } from 'node:fs';
import { delimiter, join } from 'node:path';

/** The places where the system's program search would find one of these names, folder by folder. */
export function placesOnPath(name: string, path: string = process.env.PATH ?? ''): string[] {
  return path
    .split(delimiter)
    .filter(Boolean)
    .map((folder) => join(folder, name));
}

/** A folder of the program's name is passed over: it can't be started. */
export function firstExisting(candidates: (string | undefined)[]): string | undefined {
  return candidates.find((file) => file && existsSync(file) && statSync(file).isFile());
}
