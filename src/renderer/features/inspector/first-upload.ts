import type { DeliveryState } from '../../../shared/records/asset.ts';
import { ui } from '../../../shared/ui.ts';
import { formatMediumDate } from '../../runtime/display-dates.ts';

/** When the asset first reached an agency: "First online · 1 Feb 2024". Empty when it never did. */
export function firstUploadText({ agencyMetadata = {} }: DeliveryState): string {
  let first: { time: number; isOnline: boolean } | null = null;
  for (const details of Object.values(agencyMetadata)) {
    const onlineAt = details.onlineAt ?? Reflect.get(details, 'online_at');
    const candidates = [onlineAt, details.insightsUploadAt, details.lastUploadedAt];
    for (const [place, value] of candidates.entries()) {
      const time = Date.parse(String(value || ''));
      if (!Number.isNaN(time) && (!first || time < first.time)) first = { time, isOnline: place === 0 };
    }
  }
  if (!first) return '';
  const date = formatMediumDate(new Date(first.time).toISOString());
  return first.isOnline ? ui`First online · ${date}` : ui`First uploaded · ${date}`;
}
