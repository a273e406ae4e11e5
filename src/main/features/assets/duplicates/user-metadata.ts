import { isDeepStrictEqual } from 'node:util';
import type { AssetMetadata, DeliveryState, DeliveryStatus, StatusChanges } from '../../../../shared/records/asset.ts';
import { deliveredStatuses } from '../../../../shared/rules/exclusive-agencies.ts';
import { historicalStatuses } from '../../../persistence/helpers/agency-names.ts';

/** What counts as a user's work; copyright, creator, AI disclosure and colour group do not. */
const FIELDS_IN_FILES = ['title', 'description', 'location', 'category', 'keywords', 'releases'];
const OTHER_FIELDS = ['category2', 'aiGenerated', 'editorial', 'price', 'shotSpeed', 'aiSettings'];
const OWNER_FIELDS = ['copyright', 'creator', 'aiDisclosure'];
const USER_FIELDS = [...FIELDS_IN_FILES, ...OTHER_FIELDS];

export interface Described {
  metadata?: AssetMetadata | undefined;
}

export const hasUserMetadata = ({ metadata }: Described): boolean =>
  USER_FIELDS.some((field) => hasValue(metadata?.[field]));

/**
 * Whether a file brings words that the existing record lacks or has differently. Everything else a new record
 * holds are standard prices and the like.
 */
export const addsUserMetadata = (incoming: Described, existing: Described): boolean =>
  Object.keys(changedUserWords(incoming, existing)).length > 0;

/** Those words. */
export function changedUserWords(incoming: Described, existing: Described): AssetMetadata {
  const changed = FIELDS_IN_FILES.filter((field) => {
    const value = incoming.metadata?.[field];
    return hasValue(value) && !isDeepStrictEqual(value, existing.metadata?.[field]);
  });
  return pick(incoming.metadata, changed);
}

/** The existing metadata with what the new record has beyond the user's words in its file, where that is still blank. */
export function withOtherFields(existing: AssetMetadata = {}, incoming: AssetMetadata = {}): AssetMetadata {
  const added = [...OTHER_FIELDS, ...OWNER_FIELDS].filter(
    (field) => !hasValue(existing[field]) && hasValue(incoming[field]),
  );
  return { ...existing, ...pick(incoming, added) };
}

function hasValue(value: unknown): boolean {
  if (Array.isArray(value)) return value.length > 0;
  if (typeof value === 'object' && value !== null) return Object.keys(value).length > 0;
  if (typeof value === 'boolean' || typeof value === 'number') return Boolean(value);
  return String(value ?? '').trim() !== '';
}

/**
 * The new record's agencies win over the existing ones, but a status that a file has only just been given
 * never hides what has happened to its uploads. The readiness follows the user's choice.
 */
export function mergeDeliveryState(
  existing: DeliveryState | undefined,
  incoming: DeliveryState | undefined,
  prefersIncoming: boolean,
): DeliveryState | undefined {
  if (!existing && !incoming) return undefined;
  const news = Object.entries(incoming?.agencies ?? {})
    .filter(([agency, status]) => isHistory(status) || !isHistory(existing?.agencies?.[agency]))
    .map(([agency]) => agency);
  return {
    metadataReady: Boolean((prefersIncoming ? incoming : existing)?.metadataReady),
    agencies: { ...existing?.agencies, ...pick(incoming?.agencies, news) },
    agencyMetadata: { ...existing?.agencyMetadata, ...pick(incoming?.agencyMetadata, news) },
  };
}

/** What agencies hold of a picture, for another record of it: the way there is that of one file alone. */
export function deliveredIn({ agencies = {}, agencyMetadata = {} }: DeliveryState = {}): StatusChanges {
  const delivered = Object.entries(agencies).filter(([, status]) => deliveredStatuses.includes(status));
  return Object.fromEntries(
    delivered.map(([agency, status]) => [agency, { ...agencyMetadata[agency], status, before: null }]),
  );
}

const isHistory = (status: DeliveryStatus | undefined): boolean =>
  status !== undefined && historicalStatuses.has(status);

const pick = <Value>(record: Record<string, Value> | undefined, keys: readonly string[]): Record<string, Value> =>
  Object.fromEntries(Object.entries(record ?? {}).filter(([key]) => keys.includes(key)));
