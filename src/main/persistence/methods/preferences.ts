import type { LibraryContext } from '../database/asset-store.ts';
import { parseJson } from '../helpers/json.ts';
import type { PreferenceOperations } from '../operations.ts';

export function createPreferences({ db }: LibraryContext): PreferenceOperations {
  const save = db.prepare<[key: string, json: string, updatedAt: string]>(`
    INSERT INTO app_preferences (key, value_json, updated_at) VALUES (?, ?, ?)
    ON CONFLICT DO UPDATE SET value_json = excluded.value_json, updated_at = excluded.updated_at`);
  const read = db.prepare<[key: string], string>('SELECT value_json FROM app_preferences WHERE key = ?').pluck();

  return {
    savePreference(key, value) {
      const json = JSON.stringify(value);
      if (json === undefined) throw new TypeError(`The preference "${key}" needs a value that can be stored.`);
      save.run(key, json, new Date().toISOString());
    },
    getPreference: (key) => parseJson(read.get(key), null),
  };
}
