import type { AssetMetadata, AssetRecord } from '../../../../shared/records/asset.ts';
import { textOf, trimmedText } from '../../../../shared/rules/text.ts';
import { isVectorIllustrationAsset } from '../../../runtime/asset-facts.ts';
import { movementOf, SHOT_SPEEDS } from './video-options.ts';

/** What a control shows: its text or choice, or whether it is checked. */
export type Shown = string | boolean;

export interface FormField {
  /** The control's element id. */
  id: string;
  name: keyof AssetMetadata & string;
  shown(asset: AssetRecord): Shown;
  stored(shown: Shown): unknown;
  /** Typed text outlives even a change that another window made to the field. */
  keepsTyping?: boolean;
}

const ILLUSTRATION_WORDS = new Set(['illustration', 'vector', 'yes', 'true', '1']);

const text = (id: string, name: FormField['name'], more: Partial<FormField> = {}): FormField => ({
  id,
  name,
  shown: ({ metadata }) => textOf(metadata?.[name]),
  stored: trimmedText,
  ...more,
});
const choice = (id: string, name: FormField['name']) => text(id, name, { stored: (shown) => shown });
const price = (id: string, name: FormField['name']) =>
  text(id, name, { stored: (shown) => (shown === '' ? '' : Number(shown)) });
const check = (id: string, name: FormField['name'], shown: FormField['shown']): FormField => ({
  id,
  name,
  shown,
  stored: Boolean,
});

/** Every control whose value belongs to one metadata field; the keywords have an editor of their own. */
export const FORM_FIELDS: readonly FormField[] = [
  text('title-input', 'title', { keepsTyping: true }),
  text('description-input', 'description', { keepsTyping: true }),
  text('location-input', 'location'),
  choice('category-input', 'category'),
  choice('category2-input', 'category2'),
  check('ai-generated-input', 'aiGenerated', isAiGenerated),
  check('editorial-input', 'editorial', ({ metadata }) => metadata?.editorial === true),
  check('illustration-input', 'illustration', isIllustration),
  choice('releases-input', 'releases'),
  price('price-input', 'price'),
  price('price-multi-use-input', 'priceMultiUse'),
  text('shot-speed-input', 'shotSpeed', {
    shown: ({ metadata }) => textOf(metadata?.shotSpeed) || textOf(SHOT_SPEEDS[0]),
  }),
  text('movement-input', 'movement', { shown: ({ metadata }) => movementOf(metadata?.movement) }),
  text('copyright-input', 'copyright'),
  text('creator-input', 'creator'),
];

function isAiGenerated({ metadata }: AssetRecord): boolean {
  const { aiGenerated, aiDisclosure } = metadata ?? {};
  return aiGenerated === undefined ? aiDisclosure === 'AI generated' : aiGenerated === true;
}

function isIllustration(asset: AssetRecord): boolean {
  if (isVectorIllustrationAsset(asset)) return true;
  const stored: unknown = asset.metadata?.illustration ?? asset.metadata?.imageType;
  return stored === true || ILLUSTRATION_WORDS.has(trimmedText(stored).toLowerCase());
}
