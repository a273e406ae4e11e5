/*
 * Carries out what the user does with uploads in the queue, for one row, one batch or a whole
 * section. An action reads the entries listed at that moment, calls the api, and then refreshes
 * the list before its message appears. Work on a section or batch runs through a guard that lets
 * the same key run only once at a time; work on a row disables its button and looks after the
 * focus. Clearing the failed section is different: the entries are only hidden at first and
 * removed when the time to undo has passed.
 */
import type { MovedUpload } from '../../../shared/records/upload.ts';
import { ui } from '../../../shared/ui.ts';
import type { WorkspaceContext } from '../../runtime/context.ts';
import { createDateDialog } from './date-dialog.ts';
import { reasonOf } from './entry-texts.ts';
import { batchesOf } from './planned-batches.ts';
import type { QueueListEntry } from './queue-entry.ts';

export type QueueSection = 'waiting' | 'planned' | 'failed';

interface Dependencies {
  /** What the page lists now. */
  entriesOf(section: QueueSection): readonly QueueListEntry[];
  refresh(): Promise<void>;
}

/**
 * The timer and the toast of dismissFailures share this, so that the offer to undo does not
 * outlast the wait before the removal.
 */
const UNDO_MS = 10_000;

/** Busy while an action of its own runs on the whole section or batch. */
type BusyKey = QueueSection | `batch:${string}`;

/**
 * What the user does with jobs. The library tells every window the statuses that follow, so nothing is changed here;
 * each action ends with a fresh look at the queue.
 */
