import { isRecord } from '../../../shared/values.ts';

/** The value of a stored JSON text, or the fallback when it is empty or damaged. */
export function parseJson(text: string | null | undefined, fallback: unknown = {}): unknown {
  if (!text) return fallback;
  try {
    return JSON.parse(text);
  } catch {
    return fallback;
  }
}

/** The same for a text that should hold an object. */
export function parseJsonRecord(text: string | null | undefined): Record<string, unknown> {
  const value = parseJson(text);
  return isRecord(value) ? value : {};
}
