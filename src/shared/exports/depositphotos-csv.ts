import { trimmedText } from '../rules/text.ts';
import { buildCsv, type CsvAsset, type CsvColumn, keywordsOf } from './csv.ts';

export const fields: readonly CsvColumn[] = Object.freeze<CsvColumn[]>([
  ['Filename', (asset) => asset.remoteFilename || packagedName(asset.name)],
  ['description', (asset) => asset.metadata?.title || asset.metadata?.description],
  ['Keywords', (asset) => keywordsOf(asset)],
  ['Nudity', (asset) => yesOrNo(asset.metadata?.matureContent)],
  ['Editorial', (asset) => yesOrNo(asset.metadata?.editorial)],
]);

export function build(assets: readonly CsvAsset[] | null | undefined): string {
  return buildCsv(fields, assets);
}

/** "yes" or "no" for a flag or its text; the empty text for anything else. */
function yesOrNo(value: unknown): string {
  const text = trimmedText(value).toLowerCase();
  if (['yes', 'true', '1'].includes(text)) return 'yes';
  return ['no', 'false', '0'].includes(text) ? 'no' : '';
}

/** Vectors are uploaded as a ZIP with their preview. */
function packagedName(name: string): string {
  return name.replace(/\.(?:ai|eps)$/i, '.zip');
}
