import { dreamstimeCategoryFor } from '../../../shared/agencies/dreamstime.ts';
import type { AssetRecord } from '../../../shared/records/asset.ts';
import { categoriesFor, mappingsFor, normalize } from '../../../shared/rules/shutterstock-categories.ts';
import { textOf } from '../../../shared/rules/text.ts';
import type { MetadataPatch } from '../metadata/types.ts';

/** Both categories, each with its list in the editor and the agencies' numbers that are kept beside the name. */
export const CATEGORY_FIELDS = [
  { id: 'category-input', name: 'category', adobe: 'adobeCategory1Id', dreamstime: 'dreamstimeCategory1Id' },
  { id: 'category2-input', name: 'category2', adobe: 'adobeCategory2Id', dreamstime: 'dreamstimeCategory2Id' },
] as const;

/** A change without the categories that only photos have, where it meets a video: it keeps its own. */
export function withFittingCategories({ isVideo }: Pick<AssetRecord, 'isVideo'>, patch: MetadataPatch): MetadataPatch {
  if (!isVideo) return patch;
  const isForPhotos = (name: string) => !categoriesFor(true).includes(name) && categoriesFor().includes(name);
  const unfit = CATEGORY_FIELDS.filter(({ name }) => isForPhotos(normalize(patch[name])));
  return Object.fromEntries(Object.entries(patch).filter(([field]) => !unfit.some(({ name }) => name === field)));
}

/** A change of a category with the agencies' numbers for it. */
export function withCategoryIds(patch: MetadataPatch): MetadataPatch {
  const changed = CATEGORY_FIELDS.filter(({ name }) => name in patch);
  return Object.assign({}, patch, ...changed.map((list) => idsFor(list, textOf(patch[list.name]))));
}

/**
 * What is wrong with the stored categories: a former name, one for photos at a video, the same one twice, a number
 * of another category. Numbers that are merely missing come with the next change: looking at a photo saves nothing.
 */
export function repairedCategories({ isVideo, metadata = {} }: AssetRecord): MetadataPatch | null {
  const offered = categoriesFor(isVideo);
  const repairs: MetadataPatch = {};
  let first = '';
  for (const list of CATEGORY_FIELDS) {
    const stored = textOf(metadata[list.name]);
    const name = normalize(stored);
    const category = offered.includes(name) && name !== first ? name : '';
    first = category;
    const ids = Object.entries(idsFor(list, category));
    if (category !== stored) Object.assign(repairs, { [list.name]: category }, Object.fromEntries(ids));
    for (const [field, id] of ids) if (metadata[field] && metadata[field] !== id) repairs[field] = id;
  }
  return Object.keys(repairs).length > 0 ? repairs : null;
}

function idsFor({ adobe, dreamstime }: (typeof CATEGORY_FIELDS)[number], category: string): Record<string, string> {
  const mapping = mappingsFor().find(([name]) => name === category);
  return { [adobe]: mapping?.[1] ?? '', [dreamstime]: dreamstimeCategoryFor(category) };
}
