import { ui } from '../../../shared/ui.ts';

/**
 * Finds places in an SVG document without parsing it, so that everything else in it keeps its exact text.
 */

interface RootTag {
  /** The element's name as written, with its prefix. */
  name: string;
  /** Just after the start tag's ">". */
  end: number;
  selfClosing: boolean;
}

const ROOT = /<((?:[\w.-]+:)?svg)(?=\s|\/?>)/iy;

/** The start tag of the root element. */
export function svgRootOpenTagEnd(text: string): RootTag {
  let position = text.indexOf('<');
  while (position >= 0) {
    ROOT.lastIndex = position;
    const name = ROOT.exec(text)?.[1];
    if (name) {
      const end = tagEnd(text, position + 1 + name.length);
      return { name, end, selfClosing: /\/\s*>$/.test(text.slice(position, end)) };
    }
    position = text.indexOf('<', markupEnd(text, position) ?? position + 1);
  }
  throw noRoot();
}

/** Just after the comment, section, instruction or document type that begins here; null for anything else. */
function markupEnd(text: string, start: number): number | null {
  if (text.startsWith('<!--', start)) return after(text, '-->', start + 4);
  if (text.startsWith('<![CDATA[', start)) return after(text, ']]>', start + 9);
  if (text.startsWith('<?', start)) return after(text, '?>', start + 2);
  return /^<!doctype/i.test(text.slice(start, start + 9)) ? tagEnd(text, start + 9) : null;
}

/** Just after the ">" that ends a tag or a document type, outside its quoted values, `[…]` and comments. */
function tagEnd(text: string, start: number): number {
  let depth = 0;
  for (let position = start; position < text.length; position++) {
    const character = text.charAt(position);
    if (character === '"' || character === "'") position = after(text, character, position + 1) - 1;
    else if (text.startsWith('<!--', position)) position = after(text, '-->', position + 4) - 1;
    else if (character === '[') depth++;
    else if (character === ']') depth--;
    else if (character === '>' && depth <= 0) return position + 1;
  }
  throw noRoot();
}

function after(text: string, end: string, start: number): number {
  const position = text.indexOf(end, start);
  if (position < 0) throw noRoot();
  return position + end.length;
}

function noRoot(): Error {
  return new Error(ui('Could not find the root <svg> element to attach metadata.'));
}