export function createJobActions(
  { api, bindings, extensions }: Pick<WorkspaceContext, 'api' | 'bindings' | 'extensions'>,
  { entriesOf, refresh }: Dependencies,
) {
  const { showMoveToast, showUndoToast } = bindings;
  // Ids of failed jobs that wait for their removal. They leave the set on undo and also after the
  // removal was tried, so a job that could not be removed is no longer hidden.
  const dismissed = new Set<number>();
  const busy = new Set<BusyKey>();
  // The key of the batch whose date is being changed; null while the dialog is closed.
  let editedBatch: string | null = null;

  // Looked up anew on each call, so a batch that has meanwhile left the planned section gives
  // undefined.
  const batchOf = (key: string) => batchesOf(entriesOf('planned')).get(key);
  const dateDialog = createDateDialog({
    id: 'upload-date',
    title: ui('Change upload date'),
    submitLabel: ui('Save date'),
    failure: ui('Could not change the batch upload date.'),
    onClose: () => {
      editedBatch = null;
    },
    submit: async (time) => {
      if (editedBatch === null) return false;
      // The jobs are read when the date is saved, not when the dialog opens, since some may have
      // started in between. If none is left, the error below keeps the dialog open and is shown in
      // it.
      const jobIds = idsOf(batchOf(editedBatch)?.entries ?? []);
      if (jobIds.length === 0) throw new Error(ui('This batch is no longer planned. Refresh the queue and try again.'));
      await api.reschedulePlannedUploadBatch({ jobIds, scheduledAt: time.toISOString() });
      // Not awaited, so that the dialog closes as soon as the date is saved; the toast still waits
      // for the refresh.
      void refresh().then(() => showMoveToast(ui('Batch upload date updated.')));
      return true;
    },
  });

  async function finish(message: string): Promise<void> {
    // First the list, then the message, so that the user reads it beside the new state. An empty
    // message shows no toast.
    await refresh();
    void extensions.refreshFerlaneUploadLocks?.();
    if (message) showMoveToast(message);
  }

  async function movePlannedUploadsNow(input: Parameters<typeof api.runPlannedUploadsNow>[0]): Promise<void> {
    // The text counts the uploads the api reports as moved, not those that were asked for.
    const moved: MovedUpload[] = await api.runPlannedUploadsNow(input);
    await finish(
      moved.length === 1
        ? ui('1 upload added to the waiting queue.')
        : ui`${moved.length} uploads added to the waiting queue.`,
    );
  }

  /** Does nothing while the same is under way already. */
  async function whileBusy(key: BusyKey, button: HTMLButtonElement, work: () => Promise<void>): Promise<void> {
    // A rejection of the work passes through to callers that drop the promise, so they must catch
    // failures within the work, as uploadBatch does with sayFailure.
    if (busy.has(key)) return;
    busy.add(key);
    button.disabled = true;
    try {
      await work();
    } finally {
      // The key is freed before the refresh, so that a page which asks isBusy while it is drawn
      // gets the new answer.
      busy.delete(key);
      await refresh();
    }
  }

  /** One action of one row; its button can be pressed again when it has failed. */
  async function withButton(button: HTMLButtonElement, failure: string, work: () => Promise<void>): Promise<void> {
    // Must come before the button is disabled: it checks the focus and notes the button's position
    // in the list.
    const goOn = keepPlace(button);
    button.disabled = true;
    try {
      await work();
    } catch (error) {
      button.disabled = false;
      showMoveToast(reasonOf(error, failure));
    }
    // Runs after a failure too. By then the button is enabled again, as a disabled one takes no
    // focus.
    goOn();
  }

  const sayFailure = (failure: string) => (error: unknown) => showMoveToast(reasonOf(error, failure));

  /** They go for good when the offer to undo has passed; until then a closed window has lost nothing. */
  function dismissFailures(entries: readonly QueueListEntry[]): void {
    // Taken once, so that the timer and the undo work on the same ids even if the list changes
    // meanwhile.
    const ids = idsOf(entries);
    for (const id of ids) dismissed.add(id);
    void refresh();
    const removal = setTimeout(async () => {
      await removeEach(entries);
      for (const id of ids) dismissed.delete(id);
      void refresh();
    }, UNDO_MS);
    showUndoToast(
      sectionRemovalText('failed', entries.length, 0),
      async () => {
        // Nothing has been sent to the api yet, so stopping the timer and showing the entries
        // again is the whole undo.
        clearTimeout(removal);
        for (const id of ids) dismissed.delete(id);
        await refresh();
      },
      UNDO_MS,
    );
  }

  /** Each at the time for which it was planned. */
  async function queueAgain(entries: readonly QueueListEntry[]): Promise<void> {
    // One call for each distinct time, with an empty string for entries that have none. Entries at
    // 10:00, 10:00 and without a time make two calls.
    const times = new Set(entries.map(({ scheduledAt }) => scheduledAt ?? ''));
    for (const scheduledAt of times) {
      const files = new Map<string, string[]>();
      // Collects the agencies of each file: one file for two agencies becomes one item with both.
      for (const { sourcePath, agency, ...entry } of entries) {
        if ((entry.scheduledAt ?? '') === scheduledAt)
          files.set(sourcePath, [...(files.get(sourcePath) ?? []), agency]);
      }
      // Spreading an empty time adds no keys, so such jobs get neither a date nor a batch. Each
      // dated group gets a batch id of its own.
      await api.scheduleUploadJobs({
        files: [...files].map(([sourcePath, agencies]) => ({ sourcePath, agencies })),
        ...(scheduledAt && { scheduledAt, batchId: crypto.randomUUID() }),
      });
    }
    await refresh();
  }

  async function removeEach(entries: readonly QueueListEntry[]): Promise<{ removed: number; failed: number }> {
    // A rejected call counts as nothing removed: for five entries the answer is 0 removed and 5
    // failed. Callers can therefore rely on an answer and need no catch.
    const removed = await api.removeUploadQueueItems(entries.map(itemOf)).catch((error) => {
      console.warn('Could not remove uploads:', error);
      return 0;
    });
    return { removed, failed: entries.length - removed };
  }

  return {
    isBusy: (key: BusyKey) => busy.has(key),

    changeDate(batchKey: string): void {
      const { scheduledAt } = batchOf(batchKey) ?? {};
      const time = new Date(scheduledAt ?? '');
      // A batch that is gone or has no time gives an invalid date, and the dialog stays closed.
      if (Number.isNaN(time.getTime())) return;
      dateDialog.open(time);
      editedBatch = batchKey;
    },

    uploadBatch(batchKey: string, button: HTMLButtonElement): void {
      const jobIds = idsOf(batchOf(batchKey)?.entries ?? []);
      if (jobIds.length === 0) return;
      const failure = ui('Could not move this batch to the waiting queue.');
      void whileBusy(`batch:${batchKey}`, button, () => movePlannedUploadsNow({ jobIds }).catch(sayFailure(failure)));
    },

    uploadNow({ id }: QueueListEntry, button: HTMLButtonElement): void {
      // An entry without an id has no job that could be named to the api.
      if (id === undefined) return;
      const failure = ui('Could not move this planned upload to the waiting queue.');
      void withButton(button, failure, () => movePlannedUploadsNow({ jobId: id }));
    },

    uploadAllNow(button: HTMLButtonElement): void {
      if (entriesOf('planned').length === 0) return;
      const failure = ui('Could not move planned uploads to the waiting queue.');
      void whileBusy('planned', button, () => movePlannedUploadsNow({ all: true }).catch(sayFailure(failure)));
    },

    removeBatch(batchKey: string, button: HTMLButtonElement): void {
      const entries = batchOf(batchKey)?.entries ?? [];
      if (entries.length === 0) return;
      void whileBusy(`batch:${batchKey}`, button, async () => {
        const { removed, failed } = await removeEach(entries);
        await finish(batchRemovalText(removed, failed));
      });
    },

    removeAll(section: QueueSection, button: HTMLButtonElement): void {
      // Copied, because the undo needs these entries after the refresh has changed what the page
      // lists.
      const entries = [...entriesOf(section)];
      if (entries.length === 0) return;
      // Scheduling again would not bring back a failed job with its reason, so failures are kept
      // until the offer to undo has passed.
      if (section === 'failed') {
        dismissFailures(entries);
        return;
      }
      void whileBusy(section, button, async () => {
        const { removed, failed } = await removeEach(entries);
        // No message here, as the toast with the undo tells the result.
        await finish('');
        showUndoToast(sectionRemovalText(section, removed, failed), () => queueAgain(entries));
      });
    },

    /** Removed from the list, though the user may still take that back. */
    isDismissed: ({ id }: Pick<QueueListEntry, 'id'>) => id !== undefined && dismissed.has(id),

    retryAll(button: HTMLButtonElement): void {
      const entries = entriesOf('failed');
      void whileBusy('failed', button, async () => {
        let retried = 0;
        // One after the other; a rejection counts like a refusal and does not stop the rest. With
        // five entries and three retried, the message says that two are left.
        for (const { id } of entries) {
          if (id !== undefined && (await api.retryUploadJob(id).catch(() => false))) retried += 1;
        }
        const left = entries.length - retried;
        const text = retried === 1 ? ui('1 upload is tried again.') : ui`${retried} uploads are tried again.`;
        await finish(left > 0 ? ui`${text} ${left} need a look at their reasons.` : text);
      });
    },

    remove(entry: QueueListEntry, button: HTMLButtonElement): void {
      void withButton(button, ui('Could not remove this upload.'), async () => {
        await api.removeUploadQueueItem(itemOf(entry));
        await finish('');
      });
    },

    retry({ id, sourcePath, agency, filename }: QueueListEntry, button: HTMLButtonElement): void {
      if (id === undefined) return;
      void withButton(button, ui('Could not retry this upload.'), async () => {
        // Asks for the present failure code. The file may have failed at several agencies, so the
        // job is picked by its id.
        const jobs = await api.getUploadJobs({ stages: ['failed'], sourcePath });
        if (jobs.find((job) => job.id === id)?.failureCode === 'duplicate') {
          const question = ui`“${filename}” was previously uploaded to ${agency}. Retrying may result in duplicated files at the agency server. Continue?`;
          // Anything but a clear yes stops here, also when no such dialog is provided.
          if (!(await extensions.confirmTranslated?.(question))) {
            // The caller enables the button only after an error, and declining is none.
            button.disabled = false;
            return;
          }
          // The permission has to be given before the retry. If it is refused, the error skips the
          // retry and withButton shows its text.
          if (!(await api.authorizeDuplicateUpload({ sourcePath, agency })))
            throw new Error(ui('Could not authorize this repeat upload. Reset the delivery status and confirm again.'));
        }
        await api.retryUploadJob(id);
        await finish(ui('Upload added back to the waiting queue.'));
      });
    },
  };
}

