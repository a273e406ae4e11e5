import { categoryFor } from '../rules/requirements/video-hive.ts';
import { textOf } from '../rules/text.ts';
import { buildCsv, type CsvAsset, type CsvColumn, emptyColumn, keywordsOf } from './csv.ts';

/** VideoHive's title is our short text, its description our long one. */
export const fields: readonly CsvColumn[] = Object.freeze<CsvColumn[]>([
  ['Filename', (asset) => asset.name],
  ['Title', (asset) => asset.metadata?.description],
  ['Description', (asset) => asset.metadata?.title],
  ['Keywords', (asset) => keywordsOf(asset)],
  ['Category', (asset) => categoryFor(asset.metadata?.category)],
  ['Price: Single Use License ($USD)', (asset) => priceText(asset.metadata?.price)],
  ['Price: Multi-use License ($USD)', (asset) => priceText(asset.metadata?.priceMultiUse)],
  ...['Recognisable people?', 'Recognisable buildings?', 'Releases'].map(emptyColumn),
  ['Is Motion Graphics?', () => 'N'],
  ...[
    'AudioJungle Track (IDs)',
    'Color',
    'Pace',
    'Movement',
    'Composition',
    'Setting',
    'No. of People',
    'Gender',
    'Age',
    'Ethnicity',
    'Alpha Channel',
    'Looped',
    'Source Audio',
  ].map(emptyColumn),
  ['Location', (asset) => asset.metadata?.location],
]);

export function build(assets: readonly CsvAsset[] | null | undefined): string {
  return buildCsv(fields, assets);
}

/** "$12.5" for 12.5, "12.50" or "$12.50"; the empty text for anything that is no price. */
function priceText(price: unknown): string {
  const text = textOf(price);
  const amount = Number(text.replace(/^\$/, ''));
  return text !== '' && Number.isFinite(amount) && amount >= 0 ? `$${amount}` : '';
}
