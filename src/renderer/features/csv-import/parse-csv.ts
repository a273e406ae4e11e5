import { importedText } from '../../../shared/exports/csv.ts';
import { ui } from '../../../shared/ui.ts';

const BYTE_ORDER_MARK = /^\uFEFF/;

/** Without a given encoding it is UTF-8, or what Excel writes on Windows when the bytes can be no UTF-8. */
export function decodeCsvBytes(bytes: ArrayBuffer | Uint8Array, encoding = 'auto'): string {
  if (encoding !== 'auto') return new TextDecoder(encoding).decode(bytes);
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes);
  } catch {
    return new TextDecoder('windows-1252').decode(bytes);
  }
}

/** The sign that stands most often between the cells of the first line. */
export function detectDelimiter(text: string): string {
  const [line = ''] = text.replace(BYTE_ORDER_MARK, '').split(/[\r\n]/, 1);
  const unquoted = line.split('"').filter((_, index) => index % 2 === 0);
  const count = (sign: string) => unquoted.reduce((sum, part) => sum + part.split(sign).length - 1, 0);
  return [',', ';', '\t'].reduce((best, sign) => (count(sign) > count(best) ? sign : best));
}

/** The rows that hold something, the header first. Cells are not trimmed, and rows can differ in length. */
export function parseCsv(text: string, delimiter = 'auto'): { rows: string[][]; delimiter: string } {
  const source = text.replace(BYTE_ORDER_MARK, '');
  const separator = delimiter === 'auto' ? detectDelimiter(source) : delimiter;
  const special = new RegExp(`["\\r\\n${separator}]`, 'g');
  const rows: string[][] = [];
  let row: string[] = [];
  let cell = '';
  let at = 0;

  function endCell(): void {
    row.push(importedText(cell));
    cell = '';
  }
  function endRow(): void {
    endCell();
    if (row.some((text) => text.trim() !== '')) rows.push(row);
    row = [];
  }

  while (at < source.length) {
    special.lastIndex = at;
    const end = special.exec(source)?.index ?? source.length;
    cell += source.slice(at, end);
    at = end + 1;
    const sign = source[end];
    if (sign === separator) {
      endCell();
    } else if (sign === '"' && cell === '') {
      const quoted = readQuoted(source, at);
      cell = quoted.text;
      at = quoted.end;
    } else if (sign === '"') {
      cell += sign;
    } else if (sign !== undefined) {
      endRow();
      if (sign === '\r' && source[at] === '\n') at += 1;
    }
  }
  endRow();
  if (rows.length < 2) throw new Error(ui('The CSV needs a header row and at least one data row.'));
  return { rows, delimiter: separator };
}

/** From behind the opening quote to behind the closing one; two quotes in a row stand for one. */
function readQuoted(source: string, start: number): { text: string; end: number } {
  let text = '';
  for (let at = start; ; ) {
    const quote = source.indexOf('"', at);
    if (quote < 0) throw new Error(ui('The CSV contains an unclosed quoted field.'));
    text += source.slice(at, quote);
    if (source[quote + 1] !== '"') return { text, end: quote + 1 };
    text += '"';
    at = quote + 2;
  }
}
