import type { UploadJob } from '../records/upload.ts';

const MOST_ATTEMPTS = 3;
const RETRYABLE: readonly (string | null)[] = ['transfer', 'agency-connection'];

/** Whether a job has failed for a reason that holds for every file: the agency cannot be reached, or signed in to. */
export const isAgencyClosed = (failureCode: UploadJob['failureCode']): boolean =>
  failureCode === 'agency-connection' || failureCode === 'credentials';

/** Whether the queue tries a job again without being asked, as long as the user lets it. */
export const isRetriedByItself = ({
  stage,
  failureCode,
  retryCount,
}: Pick<UploadJob, 'stage' | 'failureCode' | 'retryCount'>): boolean =>
  stage === 'failed' && RETRYABLE.includes(failureCode) && retryCount < MOST_ATTEMPTS;
