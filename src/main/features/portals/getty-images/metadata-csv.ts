import { basename, extname } from 'node:path';
import { buildCsv, type CsvColumn, quotedWhereNeeded } from '../../../../shared/exports/csv.ts';
import { countryFromLocation } from '../../../../shared/rules/country-from-location.ts';
import { exportKeywords } from '../../../../shared/rules/getty-keywords.ts';
import type { GettyUploadItem } from '../types.ts';

export interface MetadataItem
  extends Pick<GettyUploadItem, 'mediaKind' | 'filename' | 'filePath' | 'metadata' | 'capturedAt' | 'technical'> {
  /** The files that the metadata are for; without them, the item's own. */
  csvFilePaths?: string[];
}

type Column = CsvColumn<MetadataItem & { path: string }>;

const fileName: Column = ['file name', ({ path }) => basename(path)];
// The agency's "description" is the long text, which is the title here, and the other way round.
const description: Column = ['description', ({ metadata }) => metadata.title];
const title: Column = ['title', ({ metadata }) => metadata.description];
const country: Column = ['country', ({ metadata }) => countryFromLocation(metadata.location)];
const keywords: Column = ['keywords', ({ metadata }) => exportKeywords(metadata)];
const brief: Column = ['brief code', () => ''];

const videoColumns: Column[] = [
  fileName,
  description,
  title,
  country,
  ['poster timecode', () => ''],
  keywords,
  ['shot speed', ({ metadata }) => metadata.shotSpeed],
  ['date created', ({ capturedAt }) => captureDate(capturedAt)],
];
const vectorColumns: Column[] = [
  fileName,
  title,
  description,
  country,
  ['color', ({ technical }) => technical.colorSpace],
  brief,
  keywords,
];
const photoColumns: Column[] = [
  fileName,
  ['created date', ({ capturedAt }) => captureDate(capturedAt)],
  description,
  country,
  brief,
  title,
  keywords,
];

/** The file that Getty's portal reads titles, keywords and so on from. Fails when Getty keywords have issues. */
export function metadataCsv(items: readonly MetadataItem[]): string {
  const rows = items.flatMap((item) => (item.csvFilePaths ?? [item.filePath]).map((path) => ({ ...item, path })));
  return buildCsv(columnsFor(items), rows, quotedWhereNeeded);
}

function columnsFor(items: readonly MetadataItem[]): Column[] {
  if (items.some(({ mediaKind }) => mediaKind === 'video')) return videoColumns;
  const isVector = ({ filename, filePath }: MetadataItem) =>
    ['.eps', '.ai', '.svg'].includes(extname(filename || filePath).toLowerCase());
  return items.some(isVector) ? vectorColumns : photoColumns;
}

/** By universal time. */
function captureDate(capturedAt: string): string {
  const time = new Date(capturedAt);
  return capturedAt && !Number.isNaN(time.getTime()) ? time.toISOString().slice(0, 10) : '';
}
