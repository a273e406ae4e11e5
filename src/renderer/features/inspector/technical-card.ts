import type { AssetRecord } from '../../../shared/records/asset.ts';
import { readableSize } from '../../runtime/asset-facts.ts';
import { formatShortDate } from './display-dates.ts';

const UNKNOWN = '—';

/** What is known of the file itself, by the id of the element that shows it. */
export const TECHNICAL_DETAILS = {
  'detail-type': ({ type }: AssetRecord) => type,
  'detail-size': ({ size }: AssetRecord) => readableSize(size),
  'detail-date': ({ modified }: AssetRecord) => formatShortDate(modified),
  'detail-color-space': ({ technical }: AssetRecord) => technical?.colorSpace || UNKNOWN,
  'detail-captured': ({ technical }: AssetRecord) => technical?.captured || UNKNOWN,
  'detail-camera': ({ technical }: AssetRecord) => technical?.camera || UNKNOWN,
  'detail-coordinates': ({ technical }: AssetRecord) => technical?.coordinates || UNKNOWN,
};

export function showTechnicalCard(asset: AssetRecord): void {
  for (const [id, text] of Object.entries(TECHNICAL_DETAILS)) showDetail(id, text(asset));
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
