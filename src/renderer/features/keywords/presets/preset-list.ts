import { isRecord } from '../../../../shared/values.ts';
import { readStoredList } from '../../../runtime/page-storage.ts';
import { foldedKeyword } from '../../metadata/keywords/keyword-list.ts';

export interface KeywordPreset {
  id: string;
  name: string;
  keywords: readonly string[];
}

export interface PresetList {
  presets(): readonly KeywordPreset[];
  /** False when the storage refuses; the list then stays as it was. */
  save(presets: readonly KeywordPreset[]): boolean;
  /** Called at once, and after every change in this or another window. */
  follow(show: () => void): void;
}

const STORAGE_KEY = 'ferlane.keywordPresets.v1';

/** The user's named groups of keywords, which all windows share. */
export function createPresetList(): PresetList {
  let presets: readonly KeywordPreset[] = readPresets();
  const followers: (() => void)[] = [];
  const tell = () => {
    for (const show of followers) show();
  };
  window.addEventListener('storage', ({ key }) => {
    if (key !== STORAGE_KEY) return;
    presets = readPresets();
    tell();
  });
  return {
    presets: () => presets,
    save(changed) {
      try {
        localStorage.setItem(STORAGE_KEY, JSON.stringify(changed));
      } catch {
        return false;
      }
      presets = changed;
      tell();
      return true;
    },
    follow(show) {
      followers.push(show);
      show();
    },
  };
}

export function readPresets(): KeywordPreset[] {
  return readStoredList(STORAGE_KEY).flatMap((entry) => {
    if (!isRecord(entry)) return [];
    const { id, name, keywords } = entry;
    if (typeof id !== 'string' || typeof name !== 'string' || !Array.isArray(keywords)) return [];
    const words = keywords.flatMap((word) => (typeof word === 'string' && word.trim() ? [word.trim()] : []));
    return name.trim() && words.length > 0 ? [{ id, name: name.trim(), keywords: words }] : [];
  });
}

/** Keywords between commas, semicolons and line breaks, each once. */
export function parseKeywords(text: string): string[] {
  const byKey = new Map<string, string>();
  for (const piece of text.split(/[,;\r\n]+/)) {
    const keyword = piece.trim().replace(/\s+/g, ' ');
    const key = foldedKeyword(keyword);
    if (keyword && !byKey.has(key)) byKey.set(key, keyword);
  }
  return [...byKey.values()];
}