/**
 * For whoever presses a row's button with the keys: answers what gives the focus back to it, or to that of the row which
 * has taken its place.
 */
function keepPlace(button: HTMLButtonElement): () => void {
  const list = button.closest('.upload-list');
  // A press that leaves no visible focus ring, as with a mouse, needs no focus given back.
  if (!list || !button.matches(':focus-visible')) return () => {};
  // Searched anew on each call, since the rows may have been rebuilt. Buttons count as alike by
  // their visible text, so the "Remove" buttons of all rows match although their labels differ.
  const alike = () =>
    [...list.querySelectorAll('button')].filter(({ textContent }) => textContent === button.textContent);
  const place = alike().indexOf(button);
  return () => {
    const buttons = alike();
    // The focus falls to the body when its button is gone; if the user has moved it elsewhere, it
    // stays there. When the last of three is removed, position 2 is empty and the new last button
    // gets the focus.
    if (document.activeElement === document.body) (buttons[place] ?? buttons.at(-1))?.focus();
  };
}

/**
 * Entries without an id drop out, so the result can be shorter than the list.
 */
const idsOf = (entries: readonly QueueListEntry[]): number[] => entries.flatMap(({ id }) => id ?? []);

/**
 * The id is left out, not set to undefined, when the entry has none; file and agency then name the
 * item.
 */
const itemOf = ({ id, sourcePath, agency }: QueueListEntry) => ({
  sourcePath,
  agency,
  ...(id !== undefined && { id }),
});

function batchRemovalText(removed: number, failed: number): string {
  if (failed > 0) return ui`${removed} uploads removed from this batch; ${failed} could not be removed.`;
  return removed === 1 ? ui('1 upload removed from this batch.') : ui`${removed} uploads removed from this batch.`;
}

const SECTION_TEXTS: Record<QueueSection, [one: string, many: (count: number) => string]> = {
  waiting: [ui('1 item removed from Waiting.'), (count) => ui`${count} items removed from Waiting.`],
  planned: [ui('1 item removed from Planned.'), (count) => ui`${count} items removed from Planned.`],
  failed: [ui('1 item removed from Failed uploads.'), (count) => ui`${count} items removed from Failed uploads.`],
};

function sectionRemovalText(section: QueueSection, removed: number, failed: number): string {
  const [one, many] = SECTION_TEXTS[section];
  // Only exactly one takes the fixed text; zero is counted in the plural. What could not be
  // removed follows as a sentence of its own.
  const text = removed === 1 ? one : many(removed);
  return failed > 0 ? ui`${text} ${failed} could not be removed.` : text;
}
