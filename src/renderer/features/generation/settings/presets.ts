import type { WorkspaceContext } from '../../../runtime/context.ts';
import { readStored } from '../../../runtime/page-storage.ts';
import {
  type AiPreset,
  createStarterAiPresets,
  normalizePresets,
  shouldSeedStarterAiPresets,
} from './preset-records.ts';
import { createStoredPreference } from './stored-settings.ts';

const STORAGE_KEY = 'ferlane.aiSettingsPresets';

export interface Presets {
  /** In the order of their tabs. */
  list(): readonly AiPreset[];
  find(id: unknown): AiPreset | undefined;
  /** Replaces the list here at once. Answers why the library could not store it; empty when it did. */
  savePresets(list: readonly AiPreset[]): Promise<string>;
  load(): Promise<void>;
}

export function createPresets({ api }: Pick<WorkspaceContext, 'api'>, onChange: () => void): Presets {
  const store = createStoredPreference(api, 'aiSettingsPresets', 'Unable to load AI presets:');
  const localValue = localStorage.getItem(STORAGE_KEY);
  let presets: readonly AiPreset[] = normalizePresets(readStored(STORAGE_KEY));

  function show(list: readonly AiPreset[]): void {
    presets = list;
    onChange();
  }

  async function savePresets(list: readonly AiPreset[]): Promise<string> {
    show(list);
    return store.save(list);
  }

  return {
    list: () => presets,
    find: (id) => presets.find((preset) => preset.id === id),
    savePresets,
    async load() {
      const stored = await store.load();
      if (stored === 'changed') return;
      const value = stored === 'failed' ? null : stored.value;
      if (Array.isArray(value)) {
        show(normalizePresets(value));
        store.keep(presets);
      } else if (shouldSeedStarterAiPresets(localValue, value)) {
        const starters = createStarterAiPresets();
        if (stored !== 'failed') return void (await savePresets(starters));
        // The library may hold a list after all: it will be asked again at the next start.
        show(starters);
        store.keep(starters);
      }
    },
  };
}
