import { mkdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';
import type { GetDatabase } from '../../persistence/operations.ts';

export interface Preferences {
  /** The live settings; a successful save replaces the object. */
  getSettings(): Record<string, unknown>;
  /** Writes the file first: after a failure neither the live settings nor the library have changed. */
  saveSetting(key: string, value: unknown): void;
}

/** The settings file: the sidebar's folder lists, mirrored into the library's preferences. */
export function createPreferences(settingsPath: string, getDatabase: GetDatabase): Preferences {
  let settings = readSettings(settingsPath);
  return {
    getSettings: () => settings,
    saveSetting: (key, value) => {
      const changed = { ...settings, [key]: value };
      writeAtomically(settingsPath, JSON.stringify(changed, null, 2));
      settings = changed;
      getDatabase()?.savePreference(key, value);
    },
  };
}

function readSettings(path: string): Record<string, unknown> {
  try {
    const content: unknown = JSON.parse(readFileSync(path, 'utf8'));
    return typeof content === 'object' && content !== null && !Array.isArray(content) ? { ...content } : {};
  } catch {
    return {};
  }
}

function writeAtomically(path: string, text: string): void {
  const temporary = `${path}.tmp`;
  mkdirSync(dirname(path), { recursive: true });
  try {
    writeFileSync(temporary, text);
    renameSync(temporary, path);
  } catch (error) {
    rmSync(temporary, { force: true });
    throw error;
  }
}
