import { textOf } from '../rules/text.ts';
import { type CsvAsset, type CsvColumn, emptyColumn, keywordsOf } from './csv.ts';

/** For every agency without columns of its own. */
export const fields: readonly CsvColumn[] = [
  ['OriginalFilename', (asset) => asset.name],
  ['Title', (asset) => asset.metadata?.title],
  ['Description', (asset) => asset.metadata?.description],
  ['Keywords', (asset) => keywordsOf(asset, ', ')],
  ['City', (asset) => asset.metadata?.location],
  emptyColumn('Region'),
  emptyColumn('Country'),
  ['SpecifySource', (asset) => asset.metadata?.camera],
  ['Modelreleased', (asset) => hasRelease(asset, 'model')],
  ['Propertyreleased', (asset) => hasRelease(asset, 'property')],
  ['Release', (asset) => asset.metadata?.releases],
  ['Copyright', (asset) => asset.metadata?.copyright],
  ['Creator', (asset) => asset.metadata?.creator],
  ['Price', (asset) => asset.metadata?.price],
  ['Editorial', (asset) => (asset.metadata?.editorial === true ? 'yes' : 'no')],
];

const hasRelease = ({ metadata }: CsvAsset, kind: string) =>
  textOf(metadata?.releases).toLowerCase().includes(kind) ? 'yes' : 'no';
