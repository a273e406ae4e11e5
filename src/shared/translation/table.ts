/** A translated text: Spanish, Dutch, German. */
export type Translations = readonly [es: string, nl: string, de: string];

/** English texts, exactly as shown, with their translations. */
export type TranslationTable = Readonly<Record<string, Translations>>;

const positions: Readonly<Record<string, 0 | 1 | 2>> = { es: 0, nl: 1, de: 2 };

/** Where a language's text stands in an entry. English, and every code but "es", "nl" and "de", has no place. */
export const localeIndex = (language: string): 0 | 1 | 2 | undefined =>
  Object.hasOwn(positions, language) ? positions[language] : undefined;

/** The text in another language, or nothing when the table or the language doesn't know it. */
export function translated(table: TranslationTable, text: string, language: string): string | undefined {
  const index = localeIndex(language);
  if (index === undefined || !Object.hasOwn(table, text)) return undefined;
  return table[text]?.[index] || undefined;
}
