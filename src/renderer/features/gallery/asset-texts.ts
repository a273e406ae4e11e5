import type { AssetRecord } from '../../../shared/records/asset.ts';
import { ui } from '../../../shared/ui.ts';

const UNKNOWN_RATIO = 1.5;
const FLATTEST_RATIO = 5;
const TALLEST_RATIO = 0.25;

/** Width divided by height, as a card shows it before its picture has arrived. */
export function assetDisplayRatio({ technical = {} }: AssetRecord): number {
  const width = technical.displayWidth || technical.width;
  const height = technical.displayHeight || technical.height;
  if (!width || !height || !(width > 0) || !(height > 0)) return UNKNOWN_RATIO;
  return cardRatio(width, height);
}

/** A lower or narrower card could hardly be seen or hit: what does not fit in is cut off. */
export function cardRatio(width: number, height: number): number {
  return Math.min(FLATTEST_RATIO, Math.max(TALLEST_RATIO, width / height));
}

/** The file type, or for a video what it brings, a line each. A track not examined yet counts as sound. */
export function assetTagText({ isVideo, type, technical }: AssetRecord): string {
  if (!isVideo) return type;
  return technical?.hasAudio === true && technical.audioSilent !== true ? ui('VIDEO\nAUDIO') : ui('VIDEO');
}

/** Minutes and seconds: 00:05, 100:05. */
export function formatListDuration(seconds: unknown): string {
  if (typeof seconds !== 'number' || !Number.isFinite(seconds) || seconds <= 0) return '';
  const whole = Math.floor(seconds);
  return [Math.floor(whole / 60), whole % 60].map((part) => String(part).padStart(2, '0')).join(':');
}
