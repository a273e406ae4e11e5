import { itemsOf } from './text.ts';

/**
 * What a field holds once a change from `before` to `after` is made to a newer copy, which holds `current`:
 * lists gain and lose items, anything else takes its new value.
 */
export function mergedValue(before: unknown, after: unknown, current: unknown): unknown {
  if (!Array.isArray(after) || !Array.isArray(current)) return after;
  if (JSON.stringify(itemsOf(before)) === JSON.stringify(current)) return after;
  const [old, wanted] = [new Set(itemsOf(before)), new Set(after)];
  const kept = current.filter((item) => wanted.has(item) || !old.has(item));
  return [...kept, ...after.filter((item) => !old.has(item) && !kept.includes(item))];
}
