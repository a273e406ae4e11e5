import type { CsvFile } from '../records/upload.ts';
import * as csv123rf from './123rf-csv.ts';
import * as adobeStock from './adobe-stock-csv.ts';
import { buildCsv, type CsvAsset, type CsvColumn } from './csv.ts';
import * as depositphotos from './depositphotos-csv.ts';
import * as dreamstime from './dreamstime-csv.ts';
import * as general from './general-csv.ts';
import * as getty from './getty-csv.ts';
import * as shutterstock from './shutterstock-csv.ts';
import * as storyblocks from './storyblocks-csv.ts';
import * as videoHive from './video-hive-csv.ts';

export type DreamstimeOptions = Parameters<typeof dreamstime.imageFields>[0];

/** One of an agency's files: which assets it lists, and what it says of them. */
interface Part {
  /** Ends the file's name where an agency takes several. */
  suffix?: string;
  columns: readonly CsvColumn[];
  takes(asset: CsvAsset): boolean;
  rowsOf?(asset: CsvAsset): CsvAsset[];
}

const SHUTTERSTOCK_TYPES = /\.(?:jpe?g|tiff?|eps|mov|mp4)$/i;
const DEPOSITPHOTOS_TYPES = /\.(?:jpe?g|png|ai|eps|asf|avi|dv|flv|mov|mpe?g|wmv|mp4)$/i;
const PHOTOS_123RF = /\.(?:jpe?g|eps)$/i;

const isVideo = (asset: CsvAsset) => asset.isVideo === true;
const isImage = (asset: CsvAsset) => !isVideo(asset);

/** The agencies with columns of their own, in the order in which they are offered. */
const AGENCIES: Readonly<Record<string, (options?: DreamstimeOptions) => Part[]>> = {
  Shutterstock: () => [
    {
      suffix: '-images',
      columns: shutterstock.fields,
      takes: (asset) => isImage(asset) && SHUTTERSTOCK_TYPES.test(asset.name),
    },
    {
      suffix: '-videos',
      columns: shutterstock.fields,
      takes: (asset) => isVideo(asset) && SHUTTERSTOCK_TYPES.test(asset.name),
    },
  ],
  'Adobe Stock': () => [{ columns: adobeStock.fields, takes: () => true }],
  Pond5: () => [{ columns: general.fields, takes: () => true }],
  'Getty Images / iStock': () => [{ columns: getty.fields, takes: () => true, rowsOf: getty.withCompanion }],
  VideoHive: () => [{ columns: videoHive.fields, takes: isVideo }],
  Dreamstime: (options) => [
    { suffix: '-images', columns: dreamstime.imageFields(options), takes: isImage },
    { suffix: '-videos', columns: dreamstime.videoFields(options), takes: isVideo },
  ],
  Depositphotos: () => [
    {
      columns: depositphotos.fields,
      takes: ({ name, metadata }) => DEPOSITPHOTOS_TYPES.test(name) && metadata?.aiGenerated !== true,
    },
  ],
  '123RF': () => [
    {
      suffix: '-photos',
      columns: csv123rf.photoFields,
      takes: (asset) => isImage(asset) && PHOTOS_123RF.test(asset.name),
    },
    { suffix: '-videos', columns: csv123rf.videoFields, takes: isVideo },
  ],
  Storyblocks: () => [{ columns: storyblocks.fields, takes: isVideo }],
};

export const csvAgencies: readonly string[] = Object.keys(AGENCIES);

/** The agency's files for those of the assets that it takes; none without such an asset. Every cell is quoted. */
export function agencyCsvs<Asset extends CsvAsset>(
  agency: string,
  assets: readonly Asset[],
  options?: DreamstimeOptions,
): { files: CsvFile[]; taken: Asset[] } {
  const parts = (Object.hasOwn(AGENCIES, agency) ? AGENCIES[agency] : AGENCIES.Pond5)?.(options) ?? [];
  const name = `ferlane-${agency.toLowerCase().replace(/[^a-z\d]+/g, '-')}`;
  const lists = parts.map((part) => ({ ...part, listed: assets.filter(part.takes) }));
  return {
    taken: lists.flatMap(({ listed }) => listed),
    files: lists
      .filter(({ listed }) => listed.length > 0)
      .map(({ suffix = '', columns, listed, rowsOf }) => ({
        name: `${name}${suffix}.csv`,
        content: buildCsv(columns, rowsOf ? listed.flatMap(rowsOf) : listed),
      })),
  };
}
