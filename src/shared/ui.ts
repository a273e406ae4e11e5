type Part = string | number;

/**
 * Marks a text that the page displays: `ui('Saved')`, or as a tag where parts vary.
 * Answers the English text; the page is translated when it is shown.
 */
export function ui(text: string): string;
export function ui(texts: TemplateStringsArray, ...parts: Part[]): string;
export function ui(text: string | TemplateStringsArray, ...parts: Part[]): string {
  if (typeof text === 'string') return text;
  return text.reduce((whole, piece, index) => `${whole}${parts[index - 1] ?? ''}${piece}`);
}
