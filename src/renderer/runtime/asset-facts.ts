import type { AssetRecord } from '../../shared/records/asset.ts';
import { textOf } from '../../shared/rules/text.ts';

type Named = Pick<AssetRecord, 'name' | 'path'>;

const ENTITIES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&#39;' };

export function escapeHtml(value: unknown): string {
  return String(value ?? '').replace(/[&<>"']/g, (sign) => ENTITIES[sign] ?? sign);
}

/** Megabytes, rounded up to two decimals. */
export function readableSize(bytes: unknown): string {
  const size = Number(bytes) || 0;
  return `${(Math.ceil((size / 1_000_000) * 100) / 100).toFixed(2)} MB`;
}

/** As the camera wrote it. The library gives files without one their date of modification, which is none. */
export function captureDate({ technical }: Pick<AssetRecord, 'technical'>): string {
  return technical?.captureDateSource === 'modified_fallback' ? '' : textOf(technical?.captured);
}

export function imageUrl(asset: Pick<AssetRecord, 'url' | 'path'>): string {
  return asset.url || asset.path;
}

export function isEpsAsset(asset: Named): boolean {
  return /\.eps$/i.test(asset.name || asset.path);
}

export function isVectorIllustrationAsset(asset: Named): boolean {
  return /\.(eps|svg|ai)$/i.test(asset.name || asset.path);
}

/** Files that the page cannot draw itself: the main process renders a picture of them. */
export const needsGeneratedImagePreview = isVectorIllustrationAsset;
