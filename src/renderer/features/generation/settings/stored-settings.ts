import type { WorkspaceApi } from '../../../../shared/bridge/workspace.ts';
import { ui } from '../../../../shared/ui.ts';
import { errorText } from '../../../../shared/values.ts';

/** Both stores of a preference: the page's own, for a fast start, and the library, which is right. */
export interface StoredPreference {
  /** The library's value. One that the page has stored meanwhile stands above it. */
  load(): Promise<{ value: unknown } | 'changed' | 'failed'>;
  /** Keeps a value that came from the library. */
  keep(value: unknown): void;
  /** Answers why the library could not store it; empty when it did. */
  save(value: unknown): Promise<string>;
}

export function createStoredPreference(
  api: Pick<WorkspaceApi, 'getAppPreference' | 'saveAppPreference'>,
  name: string,
  warning: string,
): StoredPreference {
  let isChanged = false;
  const keep = (value: unknown) => localStorage.setItem(`ferlane.${name}`, JSON.stringify(value));
  return {
    keep,
    async load() {
      try {
        const value = await api.getAppPreference(name);
        return isChanged ? 'changed' : { value };
      } catch (error) {
        console.warn(warning, error);
        return isChanged ? 'changed' : 'failed';
      }
    },
    async save(value) {
      isChanged = true;
      keep(value);
      try {
        return (await api.saveAppPreference(name, value)) ? '' : ui('Database save failed');
      } catch (error) {
        return errorText(error);
      }
    },
  };
}
