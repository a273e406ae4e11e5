import type { CsvImportColumn, CsvImportConfig } from './config.ts';
import { fieldById } from './fields.ts';

const EXAMPLES = [0, 1] as const;

/** A file as the configuration describes it: reading it with the same configuration gives the example values back. */
export function buildExampleCsv({ columns, delimiter }: Pick<CsvImportConfig, 'columns' | 'delimiter'>): string {
  const separator = delimiter === 'auto' ? ',' : delimiter;
  const cell = (text: string) =>
    [separator, '"', '\r', '\n'].some((sign) => text.includes(sign)) ? `"${text.replaceAll('"', '""')}"` : text;
  const rows = [
    columns.map(({ header }) => header),
    ...EXAMPLES.map((index) => columns.map((column) => exampleOf(column, index))),
  ];
  return rows.map((row) => `${row.map(cell).join(separator)}\r\n`).join('');
}

/** What a cell of this column can hold. */
export function exampleOf({ field, separator }: CsvImportColumn, index: 0 | 1): string {
  const example = fieldById(field)?.examples[index] ?? '';
  return separator && separator !== 'any' ? example.replaceAll(', ', separator) : example;
}
