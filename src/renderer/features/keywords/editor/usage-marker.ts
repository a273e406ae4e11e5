/*
 * Builds two small marks for a keyword chip from its analytics: a bar of four segments with a
 * class for its rank, and an arrow with a score. Both functions return null when there is nothing
 * to show, so a caller has to check before appending. What shape and colour tell is repeated in
 * words, as a title and an aria-label.
 */
import type { KeywordAnalyticsRow } from '../../../../shared/records/keyword.ts';
import { ui } from '../../../../shared/ui.ts';
import { element } from '../../../runtime/elements.ts';

const SEGMENTS = 4;

const BANDS: Readonly<Record<string, { filled: number; label: string }>> = {
  '0-10': { filled: 1, label: ui('Little used') },
  '10-100': { filled: 2, label: ui('Medium used') },
  '100-500': { filled: 3, label: ui('Medium-highly used') },
  '500-5000': { filled: 4, label: ui('Highly used') },
};

/** The lower edge of a chip: its length tells how much a keyword is used, its colour how well it ranks. */
export function createUsageMarker(
  info: Pick<KeywordAnalyticsRow, 'frequencyBand'> & { positionPercentile?: unknown },
): HTMLElement | null {
  // Only the table's own keys count: a band named 'constructor' would otherwise find an inherited
  // member and pass as a band.
  const band = Object.hasOwn(BANDS, info.frequencyBand) ? BANDS[info.frequencyBand] : undefined;
  if (!band) return null;
  const { rank, label } = ranking(info.positionPercentile);
  const segments = Array.from({ length: SEGMENTS }, (_, place) =>
    element('i', { className: place < band.filled ? 'filled' : '' }),
  );
  const attributes = { role: 'img', title: `${band.label}\n${label}`, 'aria-label': `${band.label}, ${label}` };
  return element('span', { className: `keyword-analytics-symbol keyword-rank-${rank}`, ...attributes }, ...segments);
}

/** Null for a keyword that is not in demand just now. */
export function createTrendArrow({ trendingScore }: Pick<KeywordAnalyticsRow, 'trendingScore'>): HTMLElement | null {
  // Asked this way round, NaN is turned away together with zero and negative scores.
  if (!(trendingScore > 0)) return null;
  const score = trendingScore.toFixed(2);
  const attributes = { role: 'img', title: ui`Trending · score ${score}`, 'aria-label': ui`Trending, score ${score}` };
  return element('span', { className: 'keyword-trend', ...attributes }, '↗');
}

function ranking(percentile: unknown): { rank: string; label: string } {
  // Anything but a finite number counts as 0.5 and thus as medium. Low values rank high: 0.2 is
  // high, exactly 1/3 already medium, exactly 2/3 already low.
  const position = typeof percentile === 'number' && Number.isFinite(percentile) ? percentile : 0.5;
  if (position < 1 / 3) return { rank: 'high', label: ui('High ranked') };
  return position < 2 / 3 ? { rank: 'medium', label: ui('Medium ranked') } : { rank: 'low', label: ui('Low ranked') };
}
