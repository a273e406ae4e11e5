import type { UploadJob, UploadSettings } from '../../../shared/records/upload.ts';
import { isRetriedByItself } from '../../../shared/rules/upload-retries.ts';
import { ui } from '../../../shared/ui.ts';
import type { WorkspaceContext } from '../../runtime/context.ts';

/** Long enough to be seen by somebody who comes back to the window. */
const SHOWN_MS = 8000;
const END_OF_TIME = '9999';
/** The queue tries a job again within this time, or not at all: another one may have taken its place. */
const RETRIED_WITHIN_MS = 120_000;

/**
 * Answers a function that looks whether all uploads have ended, and then tells the user: at once, or when the window is
 * in use again. What is planned for later does not count, what the queue tries again does.
 */
export function createFinishNotice(
  { api, bindings }: Pick<WorkspaceContext, 'api' | 'bindings'>,
  settings: () => UploadSettings,
  /** The queue's page must not show as running what the notice calls finished. */
  refreshPage: () => Promise<void> = async () => {},
): () => Promise<void> {
  let since = new Date().toISOString();
  let untold = '';

  function tell(): void {
    if (untold) bindings.showMoveToast(untold, SHOWN_MS);
    untold = '';
  }

  window.addEventListener('focus', tell);

  return async () => {
    const [from, now] = [since, new Date().toISOString()];
    if ((await api.countUploadJobs({ stages: ['waiting', 'uploading'] })) > 0) return;
    const finishedWithin = { from, before: END_OF_TIME };
    const sent = await api.countUploadJobs({ stages: ['completed'], finishedWithin });
    const failed = await api.getUploadJobs({ stages: ['failed'], finishedWithin });
    const isRecent = ({ finishedAt }: UploadJob) => Date.parse(finishedAt ?? '') > Date.now() - RETRIED_WITHIN_MS;
    const isGoingOn = settings().retryFailed !== false && failed.some((job) => isRetriedByItself(job) && isRecent(job));
    if (from !== since || isGoingOn || sent + failed.length === 0) return;
    since = now;
    if (settings().notifyComplete === false) return;
    await refreshPage();
    untold = finishedText(failed.length);
    if (document.hasFocus()) tell();
  };
}

function finishedText(failed: number): string {
  if (failed === 0) return ui('All uploads have finished.');
  return failed === 1 ? ui('All uploads have finished; 1 failed.') : ui`All uploads have finished; ${failed} failed.`;
}
