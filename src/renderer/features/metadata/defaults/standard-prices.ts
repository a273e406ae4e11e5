import type { AssetRecord } from '../../../../shared/records/asset.ts';
import { trimmedText } from '../../../../shared/rules/text.ts';
import { ui } from '../../../../shared/ui.ts';
import type { WorkspaceContext } from '../../../runtime/context.ts';
import { priceInput } from '../form/price-input.ts';
import type { MetadataPatch } from '../types.ts';
import { startAssetDefaults } from './asset-defaults.ts';

type Price = number | '';
type Prices = Readonly<Record<'image' | 'video' | 'videoMultiUse', Price>>;

/** Assets without a price get the user's standard one. */
export function initialize(context: WorkspaceContext): void {
  const placeholder = ui('No standard price');
  const apply = startAssetDefaults(
    context,
    {
      preference: 'standardPrices',
      inputs: {
        image: { label: ui('Images (USD)'), input: priceInput({ placeholder }) },
        video: { label: ui('Videos (USD)'), input: priceInput({ placeholder }) },
        videoMultiUse: { label: ui('Video multi-use license (USD)'), input: priceInput({ placeholder }) },
      },
      normalize: normalizePrice,
      missingIn: missingPrices,
      texts: {
        title: ui('Set standard price'),
        explanation: ui('Fill empty asset prices automatically. Prices already entered are kept.'),
        button: ui('Save standard prices'),
        saved: ui('Standard prices saved.'),
        failed: ui('Could not save standard prices.'),
        unreadable: 'Could not load standard prices:',
        unreadableChange: 'Could not read updated standard prices:',
      },
    },
    (panel, card) => {
      card.id = 'standard-prices';
      panel.prepend(card);
    },
  );
  if (apply) context.extensions.applyStandardPriceToAsset = apply;
}

/** Dollars and cents; anything that is no price counts as none. */
export function normalizePrice(value: unknown): Price {
  if (value === '' || value === null || value === undefined) return '';
  const price = Number(value);
  return Number.isFinite(price) && price >= 0 ? Math.round(price * 100) / 100 : '';
}

export function missingPrices({ isVideo, metadata = {} }: AssetRecord, prices: Prices): MetadataPatch | null {
  const price = isVideo ? prices.video : prices.image;
  const isInDollars = ['', 'USD'].includes(trimmedText(metadata.priceCurrency));
  const lacksPrice = price !== '' && isInDollars && hasNone(metadata.price);
  const lacksMultiUse = isVideo && prices.videoMultiUse !== '' && hasNone(metadata.priceMultiUse);
  if (!lacksPrice && !lacksMultiUse) return null;
  return {
    ...(lacksPrice && { price, priceCurrency: 'USD' }),
    ...(lacksMultiUse && { priceMultiUse: prices.videoMultiUse }),
  };
}

/** 0 is a price. */
function hasNone(price: unknown): boolean {
  return price === undefined || price === null || price === '';
}
