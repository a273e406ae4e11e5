import { readFileSync, statSync } from 'node:fs';
import { mkdir, readdir, rename, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { isRecord } from '../../shared/values.ts';
import { type DictionaryFile, type DictionarySlot, validateSlot } from './dictionary-manifest.ts';

/** The installed dictionaries. Every question looks at the disk again. */
export interface DictionaryStore {
  readonly directory: string;
  installedVersion(slot: string): string | null;
  /** A file of the installed version, when it is one of those installed. */
  filePath(slot: string, path: string): string | null;
  /** The folder of the installed version. */
  slotDirectory(slot: string): string | null;
  /** Where a version is gathered until it is complete. */
  stagingDirectory(slot: string, version: string): string;
  versionDirectory(slot: string, version: string): string;
  isCurrent(slot: string, version: string): boolean;
  /** Records a version whose files are all in place. */
  commit(slot: string, version: string, files: DictionaryFile[]): Promise<void>;
  /** Removes every other version of a slot, and what unfinished downloads left. */
  prune(slot: string, version: string): Promise<void>;
}

export function createDictionaryStore({ directory }: { directory: string }): DictionaryStore {
  const stateFile = join(directory, 'state.json');
  const versionDirectory = (slot: string, version: string) => join(directory, slot, version);

  const installed = (slot: string): DictionarySlot | null => {
    const entry = readSlots(stateFile)[slot];
    if (!entry) return null;
    try {
      const known = validateSlot(slot, entry);
      const folder = versionDirectory(slot, known.version);
      return known.files.every(({ path, size }) => statSync(join(folder, path)).size === size) ? known : null;
    } catch {
      return null;
    }
  };
  const slotDirectory = (slot: string) => {
    const known = installed(slot);
    return known && versionDirectory(slot, known.version);
  };
  const installedVersion = (slot: string) => installed(slot)?.version ?? null;

  return {
    directory,
    installedVersion,
    slotDirectory,
    versionDirectory,
    filePath: (slot, path) => {
      const known = installed(slot);
      return known?.files.some((file) => file.path === path) ? join(versionDirectory(slot, known.version), path) : null;
    },
    stagingDirectory: (slot, version) => join(directory, slot, `.downloading-${version}`),
    isCurrent: (slot, version) => installedVersion(slot) === version,
    commit: async (slot, version, files) => {
      const slots = { ...readSlots(stateFile), [slot]: { version, files } };
      await mkdir(directory, { recursive: true });
      await writeFile(`${stateFile}.tmp`, JSON.stringify({ slots }, null, 2));
      await rename(`${stateFile}.tmp`, stateFile);
    },
    prune: async (slot, version) => {
      const folder = join(directory, slot);
      const entries = await readdir(folder).catch(() => []);
      for (const entry of entries) {
        if (entry !== version) await rm(join(folder, entry), { recursive: true, force: true });
      }
    },
  };
}

function readSlots(stateFile: string): Record<string, unknown> {
  try {
    const state: unknown = JSON.parse(readFileSync(stateFile, 'utf8'));
    return isRecord(state) && isRecord(state.slots) ? state.slots : {};
  } catch {
    return {};
  }
}
