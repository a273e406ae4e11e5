import { stateAt } from './file-state.ts';
import type { HashFile } from './hash-file.ts';

/** For so long, what has just been read counts as the file itself. */
const JUST_READ_MS = 100;

export interface LastReading {
  /** The answer will soon be wanted: the file can be read from now on. */
  begin(): void;
  /** The SHA-256 of the file as it is now. */
  fingerprint(): Promise<string>;
}

/** Reads a file while its last bytes are on their way, and once more when it was written to after that. */
export function createLastReading(path: string, hashFile: HashFile): LastReading {
  let early: { at: number; state: Promise<string>; fingerprint: Promise<string> } | null = null;
  return {
    begin() {
      early = { at: Date.now(), state: stateAt(path), fingerprint: hashFile(path) };
      // Nobody asks for them when the transfer fails.
      early.state.catch(() => {});
      early.fingerprint.catch(() => {});
    },
    async fingerprint() {
      const isCurrent =
        early && (Date.now() - early.at < JUST_READ_MS || (await stateAt(path)) === (await early.state));
      return early && isCurrent ? early.fingerprint : hashFile(path);
    },
  };
}
