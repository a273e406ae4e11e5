/** The text of a stored value; an absent one gives the empty text. */
export function textOf(value: unknown): string {
  return value === undefined || value === null ? '' : String(value);
}

export function trimmedText(value: unknown): string {
  return textOf(value).trim();
}

/** The items of a stored list; anything else counts as an empty list. */
export function itemsOf(value: unknown): readonly unknown[] {
  return Array.isArray(value) ? value : [];
}
