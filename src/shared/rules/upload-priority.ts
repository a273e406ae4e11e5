import type { UploadJob, UploadPriority, UploadSettings } from '../records/upload.ts';

type SortedJob = Pick<UploadJob, 'mediaKind' | 'agency' | 'fileSizeBytes'>;

export const uploadPriorities: readonly UploadPriority[] = ['media', 'agency', 'filesize'];

/** Until the user orders them. */
export const usualAgencyOrder: readonly string[] = [
  'Shutterstock',
  'Adobe Stock',
  'Pond5',
  'Getty Images / iStock',
  'Dreamstime',
];

/**
 * Waiting jobs in the order in which they are sent: by the criteria that the user has chosen, each deciding only what
 * those before it leave open. What no criterion tells apart keeps its order. Stored settings may lack fields.
 */
export function sortWaitingUploadJobs<Job extends SortedJob>(
  jobs: readonly Job[],
  { priorityCriteria, priorityOrder, agencyOrder }: Partial<UploadSettings>,
): Job[] {
  const chosen = Array.isArray(priorityCriteria) ? priorityCriteria : [];
  const order = Array.isArray(priorityOrder) ? priorityOrder : uploadPriorities;
  const agencies = Array.isArray(agencyOrder) ? agencyOrder : usualAgencyOrder;
  const ranks = order
    .filter((criterion) => chosen.includes(criterion))
    .map((criterion) => rankings(agencies)[criterion]);
  if (ranks.length === 0) return [...jobs];
  return [...jobs].sort((one, other) => {
    for (const rank of ranks) {
      const difference = rank(one) - rank(other);
      if (difference !== 0) return difference;
    }
    return 0;
  });
}

/** An agency that is not in the user's order comes before all that are. */
const rankings = (agencies: readonly string[]): Record<UploadPriority, (job: SortedJob) => number> => ({
  media: ({ mediaKind }) => (mediaKind === 'video' ? 1 : 0),
  agency: ({ agency }) => agencies.indexOf(agency),
  filesize: ({ fileSizeBytes }) => fileSizeBytes || 0,
});
