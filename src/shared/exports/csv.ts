/** What the agencies' CSV files share: columns, cells and rows. */
import type { AssetMetadata } from '../records/asset.ts';
import { itemsOf, textOf, trimmedText } from '../rules/text.ts';
import { ui } from '../ui.ts';

/** An `AssetRecord`, or the same facts from an upload job. */
export interface CsvAsset {
  name: string;
  metadata?: AssetMetadata | null | undefined;
  isVideo?: boolean | undefined;
  /** The name under which the file was uploaded. */
  remoteFilename?: string | null | undefined;
  /** The JPEG with which Dreamstime receives a vector. */
  dreamstimeCounterpartName?: string | null | undefined;
  epsJpegCompanionPath?: string | null | undefined;
  technical?: { captured?: string | undefined } | undefined;
  /** When the file was made. */
  created?: string | undefined;
}

/** A header with the rule for its cells, and what they are read as when such a file is imported again. */
export type CsvColumn<Asset = CsvAsset> = readonly [
  header: string,
  value: (asset: Asset) => unknown,
  readAs?: ImportedField,
];

export type ImportedField =
  | 'filename'
  | 'title'
  | 'description'
  | 'keywords'
  | 'category'
  | 'category2'
  | 'location'
  | 'price'
  | 'editorial'
  | 'releases'
  | 'copyright'
  | 'creator';

/** One of an agency's files: which assets it lists, and what it says of them. */
export interface CsvPart {
  /** Ends the file's name where an agency takes several. */
  suffix?: string;
  columns: readonly CsvColumn[];
  takes(asset: CsvAsset): boolean;
  rowsOf?(asset: CsvAsset): CsvAsset[];
}

export const isVideoRow = ({ isVideo }: CsvAsset): boolean => isVideo === true;
export const isImageRow = (asset: CsvAsset): boolean => !isVideoRow(asset);

/** A notice for a number of files, or none. */
export function counted(count: number, one: string, several: string): string[] {
  if (count <= 0) return [];
  return [count === 1 ? one : several];
}

export const omittedFiles = (count: number): string[] =>
  counted(count, ui`${count} unsupported file omitted`, ui`${count} unsupported files omitted`);

/** The file's text: a header row, then a row for each asset. Every row ends with CR LF. */
export function buildCsv<Asset>(
  columns: readonly CsvColumn<Asset>[],
  assets: readonly Asset[] | null | undefined,
  cell: (text: string) => string = quoted,
): string {
  const rows = [
    columns.map(([header]) => header),
    ...(assets ?? []).map((asset) => columns.map(([, value]) => value(asset))),
  ];
  return rows.map((row) => `${row.map((value) => cell(textOf(value))).join(',')}\r\n`).join('');
}

export function quoted(text: string): string {
  return `"${text.replaceAll('"', '""')}"`;
}

export function quotedWhereNeeded(text: string): string {
  return /[",\r\n]/.test(text) ? quoted(text) : text;
}

/**
 * Where a spreadsheet would begin to run something as it opens the file; a number stays one. Some take a semicolon for
 * the end of a cell.
 */
const FORMULA = /(^|[;\t\r\n])(?!\+[\d.,]+$)(?=[\s']*[=+@])/g;
const MARKED_FORMULA = /(^|[;\t\r\n])'(?!\+[\d.,]+$)(?=[\s']*[=+@])/g;

/** For files that people open: an apostrophe makes a formula plain text. `importedText` takes it away again. */
export const exportedCell = (text: string): string => quoted(text.replace(FORMULA, "$1'"));

export const importedText = (cell: string): string => cell.replace(MARKED_FORMULA, '$1');

export function keywordsOf(asset: CsvAsset, separator = ','): string {
  return itemsOf(asset.metadata?.keywords).join(separator);
}

/** "yes" or "no" for a flag or its text; the empty text for anything else. */
export function yesOrNo(value: unknown): string {
  const text = trimmedText(value).toLowerCase();
  if (['yes', 'true', '1'].includes(text)) return 'yes';
  return ['no', 'false', '0'].includes(text) ? 'no' : '';
}

/** A column that always stays empty. */
export function emptyColumn(header: string): CsvColumn {
  return [header, () => ''];
}
