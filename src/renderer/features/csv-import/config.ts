import { isRecord } from '../../../shared/values.ts';
import { FIELDS, fieldById } from './fields.ts';

/** How the user's metadata CSV files are laid out; kept as a preference of the library. */
export interface CsvImportConfig {
  version: 1;
  /** The first row is skipped, and columns are read by their order. */
  ignoreHeader: boolean;
  /** Where a header is not found, the field's older headers are tried. */
  fallbackAliases: boolean;
  delimiter: (typeof DELIMITERS)[number];
  encoding: (typeof ENCODINGS)[number];
  matchMode: (typeof MATCH_MODES)[number];
  overwrite: (typeof OVERWRITE_MODES)[number];
  /** In the order of the file. A field stands in one column at most, the file name always in one. */
  columns: CsvImportColumn[];
}

export interface CsvImportColumn {
  field: string;
  header: string;
  /** Keywords only. */
  separator?: Separator;
}

export type Separator = keyof typeof SEPARATORS;

export const PREFERENCE_KEY = 'csv.import';
export const DELIMITERS = ['auto', ',', ';', '\t'] as const;
export const ENCODINGS = ['auto', 'utf-8', 'windows-1252'] as const;
export const MATCH_MODES = ['with-extension', 'without-extension'] as const;
export const OVERWRITE_MODES = ['overwrite', 'fill-empty'] as const;
/** What parts one keyword from the next. */
export const SEPARATORS = { any: /[,;|]/, ',': /,/, ';': /;/, '|': /\|/ } as const;

const LONGEST_HEADER = 100;

export const defaultConfig = (): CsvImportConfig => ({
  version: 1,
  ignoreHeader: false,
  fallbackAliases: true,
  delimiter: 'auto',
  encoding: 'auto',
  matchMode: 'with-extension',
  overwrite: 'overwrite',
  columns: FIELDS.filter(({ isPlacePart }) => !isPlacePart).map(({ id }) => newColumn(id)),
});

export function newColumn(field: string): CsvImportColumn {
  const known = fieldById(field);
  return { field, header: known?.header ?? '', ...(known?.kind === 'list' && { separator: 'any' }) };
}

/** The stored configuration where it can be used, the defaults elsewhere. */
export function normalizeConfig(saved: unknown): CsvImportConfig {
  const config = defaultConfig();
  if (!isRecord(saved)) return config;
  return {
    version: 1,
    ignoreHeader: saved.ignoreHeader === true,
    fallbackAliases: saved.fallbackAliases !== false,
    delimiter: oneOf(DELIMITERS, saved.delimiter),
    encoding: oneOf(ENCODINGS, saved.encoding),
    matchMode: oneOf(MATCH_MODES, saved.matchMode),
    overwrite: oneOf(OVERWRITE_MODES, saved.overwrite),
    columns: Array.isArray(saved.columns) ? normalizedColumns(saved.columns) : config.columns,
  };
}

function normalizedColumns(saved: readonly unknown[]): CsvImportColumn[] {
  const columns = new Map<string, CsvImportColumn>();
  for (const stored of saved) {
    const field = isRecord(stored) ? fieldById(stored.field) : undefined;
    if (!isRecord(stored) || !field || columns.has(field.id)) continue;
    const column = newColumn(field.id);
    const header = typeof stored.header === 'string' ? stored.header.trim().slice(0, LONGEST_HEADER) : '';
    if (header) column.header = header;
    if (column.separator && isSeparator(stored.separator)) column.separator = stored.separator;
    columns.set(field.id, column);
  }
  return columns.has('filename') ? [...columns.values()] : [newColumn('filename'), ...columns.values()];
}

/** The first one is the default. */
function oneOf<Value extends string>(allowed: readonly [Value, ...Value[]], value: unknown): Value {
  return allowed.find((known) => known === value) ?? allowed[0];
}

const isSeparator = (value: unknown): value is Separator =>
  typeof value === 'string' && Object.hasOwn(SEPARATORS, value);
