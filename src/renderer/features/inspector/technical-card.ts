import type { AssetRecord } from '../../../shared/records/asset.ts';
import { readableSize } from '../../runtime/asset-facts.ts';
import { formatShortDate } from './display-dates.ts';

const UNKNOWN = '—';

/** What is known of the file itself. */
export function showTechnicalCard(asset: AssetRecord): void {
  const { colorSpace, captured, camera, coordinates } = asset.technical ?? {};
  showDetail('detail-type', asset.type);
  showFileFacts(asset);
  showDetail('detail-color-space', colorSpace || UNKNOWN);
  showDetail('detail-captured', captured || UNKNOWN);
  showDetail('detail-camera', camera || UNKNOWN);
  showDetail('detail-coordinates', coordinates || UNKNOWN);
}

/** Writing the tags changes the file's size and date. */
export function showFileFacts({ size, modified }: AssetRecord): void {
  showDetail('detail-size', readableSize(size));
  showDetail('detail-date', formatShortDate(modified));
}

function showDetail(id: string, text: string): void {
  const detail = document.getElementById(id);
  if (!detail) return;
  detail.textContent = text;
  detail.title = text;
}
