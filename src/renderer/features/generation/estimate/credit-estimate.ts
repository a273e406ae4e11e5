import type { AssetRecord } from '../../../../shared/records/asset.ts';
import type { AiSettings, GenerationPricing } from '../../../../shared/records/generation.ts';
import { itemsOf, trimmedText } from '../../../../shared/rules/text.ts';
import { isRecord } from '../../../../shared/values.ts';
import { STILL_COUNTS } from '../settings/ai-settings.ts';

const HIGHEST_PRICE = 1_000_000_000;

/** In units, of which a credit has a thousand. */
export interface CreditEstimate {
  /** "image", or "video:" and the number of stills. */
  groups: { key: string; count: number; price: number }[];
  gettyCount: number;
  /** Assets that cannot be read, and cost nothing. */
  excluded: number;
  total: number;
  /** All others. */
  count: number;
}

/** Gives the server's prices back when every one of them can be used, else fails. */
export function validateGenerationPricing(pricing: unknown): GenerationPricing {
  const { units_per_credit, image_units, getty_units, video_units } = isRecord(pricing) ? pricing : {};
  const videos = isRecord(video_units) ? video_units : {};
  const prices = [image_units, getty_units, ...STILL_COUNTS.map((count) => videos[String(count)])];
  const isPrice = (price: unknown) => Number.isInteger(price) && Number(price) >= 1 && Number(price) <= HIGHEST_PRICE;
  if (units_per_credit !== 1000 || !prices.every(isPrice)) throw new Error('Generation pricing is unavailable.');
  return pricing as GenerationPricing;
}

/** What generating these assets will cost. */
export function calculateCreditEstimate(
  assets: readonly AssetRecord[],
  settingsOf: (asset: AssetRecord) => Partial<AiSettings>,
  pricing: unknown,
): CreditEstimate {
  const prices = validateGenerationPricing(pricing);
  const groups = new Map<string, { key: string; count: number; price: number }>();
  let gettyCount = 0;
  for (const asset of assets) {
    if (asset.unavailable) continue;
    const { generationMode, generateGetty, videoStills = 0 } = settingsOf(asset);
    // Their words are there already: only the Getty keywords are new.
    const isGettyAlone = generationMode === 'getty' && hasAllWords(asset);
    if (isGettyAlone || generateGetty) gettyCount++;
    if (isGettyAlone) continue;
    const stills = STILL_COUNTS.includes(videoStills) ? videoStills : 6;
    const key = asset.isVideo ? `video:${stills}` : 'image';
    const price = asset.isVideo ? (prices.video_units[String(stills)] ?? 0) : prices.image_units;
    const group = groups.get(key) ?? { key, count: 0, price };
    group.count++;
    groups.set(key, group);
  }
  const excluded = assets.filter(({ unavailable }) => unavailable).length;
  const metadataUnits = [...groups.values()].reduce((sum, { count, price }) => sum + count * price, 0);
  return {
    groups: [...groups.values()],
    gettyCount,
    excluded,
    total: metadataUnits + gettyCount * prices.getty_units,
    count: assets.length - excluded,
  };
}

function hasAllWords({ metadata }: AssetRecord): boolean {
  const { title, description, keywords } = metadata ?? {};
  return trimmedText(title) !== '' && trimmedText(description) !== '' && itemsOf(keywords).length > 0;
}
