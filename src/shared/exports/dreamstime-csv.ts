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

/** Dreamstime's subcategory number for each of our category names. */
const CATEGORY_IDS: ReadonlyMap<string, string> = new Map([
  ['Abstract', '112'],
  ['Animals/Wildlife', '168'],
  ['Arts', '163'],
  ['Backgrounds/Textures', '141'],
  ['Beauty/Fashion', '175'],
  ['Buildings/Landmarks', '70'],
  ['Business/Finance', '80'],
  ['Celebrities', '178'],
  ['Education', '150'],
  ['Food and drink', '127'],
  ['Healthcare/Medical', '92'],
  ['Holidays', '202'],
  ['Industrial', '100'],
  ['Interiors', '73'],
  ['Miscellaneous', '145'],
  ['Nature', '146'],
  ['Objects', '145'],
  ['Parks/Outdoor', '146'],
  ['People', '162'],
  ['Religion', '128'],
  ['Science', '209'],
  ['Signs/Symbols', '198'],
  ['Sports/Recreation', '123'],
  ['Technology', '148'],
  ['Transportation', '98'],
  ['Vintage', '152'],
]);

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
  return CATEGORY_IDS.get(normalize(category)) ?? '0';
}

/** A vector's row names the JPEG with which Dreamstime receives it. */
function imageFileName(asset: CsvAsset): string {
  if (!/\.(?:eps|svg|ai)$/i.test(asset.name)) return asset.name;
  const companion = asset.epsJpegCompanionPath?.split(/[/\\]/).at(-1);
  return asset.dreamstimeCounterpartName || companion || asset.name.replace(/\.[^.]*$/, '.jpg');
}
