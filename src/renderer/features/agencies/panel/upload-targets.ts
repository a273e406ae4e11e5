import type { AssetKey } from '../../../runtime/keys.ts';
import { readStoredRecord } from '../../../runtime/page-storage.ts';
import type { WorkspaceState } from '../../../state/workspace-state.ts';

export const UPLOAD_TARGETS_STORAGE_KEY = 'ferlane.uploadTargets';

export type UploadTargets = WorkspaceState['delivery']['uploadTargets'];

/** The agencies that the user has ticked, by asset. Assets without an entry have none of the user's choice. */
export function readUploadTargets(): UploadTargets {
  const stored = Object.entries(readStoredRecord(UPLOAD_TARGETS_STORAGE_KEY));
  return Object.fromEntries(stored.filter((entry): entry is [string, string[]] => Array.isArray(entry[1])));
}

/** A file keeps the user's choice under its new path, and leaves none to the next file of its old name. */
export function moveUploadTargets(delivery: WorkspaceState['delivery'], moves: ReadonlyMap<AssetKey, AssetKey>): void {
  const known = readUploadTargets();
  const chosen = [...moves].filter(([from]) => known[from]);
  if (chosen.length === 0) return;
  const changes = new Map<AssetKey, string[] | null>(chosen.map(([from]) => [from, null]));
  // Afterwards: files may have taken each other's names.
  for (const [from, to] of chosen) changes.set(to, known[from] ?? null);
  changeUploadTargets(delivery, changes);
}

/** Changes some assets' entries; both windows hold a copy, so what the other one has stored meanwhile stays. */
export function changeUploadTargets(
  delivery: WorkspaceState['delivery'],
  changes: ReadonlyMap<AssetKey, Iterable<string> | null>,
): void {
  const targets = readUploadTargets();
  for (const [key, agencies] of changes) {
    if (agencies) targets[key] = [...agencies];
    else delete targets[key];
  }
  delivery.uploadTargets = targets;
  try {
    localStorage.setItem(UPLOAD_TARGETS_STORAGE_KEY, JSON.stringify(targets));
  } catch (error) {
    console.warn('Unable to save upload agency selection:', error);
  }
}
