import { ui } from '../../../shared/ui.ts';

/** Why an asset could not be saved. */
export interface SaveFailure {
  name: string;
  message: string;
  error: Error;
  /** The library has its words all the same: only the file still lacks them. */
  isStored?: boolean;
}

export function refusedSave(name: string, reason: string | undefined, isStored = false): SaveFailure {
  const message = ui`Metadata save failed for ${name}: ${reason || ui('Unknown error')}`;
  return { name, message, error: new Error(message), isStored };
}

export function brokenSave(name: string, cause: unknown): SaveFailure {
  const error = cause instanceof Error ? cause : new Error(String(cause));
  return { name, message: ui`Unable to save metadata for ${name}: ${error.message}`, error };
}

/** Two sentences about somebody's words: long enough to be read by whoever is typing the next ones. */
const READING_MS = 8000;

/** One message, however many files are concerned. */
export function reportFailures(
  failures: readonly SaveFailure[],
  show: (message: string, durationMs: number) => void,
): void {
  const [first] = failures;
  if (!first) return;
  for (const { message } of failures) console.warn(message);
  const { length } = failures;
  show(length === 1 ? first.message : ui`Metadata save failed for ${length} files. ${first.message}`, READING_MS);
}
