import { localeIndex, type Translations } from './table.ts';

/** Translates a captured part, which can be an interface text of its own. */
export type TranslateFragment = (text: string) => string;

/** A text with variable parts: how it is recognised, and how it is put together again in another language. */
export interface TextRule {
  /** As the code writes it, its parts numbered: "Moved {1} assets to {2}". */
  shape: string;
  pattern: RegExp;
  /** How every text of the shape begins and ends: cheaper to look at than the pattern, which most texts miss. */
  edges?: readonly [start: string, end: string];
  translate(parts: readonly string[], language: string, fragment: TranslateFragment): string;
}

/** `{1}` is any text, `{1#}` a whole number; in an output `{1t}` is a part that is translated itself. */
const PART = /\{(\d)([#t]?)\}/g;

/** A text as a pattern that matches just this text. */
export const literal = (text: string): string => text.replace(/[.*+?^${}()|[\]\\]/g, '\\$&');

/** The matcher for a shape: all of the text, with line breaks inside its parts. */
export function patternOf(shape: string): RegExp {
  const parts = shape.split(/(\{\d#?\})/);
  const source = parts.map((part) =>
    /^\{\d#\}$/.test(part) ? '(\\d+)' : /^\{\d\}$/.test(part) ? '(.+?)' : literal(part),
  );
  return new RegExp(`^${source.join('')}$`, 's');
}

/** A rule whose outputs only put the parts in other places. */
export function rule(shape: string, ...outputs: Translations): TextRule {
  const pieces = shape.split(/\{\d#?\}/);
  return {
    shape: shape.replaceAll('#}', '}'),
    pattern: patternOf(shape),
    edges: [pieces[0] ?? '', pieces.at(-1) ?? ''],
    translate: (parts, language, fragment) => fill(outputs[localeIndex(language) ?? 0], parts, fragment),
  };
}

/** Puts the parts in; what they contain is never taken for a part itself. */
export function fill(template: string, parts: readonly string[], fragment: TranslateFragment = (text) => text): string {
  return template.replace(PART, (_place, number: string, kind: string) => {
    const part = parts[Number(number) - 1] ?? '';
    return kind === 't' ? fragment(part) : part;
  });
}

/** The first rule that matches decides; undefined when none does. */
export function translateWithRules(
  rules: readonly TextRule[],
  text: string,
  language: string,
  fragment: TranslateFragment,
): string | undefined {
  for (const { pattern, edges: [start, end] = ['', ''], translate } of rules) {
    const match = text.startsWith(start) && text.endsWith(end) && pattern.exec(text);
    if (match)
      return translate(
        match.slice(1).map((part) => part ?? ''),
        language,
        fragment,
      );
  }
  return undefined;
}
