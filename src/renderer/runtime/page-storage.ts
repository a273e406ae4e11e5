import { isRecord } from '../../shared/values.ts';

/** A JSON value of the page's storage; null when it is missing or unreadable. */
export function readStored(key: string): unknown {
  try {
    return JSON.parse(localStorage.getItem(key) ?? 'null');
  } catch {
    return null;
  }
}

export function readStoredRecord(key: string): Record<string, unknown> {
  const value = readStored(key);
  return isRecord(value) ? value : {};
}

export function readStoredList(key: string): unknown[] {
  const value = readStored(key);
  return Array.isArray(value) ? value : [];
}
