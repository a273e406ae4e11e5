import { categoriesFor, normalize } from '../rules/shutterstock-categories.ts';
import { textOf } from '../rules/text.ts';
import { type CsvColumn, keywordsOf, yesOrNo } from './csv.ts';

export const fields: readonly CsvColumn[] = [
  ['Filename', (asset) => asset.name],
  ['Description', (asset) => asset.metadata?.title || asset.metadata?.description],
  ['Keywords', (asset) => keywordsOf(asset)],
  ['Categories', ({ isVideo, metadata }) => categories(isVideo, metadata?.category, metadata?.category2)],
  ['Illustration', ({ name, metadata }) => illustration(name, metadata?.illustration ?? metadata?.imageType)],
  ['Mature Content', (asset) => yesOrNo(asset.metadata?.matureContent)],
  ['Editorial', (asset) => yesOrNo(asset.metadata?.editorial)],
];

/** Those that Shutterstock has for the asset's medium, each once. */
function categories(isVideo = false, ...chosen: unknown[]): string {
  const known = new Set(categoriesFor(isVideo));
  return [...new Set(chosen.map(normalize))].filter((category) => known.has(category)).join(',');
}

function illustration(name: string, value: unknown): string {
  if (/\.eps$/i.test(name)) return 'yes';
  const kind = textOf(value).trim().toLowerCase();
  if (kind === 'illustration' || kind === 'vector') return 'yes';
  return kind === 'photo' || kind === 'photograph' ? 'no' : yesOrNo(value);
}
