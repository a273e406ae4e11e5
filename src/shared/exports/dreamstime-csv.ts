import { dreamstimeCategoryFor } from '../rules/dreamstime-categories.ts';
import { normalize } from '../rules/shutterstock-categories.ts';
import { buildCsv, type CsvAsset, type CsvColumn, emptyColumn, keywordsOf, quotedWhereNeeded } from './csv.ts';

/** The preference `dreamstime.options`. A switch is on only when it is exactly true. */
interface DreamstimeOptions {
  addToFreeIfNotQualified?: unknown;
  webUsageLicense?: unknown;
  printUsageLicense?: unknown;
  sellRights?: unknown;
  /** US dollars. */
  srPrice?: unknown;
}

export function imageFields(options?: DreamstimeOptions | null): CsvColumn[] {
  return [
    ['Filename', imageFileName],
    ['Image Name', (asset) => asset.metadata?.description],
    ...descriptiveFields(),
    ['Free', () => flag(options?.addToFreeIfNotQualified === true)],
    ['W-EL', () => flag(options?.webUsageLicense === true)],
    ['P-EL', () => flag(options?.printUsageLicense === true)],
    ...closingFields(options),
  ];
}

export function videoFields(options?: DreamstimeOptions | null): CsvColumn[] {
  return [
    ['Filename', (asset) => asset.name],
    ['Video Name', (asset) => asset.metadata?.description],
    ...descriptiveFields(),
    ['W-EL', () => flag(options?.webUsageLicense === true)],
    ...closingFields(options),
  ];
}

export function buildImages(
  assets: readonly CsvAsset[] | null | undefined,
  options?: DreamstimeOptions | null,
): string {
  return buildCsv(imageFields(options), assets, quotedWhereNeeded);
}

export function buildVideos(
  assets: readonly CsvAsset[] | null | undefined,
  options?: DreamstimeOptions | null,
): string {
  return buildCsv(videoFields(options), assets, quotedWhereNeeded);
}

function descriptiveFields(): CsvColumn[] {
  return [
    ['Description', (asset) => asset.metadata?.title],
    ['Category 1', (asset) => categoryId(asset.metadata?.category)],
    ['Category 2', (asset) => categoryId(asset.metadata?.category2)],
    ['Category 3', () => '0'],
    ['keywords', (asset) => keywordsOf(asset)],
  ];
}

function closingFields(options: DreamstimeOptions | null | undefined): CsvColumn[] {
  const sellsRights = options?.sellRights === true;
  const price = Number(options?.srPrice);
  return [
    ['SR-EL', () => flag(sellsRights)],
    ['SR-Price', () => (sellsRights && Number.isFinite(price) && price > 0 ? price : 0)],
    ['Editorial', (asset) => flag(Boolean(asset.metadata?.editorial))],
    emptyColumn('MR doc Ids'),
    emptyColumn('Pr Docs'),
  ];
}

function flag(isOn: boolean): string {
  return isOn ? '1' : '0';
}

function categoryId(category: unknown): string {
  return dreamstimeCategoryFor(normalize(category)) || '0';
}

/** A vector's row names the JPEG with which Dreamstime receives it. */
function imageFileName(asset: CsvAsset): string {
  if (!/\.(?:eps|svg|ai)$/i.test(asset.name)) return asset.name;
  const companion = asset.epsJpegCompanionPath?.split(/[/\\]/).at(-1);
  return asset.dreamstimeCounterpartName || companion || asset.name.replace(/\.[^.]*$/, '.jpg');
}
