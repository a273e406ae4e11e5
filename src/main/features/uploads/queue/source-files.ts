import type { Stats } from 'node:fs';
import { open } from 'node:fs/promises';
import type { GetDatabase } from '../../../persistence/operations.ts';
import { fileState, stateAt } from '../../../platform/file-state.ts';
import type { HashFile } from '../../../platform/hash-file.ts';
import { untilAborted } from '../../../platform/until-aborted.ts';
import { isVector } from '../../assets/files/vector-companions.ts';
import { NO_FILE } from './upload-failure.ts';

export interface SourceFile {
  size: number;
  /** SHA-256. */
  fingerprint: string;
  /** Changes with every write. */
  state: string;
}

interface SourceDependencies {
  getDatabase: GetDatabase;
  /** Agencies read the words inside the file: brings these and the library's together, and answers the file's state. */
  settleWords(path: string): Promise<Stats>;
  hashFile: HashFile;
}

const REMEMBERED = 24;

/**
 * Makes files ready to be sent, and reads them: the next ones while others are on their way, and once for all agencies.
 * Whoever sends a file reads it again at the end.
 */
export function createSourceFiles({ getDatabase, settleWords, hashFile }: SourceDependencies) {
  const readings = new Map<string, Promise<SourceFile>>();

  const read = (path: string): Promise<SourceFile> => {
    const reading = (async () => {
      const file = stateOf(await settleWords(path));
      return { ...file, fingerprint: await hashFile(path) };
    })();
    // Nobody may be waiting yet when it fails.
    reading.catch(() => {});
    readings.delete(path);
    readings.set(path, reading);
    for (const oldest of readings.keys()) if (readings.size > REMEMBERED) readings.delete(oldest);
    return reading;
  };

  const isAsRead = async (path: string, { state }: SourceFile) => (await stateAt(path)) === state;

  /** Once more when the file was written to meanwhile: of a longer one, only the beginning would be sent. */
  const readWhole = async (path: string): Promise<SourceFile> => {
    const file = await read(path);
    return (await isAsRead(path, file)) ? file : readWhole(path);
  };

  return {
    readAhead(paths: readonly string[]): void {
      for (const path of paths) if (!readings.has(path)) read(path);
    },
    isReadAhead: (path: string): boolean => readings.has(path),
    /** Fails when the file is away, cannot be read, or cannot take its words. */
    async readSource(path: string, signal: AbortSignal): Promise<SourceFile> {
      const known = await untilAborted(readings.get(path)?.catch(() => null) ?? Promise.resolve(null), signal);
      // The JPEG that is sold with a drawing may have been exported since.
      if (known && isVector(path)) await untilAborted(settleWords(path), signal);
      const isCurrent = known && !getDatabase()?.isUnwritten(path) && (await isAsRead(path, known));
      return isCurrent ? known : untilAborted(readWhole(path), signal);
    },
  };
}

function stateOf(found: Stats): Omit<SourceFile, 'fingerprint'> {
  if (!found.isFile()) throw new Error(NO_FILE);
  return { size: found.size, state: fileState(found) };
}

/** Fails with the reason when the file cannot be read: a disk may answer for one that it cannot give. */
export async function requireReadable(path: string): Promise<void> {
  const file = await open(path, 'r');
  try {
    if (!(await file.stat()).isFile()) throw new Error(NO_FILE);
    await file.read(Buffer.alloc(1), 0, 1, 0);
  } finally {
    await file.close().catch(() => {});
  }
}
