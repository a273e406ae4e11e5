import type { UploadJob } from '../records/upload.ts';

const MOST_ATTEMPTS = 3;
const RETRYABLE: readonly (string | null)[] = ['transfer', 'agency-connection'];

/** Whether the queue tries a job again without being asked, as long as the user lets it. */
export const isRetriedByItself = ({
  stage,
  failureCode,
  retryCount,
}: Pick<UploadJob, 'stage' | 'failureCode' | 'retryCount'>): boolean =>
  stage === 'failed' && RETRYABLE.includes(failureCode) && retryCount < MOST_ATTEMPTS;
