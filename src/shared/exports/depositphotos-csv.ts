import { buildCsv, type CsvAsset, type CsvColumn, keywordsOf, yesOrNo } from './csv.ts';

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

/** Vectors are uploaded as a ZIP with their preview. */
function packagedName(name: string): string {
  return name.replace(/\.(?:ai|eps)$/i, '.zip');
}
