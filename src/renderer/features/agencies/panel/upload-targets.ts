import type { AssetKey } from '../../../runtime/keys.ts';
import { readStoredRecord } from '../../../runtime/page-storage.ts';
import type { WorkspaceState } from '../../../state/workspace-state.ts';

export const UPLOAD_TARGETS_STORAGE_KEY = 'ferlane.uploadTargets';

export type UploadTargets = WorkspaceState['delivery']['uploadTargets'];

const OTHERS = '*';

/** Whether the user has ticked an agency by hand, or taken its tick away; undefined where neither was done. */
export function choiceAt(choices: readonly string[] | undefined, agency: string): boolean | undefined {
  if (!choices) return undefined;
  const known = withSigns(choices);
  if (known.includes(`+${agency}`)) return true;
  return known.includes(`-${agency}`) || known.includes(`-${OTHERS}`) ? false : undefined;
}

export function withChoice(choices: readonly string[] | undefined, agency: string, isTicked: boolean): string[] {
  const others = withSigns(choices ?? [`+${agency}`]).filter((choice) => choice.slice(1) !== agency);
  return [...others, `${isTicked ? '+' : '-'}${agency}`];
}

/** Earlier versions stored the names of all ticked agencies: the others had no tick. */
function withSigns(choices: readonly string[]): readonly string[] {
  const isSigned = choices.length > 0 && choices.every((choice) => /^[+-]/.test(choice));
  return isSigned ? choices : [...choices.map((name) => `+${name}`), `-${OTHERS}`];
}

/** The user's own ticks, by asset: "+Pond5", "-Dreamstime". Ask `choiceAt` for them. */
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
