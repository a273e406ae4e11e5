import { countryFromLocation } from '../rules/country-from-location.ts';
import { type CsvAsset, type CsvColumn, keywordsOf } from './csv.ts';

/** Getty's title is our short text, its description our long one. */
export const fields: readonly CsvColumn[] = [
  ['file name', (asset) => asset.name],
  ['created date', (asset) => utcDay(asset.technical?.captured || asset.created)],
  ['description', (asset) => asset.metadata?.title],
  ['country', (asset) => countryFromLocation(asset.metadata?.location)],
  ['brief code', (asset) => asset.metadata?.briefCode],
  ['title', (asset) => asset.metadata?.description],
  ['keywords', (asset) => keywordsOf(asset)],
];

/** A vector's JPEG is delivered beside it and needs the same words. */
export function withCompanion(asset: CsvAsset): CsvAsset[] {
  const companion = /\.eps$/i.test(asset.name) && asset.epsJpegCompanionPath?.split(/[/\\]/).at(-1);
  return companion ? [asset, { ...asset, name: companion }] : [asset];
}

function utcDay(moment: string | undefined): string {
  const date = new Date(moment || Number.NaN);
  return Number.isNaN(date.getTime()) ? '' : date.toISOString().slice(0, 10);
}
