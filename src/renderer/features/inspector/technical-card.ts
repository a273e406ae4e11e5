import type { AssetRecord } from '../../../shared/records/asset.ts';
import { readableSize } from '../../runtime/asset-facts.ts';
import { formatShortDate } from '../../runtime/display-dates.ts';

/** Stands for a value that the file does not tell. */
export const UNKNOWN = '-';

/** What is known of the file itself, by the id of the element that shows it. */
export const TECHNICAL_DETAILS = {
  'detail-type': ({ type }: AssetRecord) => type,
  'detail-size': ({ size }: AssetRecord) => readableSize(size),
  'detail-date': ({ modified }: AssetRecord) => formatShortDate(modified) || UNKNOWN,
  'detail-color-space': ({ technical }: AssetRecord) => technical?.colorSpace || UNKNOWN,
  /** Without a date of its own, the day of its last change is the nearest that is known. */
  'detail-captured': (asset: AssetRecord) => captureDay(asset) || formatShortDate(asset.modified) || UNKNOWN,
  'detail-camera': ({ technical }: AssetRecord) => technical?.camera || UNKNOWN,
  'detail-coordinates': ({ technical }: AssetRecord) => technical?.coordinates || UNKNOWN,
};

export function showTechnicalCard(asset: AssetRecord): void {
  for (const [id, text] of Object.entries(TECHNICAL_DETAILS)) showDetail(id, text(asset));
}

/** The day where the picture was taken; a date that the camera wrote in no known way stays as it is. */
function captureDay({ technical }: AssetRecord): string {
  return formatShortDate(technical?.captured) || technical?.captured || '';
}

/** Writing the tags changes the file's size and date. */
export function showFileFacts(asset: AssetRecord): void {
  for (const id of ['detail-size', 'detail-date'] as const) showDetail(id, TECHNICAL_DETAILS[id](asset));
}

function showDetail(id: string, text: string): void {
  const detail = document.getElementById(id);
  if (!detail) return;
  detail.textContent = text;
  detail.title = text;
}
