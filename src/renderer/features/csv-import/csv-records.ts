import { ownColumns } from '../../../shared/exports/agency-csvs.ts';
import { textOf, trimmedText } from '../../../shared/rules/text.ts';
import { ui } from '../../../shared/ui.ts';
import { type CsvImportColumn, type CsvImportConfig, newColumn } from './config.ts';
import { fieldById } from './fields.ts';

/** Which column of the file feeds a configured one. */
export interface CsvColumnMapping {
  column: CsvImportColumn;
  /** -1 when the file has none for it. */
  index: number;
  header: string;
}

/** One row of the file: the trimmed cells by field. */
export interface CsvImportRecord {
  filename: string;
  values: Readonly<Record<string, string>>;
}

export interface CsvImportMatch<Asset> {
  asset: Asset;
  record: CsvImportRecord;
}

/** Capitals, blanks and signs make no difference between headers. */
export const normalizeHeader = (value: unknown): string =>
  textOf(value)
    .toLowerCase()
    .replace(/[^\p{L}\p{N}]/gu, '');

/** Finds the columns, and reads every row that names a file. */
export function resolveRecords(
  [header = [], ...rows]: readonly (readonly string[])[],
  config: CsvImportConfig,
): { records: CsvImportRecord[]; mapping: CsvColumnMapping[] } {
  const headers = header.map(normalizeHeader);
  // Agencies' titles and descriptions are not ours.
  const own = config.ignoreHeader ? undefined : ownColumns(header.map(trimmedText));
  const mapping =
    own?.flatMap(([name, , field], index) =>
      field ? { column: { ...newColumn(field), header: name }, index, header: name } : [],
    ) ??
    config.columns.map((column, position) => {
      const index = config.ignoreHeader ? position : findColumn(headers, column, config.fallbackAliases);
      return { column, index, header: trimmedText(header[index]) };
    });
  const present = mapping.filter(({ index }) => index >= 0);
  if (!present.some(({ column }) => column.field === 'filename')) throw new Error(missingFilename(config));
  const records = rows.map((row) => {
    const cells = present.map(({ column, index }) => [column.field, trimmedText(row[index])]);
    const values: Record<string, string> = Object.fromEntries(cells);
    return { filename: values.filename ?? '', values };
  });
  return { records: records.filter(({ filename }) => filename !== ''), mapping };
}

/** The name under which a file is looked up. */
export function matchKey(name: string, mode: CsvImportConfig['matchMode'] = 'with-extension'): string {
  const own = name
    .trim()
    .replace(/^.*[/\\]/s, '')
    .toLowerCase();
  return mode === 'without-extension' ? own.replace(/\.[^./\\]+$/, '') : own;
}

/** In the order of the rows. Files that share a name are all matched. */
export function matchRecords<Asset>(
  records: readonly CsvImportRecord[],
  assets: readonly Asset[],
  { matchMode }: Pick<CsvImportConfig, 'matchMode'>,
  nameOf: (asset: Asset) => string,
): { matches: CsvImportMatch<Asset>[]; unmatched: string[] } {
  const byName = new Map<string, Asset[]>();
  for (const asset of assets) {
    const key = matchKey(nameOf(asset), matchMode);
    const known = byName.get(key);
    if (known) known.push(asset);
    else byName.set(key, [asset]);
  }
  const found = records.map((record) => ({ record, assets: byName.get(matchKey(record.filename, matchMode)) ?? [] }));
  return {
    matches: found.flatMap((match) => match.assets.map((asset) => ({ asset, record: match.record }))),
    unmatched: found.filter((match) => match.assets.length === 0).map(({ record }) => record.filename),
  };
}

function findColumn(headers: readonly string[], { field, header }: CsvImportColumn, withAliases: boolean): number {
  const index = headers.indexOf(normalizeHeader(header));
  if (index >= 0 || !withAliases) return index;
  const aliases = fieldById(field)?.aliases ?? [];
  return headers.findIndex((name) => aliases.includes(name));
}

function missingFilename({ ignoreHeader, columns }: CsvImportConfig): string {
  if (ignoreHeader) return ui('The CSV has no columns.');
  const header = columns.find(({ field }) => field === 'filename')?.header ?? 'OriginalFilename';
  return ui`The CSV needs a column named “${header}”.`;
}
