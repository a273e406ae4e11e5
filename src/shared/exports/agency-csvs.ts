import type { DreamstimeOptions } from '../agencies/dreamstime.ts';
import { agencies, agencyNamed } from '../agencies/index.ts';
import type { CsvFile } from '../records/upload.ts';
import { buildCsv, type CsvAsset, type CsvColumn, type CsvPart, exportedCell } from './csv.ts';
import { fields } from './general-csv.ts';

/** The agencies that take tables. */
export const csvAgencies: readonly string[] = agencies.flatMap(({ name, csv }) => (csv ? name : []));

/** The columns of a file that one of the agencies gets from here, told by its headers. */
export function ownColumns(headers: readonly string[]): readonly CsvColumn[] | undefined {
  const layouts = agencies.flatMap(({ csv }) => csv?.parts() ?? []).map(({ columns }) => columns);
  return layouts.find(
    (columns) => columns !== fields && columns.map(([header]) => header).join('\0') === headers.join('\0'),
  );
}

const GENERAL: CsvPart[] = [{ columns: fields, takes: () => true }];

/** The agency's files for those of the assets that it takes; none without such an asset. Every cell is quoted. */
export function agencyCsvs<Asset extends CsvAsset>(
  agency: string,
  assets: readonly Asset[],
  options?: DreamstimeOptions,
): { files: CsvFile[]; taken: Asset[] } {
  const parts = agencyNamed(agency)?.csv?.parts(options) ?? GENERAL;
  const name = `ferlane-${agency.toLowerCase().replace(/[^a-z\d]+/g, '-')}`;
  const lists = parts.map((part) => ({ ...part, listed: assets.filter(part.takes) }));
  return {
    taken: lists.flatMap(({ listed }) => listed),
    files: lists
      .filter(({ listed }) => listed.length > 0)
      .map(({ suffix = '', columns, listed, rowsOf }) => ({
        name: `${name}${suffix}.csv`,
        content: buildCsv(columns, rowsOf ? listed.flatMap(rowsOf) : listed, exportedCell),
      })),
  };
}
