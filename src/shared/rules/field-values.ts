import { itemsOf } from './text.ts';

/** Absent and empty are the same; false and 0 are values. */
export function sameValue(one: unknown, other: unknown): boolean {
  if (one === other) return true;
  const [a, b] = [emptyText(one), emptyText(other)];
  // Asked for each field of each selected asset: only lists and records are worth writing out.
  return typeof a === 'object' && typeof b === 'object' ? JSON.stringify(a) === JSON.stringify(b) : a === b;
}

/**
 * What a field holds once a change from `before` to `after` is made to a newer copy, which holds `current`:
 * lists gain and lose items, anything else takes its new value, or with `isUndo` only if nobody has changed it.
 */
export function mergedValue(before: unknown, after: unknown, current: unknown, isUndo = false): unknown {
  if (sameValue(before, current)) return after;
  if (!Array.isArray(after) || !Array.isArray(current)) return isUndo ? current : after;
  const [old, wanted] = [new Set(itemsOf(before)), new Set(after)];
  const kept = current.filter((item) => wanted.has(item) || !old.has(item));
  return [...kept, ...after.filter((item) => !old.has(item) && !kept.includes(item))];
}

function emptyText(value: unknown): unknown {
  const isEmpty = value === undefined || value === null || (Array.isArray(value) && value.length === 0);
  return isEmpty ? '' : value;
}
