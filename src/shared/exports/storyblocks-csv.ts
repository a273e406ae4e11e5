import { textOf } from '../rules/text.ts';
import { buildCsv, type CsvAsset, type CsvColumn, emptyColumn, keywordsOf } from './csv.ts';

export const fields: readonly CsvColumn[] = Object.freeze<CsvColumn[]>([
  ['Filename', (asset) => asset.name],
  ['Title', (asset) => asset.metadata?.title],
  // Storyblocks reads this column for templates, not for footage.
  emptyColumn('Description'),
  ['Keywords', (asset) => keywordsOf(asset, ', ')],
  ['Editorial', (asset) => (/^(?:yes|true|1)$/i.test(textOf(asset.metadata?.editorial)) ? 'yes' : 'no')],
  ['Releases', (asset) => asset.metadata?.releases],
  emptyColumn('OriginalCreatorId'),
]);

export function build(assets: readonly CsvAsset[] | null | undefined): string {
  return buildCsv(fields, assets);
}
