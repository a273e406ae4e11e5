/** Which agencies there are, the ids they are stored under, and the statuses that record their history. */
import type { DeliveryStatus } from '../../../shared/records/asset.ts';
import { holdingStatuses } from '../../../shared/rules/exclusive-agencies.ts';

/** The agencies held to the file name rule and to complete metadata, by name, with their ids. */
const STANDARD_AGENCIES: ReadonlyMap<string, string> = new Map([
  ['Shutterstock', 'shutterstock'],
  ['Adobe Stock', 'adobe-stock'],
  ['Pond5', 'pond5'],
  ['Getty Images / iStock', 'getty-istock'],
  ['Dreamstime', 'dreamstime'],
  ['Depositphotos', 'depositphotos'],
]);

/** Those that every library knows. */
export const BUILT_IN_AGENCIES: ReadonlyMap<string, string> = new Map([
  ...STANDARD_AGENCIES,
  ['AmazingAerials', 'amazing-aerials'],
]);

/** These record what happened to an upload and are never derived again. */
export const historicalStatuses: ReadonlySet<DeliveryStatus> = new Set([...holdingStatuses, 'Rejected']);

/** Custom agencies with published requirements, which can therefore hold a file back. */
const DEMANDING_AGENCIES = new Set(['VideoHive', '123RF', 'Storyblocks', 'AmazingAerials']);

export function standardAgencyNames(): Iterable<string> {
  return STANDARD_AGENCIES.keys();
}

/** What every table refers to an agency by. */
export function agencyId(name: string): string {
  return BUILT_IN_AGENCIES.get(name) ?? name.toLowerCase().replace(/[^a-z0-9]+/g, '-');
}

export function isCustomAgency(name: string, registered: readonly string[]): boolean {
  return !STANDARD_AGENCIES.has(name) && registered.includes(name);
}

/** What a custom agency shows and stores for a status; other agencies keep theirs. */
export function customAgencyStatus(
  name: string,
  status: DeliveryStatus,
  registered: readonly string[],
): DeliveryStatus {
  if (DEMANDING_AGENCIES.has(name) && (status === 'Metadata' || status === 'Not eligible')) return status;
  if (!isCustomAgency(name, registered) || historicalStatuses.has(status)) return status;
  return 'To upload';
}

export function sameName(a: string, b: string): boolean {
  return a.toLowerCase() === b.toLowerCase();
}
