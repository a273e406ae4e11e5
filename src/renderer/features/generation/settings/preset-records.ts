import type { AiSettings } from '../../../../shared/records/generation.ts';
import { itemsOf } from '../../../../shared/rules/text.ts';
import { isRecord } from '../../../../shared/values.ts';
import { normalizeSettings } from './ai-settings.ts';

export const LONGEST_NAME = 80;

/** Named settings that any number of assets follow. */
export interface AiPreset {
  id: string;
  name: string;
  settings: AiSettings;
}

/** What a new installation begins with. */
export function createStarterAiPresets(): AiPreset[] {
  const places = { includeLocation: true, guessLocation: true };
  return [
    { id: 'location-insight', name: 'Location Insight', settings: normalizeSettings(places) },
    {
      id: 'place-and-feeling',
      name: 'Place & Feeling',
      settings: normalizeSettings({ ...places, keywordMix: 'visual' }),
    },
  ];
}

/** Only where there has never been a list: one that the user has emptied stays empty. */
export const shouldSeedStarterAiPresets = (localValue: string | null, databaseValue: unknown): boolean =>
  localValue === null && !Array.isArray(databaseValue);

/** The usable presets of a stored list. */
export function normalizePresets(value: unknown): AiPreset[] {
  return itemsOf(value).flatMap((entry) => {
    const { id, name, settings } = isRecord(entry) ? entry : {};
    if (typeof id !== 'string' || typeof name !== 'string' || !name.trim() || !isRecord(settings)) return [];
    return [{ id, name: name.trim().slice(0, LONGEST_NAME), settings: normalizeSettings(settings) }];
  });
}
