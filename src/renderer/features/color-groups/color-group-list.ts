import type { ColorGroup } from '../../../shared/records/asset.ts';
import { ui } from '../../../shared/ui.ts';
import { isRecord } from '../../../shared/values.ts';
import type { WorkspaceContext } from '../../runtime/context.ts';
import { readStored } from '../../runtime/page-storage.ts';

const PREFERENCE = 'colorGroups';
const STORAGE_KEY = 'ferlane.colorGroups';

export interface ColorGroupList {
  /** In the order in which they were added. */
  groups(): readonly ColorGroup[];
  /** Nothing for an id whose group was deleted. */
  find(id: string | undefined): ColorGroup | undefined;
  /** Stores the changed list, one change after another. A rejection tells why the old one stays. */
  save(change: (groups: readonly ColorGroup[]) => ColorGroup[]): Promise<void>;
  /** Takes over the library's list, unless the user has begun to change the page's. */
  load(): Promise<void>;
}

/**
 * The library keeps the groups; the page's storage has a copy, which is at hand at once and tells the
 * app's other windows.
 */
export function createColorGroupList(
  api: Pick<WorkspaceContext['api'], 'getAppPreference' | 'saveAppPreference'>,
  onChange: () => void,
): ColorGroupList {
  let groups: readonly ColorGroup[] = readColorGroups(readStored(STORAGE_KEY));
  let isEdited = false;
  let lastSave = Promise.resolve();

  function adopt(next: readonly ColorGroup[]): void {
    groups = next;
    onChange();
  }

  function store(next: readonly ColorGroup[]): void {
    localStorage.setItem(STORAGE_KEY, JSON.stringify(next));
    adopt(next);
  }

  async function saveNow(next: readonly ColorGroup[]): Promise<void> {
    const names = new Set(next.map(({ name }) => name.toLowerCase()));
    if (names.size < next.length) throw new Error(ui('A color group with this name already exists.'));
    const isSaved = await api.saveAppPreference(PREFERENCE, next);
    if (!isSaved) throw new Error(ui('Could not save color groups.'));
    store(next);
  }

  window.addEventListener('storage', ({ key, newValue }) => {
    if (key !== STORAGE_KEY) return;
    try {
      adopt(readColorGroups(JSON.parse(newValue ?? 'null')));
    } catch {
      // Unreadable: the list stays.
    }
  });

  return {
    groups: () => groups,
    find: (id) => groups.find((group) => group.id === id),
    save(change) {
      isEdited = true;
      const saving = lastSave.then(() => saveNow(change(groups)));
      lastSave = saving.catch(() => {});
      return saving;
    },
    async load() {
      const stored = await api.getAppPreference(PREFERENCE);
      if (isEdited) return;
      if (Array.isArray(stored)) store(readColorGroups(stored));
      // A new library takes over what the page's storage kept: it would let no photo into a group unknown to it.
      else if (groups.length > 0) await api.saveAppPreference(PREFERENCE, groups);
    },
  };
}

/** What is no list of groups counts as an empty one, and what is no group is left out. */
export function readColorGroups(value: unknown): ColorGroup[] {
  return Array.isArray(value) ? value.flatMap((entry) => readColorGroup(entry) ?? []) : [];
}

function readColorGroup(value: unknown): ColorGroup | null {
  if (!isRecord(value)) return null;
  const { id, name, color } = value;
  if (typeof id !== 'string' || typeof name !== 'string' || typeof color !== 'string') return null;
  return name.trim() && /^#[\da-f]{6}$/i.test(color) ? { id, name: name.trim(), color } : null;
}
