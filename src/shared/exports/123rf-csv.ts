/*
 * Lists the 123rf columns, each a header with a function that reads one asset, and passes them to
 * the shared CSV builder.
 */
import { countryFromLocation } from '../rules/country-from-location.ts';
import { itemsOf } from '../rules/text.ts';
import { buildCsv, type CsvAsset, type CsvColumn, emptyColumn } from './csv.ts';

export const MAXIMUM_KEYWORDS = 50;

/**
 * Order decides which keywords survive: of 53, the last three are dropped.
 */
export const photoFields: readonly CsvColumn[] = Object.freeze<CsvColumn[]>([
  ['oldfilename', (asset) => asset.name],
  // Empty: the file keeps the name it was uploaded with.
  emptyColumn('123rf_filename'),
  ['description', (asset) => asset.metadata?.description],
  ['keywords', (asset) => itemsOf(asset.metadata?.keywords).slice(0, MAXIMUM_KEYWORDS).join(',')],
  ['country', (asset) => countryFromLocation(asset.metadata?.location)],
]);

export const videoFields = photoFields;

export function build(assets: readonly CsvAsset[] | null | undefined, fields: readonly CsvColumn[]): string {
  // `buildCsv` takes the columns first, the reverse of this function.
  return buildCsv(fields, assets);
}
