import type { AgencyInclusion, AgencyInclusionFlags } from '../../../shared/records/agency.ts';
import { isAlwaysExclusive, isExclusive } from '../../../shared/rules/exclusive-agencies.ts';
import { videoOnlyAgencies } from '../../../shared/rules/video-only-agencies.ts';
import { isRecord } from '../../../shared/values.ts';
import { readStoredList, readStoredRecord } from '../../runtime/page-storage.ts';
import { builtInAgencies } from './pending-status.ts';

const INCLUSION_STORAGE_KEY = 'ferlane.agencyInclusion';

/** The built-in agencies, then those that the user added. */
export function restoreAgencyNames(): string[] {
  const added = readStoredList('ferlane.customAgencies').map((agency) => (isRecord(agency) ? agency.name : ''));
  const names = added.filter((name): name is string => typeof name === 'string' && name !== '');
  return [...new Set([...builtInAgencies, 'AmazingAerials', ...names])];
}

/** What the user does with each agency; at first every one is switched off. */
export function restoreAgencyInclusion(agencyNames: readonly string[]): AgencyInclusion {
  const stored = readStoredRecord(INCLUSION_STORAGE_KEY);
  const choiceFor = (agency: string): AgencyInclusionFlags => {
    const choice = stored[agency];
    return isRecord(choice)
      ? storedChoice(agency, choice)
      : { enabled: false, photos: true, videos: true, exclusive: isAlwaysExclusive(agency) };
  };
  const inclusion: AgencyInclusion = Object.fromEntries(agencyNames.map((agency) => [agency, choiceFor(agency)]));
  refusePhotosAtVideoAgencies(inclusion);
  return inclusion;
}

/** Keeps the user's choices in the page's storage. */
export function storeAgencyInclusion(inclusion: AgencyInclusion): void {
  refusePhotosAtVideoAgencies(inclusion);
  localStorage.setItem(INCLUSION_STORAGE_KEY, JSON.stringify(inclusion));
}

function storedChoice(agency: string, choice: Record<string, unknown>): AgencyInclusionFlags {
  const flag = (value: unknown) => (typeof value === 'boolean' ? value : true);
  return {
    enabled: flag(choice.enabled),
    photos: flag(choice.photos),
    videos: flag(choice.videos),
    exclusive: isExclusive(agency, choice.exclusive === true),
  };
}

function refusePhotosAtVideoAgencies(inclusion: AgencyInclusion): void {
  for (const agency of videoOnlyAgencies) {
    const choice = inclusion[agency];
    if (choice) choice.photos = false;
  }
}
