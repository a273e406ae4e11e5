/*
 * Collects the English texts of the program from two sources. TypeScript files below `src` are
 * parsed and searched for calls and templates named `ui`; the page's HTML is loaded into a
 * happy-dom window and read element by element. Both give a text with its place. Paths are
 * relative, so the working directory must be the one that holds `src`.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { Window } from 'happy-dom';
import type { Node } from 'typescript/ast';
import {
  isCallExpression,
  isIdentifier,
  isNoSubstitutionTemplateLiteral,
  isStringLiteral,
  isTaggedTemplateExpression,
  isTemplateExpression,
} from 'typescript/ast/is';
import { API } from 'typescript/sync';

/** A text that the program shows, with its variable parts as "{1}", "{2}" …, and where it stands. */
export interface ShownText {
  text: string;
  place: string;
}

const PAGE = 'src/renderer/index.html';

/** Every text marked with `ui`, and those of the page's own markup. */
export function textsOfProgram(): ShownText[] {
  return [...markedTexts(), ...markupTexts()];
}

function markedTexts(): ShownText[] {
  const api = new API();
  try {
    const files = readdirSync('src', { recursive: true, encoding: 'utf8' })
      .map((name) => join('src', name))
      .filter((name) => /(?<!\.test|\.fixture|\.d)\.ts$/.test(name));
    return files.flatMap((file) => {
      const source = readFileSync(file, 'utf8');
      // A cheap look at the raw text spares parsing files that have no mark.
      if (!/\bui[(`]/.test(source)) return [];
      const { sourceFile } = api.createSourceFile(file, source);
      const found: ShownText[] = [];
      const note = (text: string, node: Node) => {
        // Lines are counted up to the node's end, so a call over several lines is placed at its
        // last one.
        const line = source.slice(0, node.end).split('\n').length;
        found.push({ text, place: `${file}:${line}` });
      };
      const visit = (node: Node): undefined => {
        if (isCallExpression(node) && isIdentifier(node.expression) && node.expression.text === 'ui') {
          const [text] = node.arguments;
          // Only a plain string counts here; a variable as the argument has no text to note.
          if (text && isStringLiteral(text)) note(text.text, node);
        } else if (isTaggedTemplateExpression(node) && isIdentifier(node.tag) && node.tag.text === 'ui') {
          note(shapeOf(node.template), node);
        }
        // Children of a match are visited too, which finds a `ui` inside another's placeholder.
        node.forEachChild(visit);
      };
      visit(sourceFile);
      return found;
    });
  } finally {
    api.close();
  }
}

function shapeOf(template: Node): string {
  if (!isTemplateExpression(template)) return isNoSubstitutionTemplateLiteral(template) ? template.text : '';
  // For `Copy ${a} of ${b}` the head "Copy " grows to "Copy {1} of " and then "Copy {1} of {2}".
  // Placeholders count from 1.
  return template.templateSpans.reduce(
    (shape, span, index) => `${shape}{${index + 1}}${span.literal.text}`,
    template.head.text,
  );
}

/** The translator leaves out what these selectors name. */
const UNSEEN = '[translate="no"], script, style, title, symbol';

function markupTexts(): ShownText[] {
  const { document } = new Window();
  document.write(readFileSync(PAGE, 'utf8'));
  const place = PAGE;
  // A text that occurs twice is listed once. Absent attributes add an empty string, which the
  // letter filter at the end drops.
  const texts = new Set<string>();
  for (const element of document.body.querySelectorAll('*')) {
    if (element.closest(UNSEEN)) continue;
    for (const name of ['placeholder', 'title', 'aria-label']) texts.add(element.getAttribute(name) ?? '');
    // Only the element's own text nodes are read, as its children get their own turn in the loop.
    // Runs of white space become one space.
    for (const node of element.childNodes)
      if (node.nodeType === 3) texts.add(node.textContent.trim().replace(/\s+/g, ' '));
  }
  return [...texts].filter((text) => /\p{L}/u.test(text)).map((text) => ({ text, place }));
}
