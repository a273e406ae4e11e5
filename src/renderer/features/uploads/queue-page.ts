/*
 * Builds the upload queue page once and then redraws it from readings of the queue. A refresh
 * reads jobs and history and hands the reading to draw, which splits the jobs by stage, joins them
 * with preflight verdicts and agency connections, and fills the sections. News about files or
 * agencies redraws the last reading without a new request. The timer and pushed updates respect a
 * rest period and a hidden page, while user actions refresh at once. The entries written by draw
 * are shared with the job actions and the height caps.
 */
import type { ListedUploadJob, UploadQueueItem } from '../../../shared/records/upload.ts';
import { sortWaitingUploadJobs } from '../../../shared/rules/upload-priority.ts';
import { ui } from '../../../shared/ui.ts';
import { coalesced } from '../../runtime/coalesced.ts';
import type { WorkspaceContext } from '../../runtime/context.ts';
import { element, setText } from '../../runtime/elements.ts';
import { createKeyedRows } from '../../runtime/keyed-rows.ts';
import { createLongList } from '../../runtime/long-list.ts';
import { createAgencyChips } from './agency-chips.ts';
import { actionButton, createEntryRow, type EntryCommands } from './entry-row.ts';
import { createFinishNotice } from './finish-notice.ts';
import { createJobActions, type QueueSection } from './job-actions.ts';
import { createPauseControl } from './pause-control.ts';
import { createPlannedList } from './planned-list.ts';
import { failedEntry, isUsable, plannedEntry, type QueueListEntry, queueItemKey, waitingEntry } from './queue-entry.ts';
import { createQueueReader, type QueueReading } from './queue-reader.ts';
import { createSettingsDialog } from './settings-dialog.ts';
import { capAtSix } from './six-rows.ts';
import { createTransferRates } from './transfer-rate.ts';
import { createTransferRow, progressOf, type Transfer } from './transfer-row.ts';
import { createUploadHistory } from './upload-history.ts';
import { createUploadPreflight } from './upload-preflight.ts';
import { SETTINGS_KEY } from './upload-settings.ts';

declare module '../../runtime/context.ts' {
  interface WorkspaceExtensions {
    /** Draws the upload queue anew, shown or not. */
    refreshFerlaneUploadQueue?: () => Promise<void>;
    /** Looks again which agencies of the shown asset are locked by uploads. */
    refreshFerlaneUploadLocks?: () => Promise<void>;
  }
}

const PAGE = 'upload-queue';
const REFRESH_MS = 1500;
/** Of a queue with tens of thousands of files each reading takes a while: most of the time stays for the user. */
const REST_FACTOR = 5;
const ROW_HEIGHT = 44;
const SECTIONS: readonly QueueSection[] = ['waiting', 'planned', 'failed'];

/** The page on which the user watches and steers the uploads. */
export function initialize(context: WorkspaceContext): void {
  const { bindings } = context;
  // Windows without a workspace or a page registry, and the popped-out inspector, get no page and
  // therefore no timer or listeners either.
  if (bindings.workspace && bindings.appPages && !bindings.inspectorPopout) createPage(context);
}

function createPage(context: WorkspaceContext): void {
  const { api, bindings, extensions } = context;
  // Each drawing puts new arrays in here, which is why the job actions get a function that looks
  // them up and not the arrays themselves.
  const entries: Record<QueueSection, QueueListEntry[]> = { waiting: [], planned: [], failed: [] };
  const rates = createTransferRates();
  const readQueue = createQueueReader(api);
  let latestRefresh = 0;
  // Starts as an empty reading, so the page can be drawn before the queue has answered.
  let lastRead: QueueReading = { jobs: [], withoutJob: [], finishedCount: 0 };
  let restUntil = 0;
  // A count and not a flag, because refreshes asked for by the user may overlap and the first to
  // end must not hide the others.
  let readings = 0;

  // What becomes known of files and agencies changes only how the last reading is shown.
  const redraw = coalesced(() => {
    // The page is declared further down, so this callback must not run before createPage has got
    // that far.
    if (!page.hidden) draw(lastRead);
  }, 100);
  const chips = createAgencyChips(context, redraw);
  const preflight = createUploadPreflight(context, redraw);
  const history = createUploadHistory(context, () => void refresh());
  const settingsDialog = createSettingsDialog(context, () => void refresh());
  const pause = createPauseControl(context, () => void refresh());
  const actions = createJobActions(context, { entriesOf: (section) => entries[section], refresh });

  const commands: EntryCommands = {
    remove: actions.remove,
    retry: actions.retry,
    // The repeated check reports through redraw as well; the call here shows the entry's changed
    // state without waiting for that.
    checkAgain(entry) {
      preflight.repeat(entry);
      redraw();
    },
  };

  const transfers = createSection('transfers', ui('Now transferring'), 'transfers-title');
  const waiting = createSection('waiting', ui('Waiting'), 'waiting-title');
  const planned = createSection('planned', ui('Planned'), 'planned-title');
  const failed = createSection('failed', ui('Failed uploads'), 'failed-title');
  const previous = createSection('previous', ui('Previous uploads'), 'previous-title');

  const transferList = element('ul', { className: 'upload-list' });
  const drawTransfers = createKeyedRows<Transfer>(createTransferRow);
  const waitingList = element('div', { className: 'upload-list' });
  const plannedList = element('div', { className: 'upload-list' });
  const failedList = element('div', { className: 'upload-list' });
  const drawWaiting = createLongList<QueueListEntry>(waitingList, {
    createRow: () => createEntryRow('waiting', commands),
    rowHeight: ROW_HEIGHT,
    root: waitingList,
  });
  const drawFailed = createLongList<QueueListEntry>(failedList, {
    createRow: () => createEntryRow('failed', commands),
    rowHeight: ROW_HEIGHT,
  });
  // Counts drawn files, because entries.planned has one entry per agency: a file planned for three
  // agencies is three entries but one row.
  const capPlanned = () => capAtSix(plannedList, '.planned-file', plannedList.querySelectorAll('.planned-file').length);
  const capWaiting = () => capAtSix(waitingList, '.upload-row', entries.waiting.length);
  // The prefix keeps batch keys apart from the section names, which are asked of the same isBusy
  // in draw.
  const drawPlanned = createPlannedList(
    plannedList,
    { ...actions, checkAgain: commands.checkAgain, isBusy: (key) => actions.isBusy(`batch:${key}`) },
    capPlanned,
  );

  const removeAll = (section: QueueSection) =>
    quietButton(ui('Remove all'), (button) => actions.removeAll(section, button));
  const uploadAllNow = quietButton(ui('Upload now - all'), (button) => actions.uploadAllNow(button));
  // Also read by draw, which hides these buttons when their section is empty and disables them
  // while an action on it runs.
  const sectionButtons: Record<QueueSection, HTMLButtonElement[]> = {
    waiting: [removeAll('waiting')],
    planned: [uploadAllNow, removeAll('planned')],
    failed: [quietButton(ui('Retry all'), actions.retryAll), removeAll('failed')],
  };
  waiting.header.append(...sectionButtons.waiting);
  planned.header.append(...sectionButtons.planned);
  failed.header.append(...sectionButtons.failed);
  // Added before the section has any content, so the note stays between the heading and whatever
  // show appends later.
  transfers.section.append(pause.note);

  const settingsButton = element(
    'button',
    { type: 'button', className: 'button', onclick: () => void settingsDialog.open() },
    ui('Upload settings'),
  );
  const page = element(
    'section',
    { className: 'app-page upload-queue', id: 'upload-queue-page', 'aria-label': ui('Upload queue'), hidden: true },
    element(
      'header',
      { className: 'page-head' },
      element('span', { className: 'section-caption' }, ui('DELIVERY SETTINGS')),
      element('h1', {}, ui('Upload queue')),
      element('div', { className: 'upload-controls' }, pause.button, settingsButton),
      chips.list,
    ),
    transfers.section,
    element('div', { className: 'upload-pair' }, waiting.section, planned.section),
    failed.section,
    previous.section,
  );
  // Has to be set before loadControls runs, or a pause found at the start would not mark the page.
  pause.page = page;
  previous.section.append(...history.elements);
  bindings.workspace.append(page);
  bindings.appPages[PAGE] = page;
  // Gives each list section its empty text and count before the first answer arrives.
  draw(lastRead);

  // May run several times at once. Each call takes a number, and only the newest may change the
  // page, whatever the order in which the answers come.
  async function refresh(): Promise<void> {
    latestRefresh += 1;
    const own = latestRefresh;
    const started = performance.now();
    readings += 1;
    try {
      const reading = await readQueue();
      // The history is read now but drawn later through the returned function, so an overtaken
      // refresh leaves the old history in place too.
      const drawHistory = await history.read(reading.finishedCount);
      // If refresh 3 starts while 2 still waits, latestRefresh is 3 and number 2 ends here without
      // drawing; the finally block still counts it off.
      if (own !== latestRefresh) return;
      lastRead = reading;
      draw(reading);
      drawHistory?.();
    } catch (error) {
      console.warn('Unable to load upload queue:', error);
      // An overtaken refresh that fails leaves just the log entry, so it cannot cover the result
      // of a newer one. The last good reading is kept for later redraws.
      if (own === latestRefresh) waiting.show(emptyText(ui('Could not load delivery statuses.')));
    } finally {
      readings -= 1;
      const now = performance.now();
      // The rest grows with the reading: one of 400 ms holds automatic refreshes back for 2000 ms,
      // one of 100 ms for 500 ms. A direct call of refresh does not look at it.
      restUntil = now + (now - started) * REST_FACTOR;
    }
  }

  /** A reading that takes longer than the interval is not overtaken by the next one: nothing would ever be shown. */
  const refreshIfShown = () => {
    // A skipped attempt is not queued; the next tick of the timer tries again.
    if (!page.hidden && readings === 0 && performance.now() >= restUntil) void refresh();
  };

  // Makes no request for the queue and can be repeated with the same reading. The helpers are
  // synced first, since the verdicts and connection states asked for below come from them.
  function draw({ jobs, withoutJob, finishedCount }: QueueReading): void {
    const inStage = (stage: ListedUploadJob['stage']) => jobs.filter((job) => job.stage === stage);
    const [uploading, waitingJobs, plannedJobs] = [inStage('uploading'), inStage('waiting'), inStage('planned')];
    // Failed jobs are left out, as failedEntry takes no verdict.
    preflight.sync([...uploading, ...waitingJobs, ...withoutJob, ...plannedJobs]);
    chips.sync(jobs);
    const canTransfer = (job: ListedUploadJob) =>
      preflight.verdictOf(job)?.state === 'ok' && isUsable(job.agency, chips.stateOf(job.agency));

    const running = uploading.filter(canTransfer);
    // A job in the uploading stage whose file or agency is not known to be ready is listed as
    // waiting. Of three uploading jobs, one with a lost connection leaves two transfers and
    // appears in the waiting list with the reason as its status.
    const held = jobs.filter((job) => job.stage === 'waiting' || (job.stage === 'uploading' && !canTransfer(job)));
    const asWaiting = (job: ListedUploadJob | UploadQueueItem) =>
      waitingEntry(job, preflight.verdictOf(job), chips.stateOf(job.agency));
    // Sorted after the conversion, so jobs and items without a job fall into one common order
    // under the current settings.
    entries.waiting = sortWaitingUploadJobs([...held, ...withoutJob].map(asWaiting), settingsDialog.settings());
    entries.planned = plannedJobs.map((job) => plannedEntry(job, preflight.verdictOf(job)));
    // Dismissed jobs are still in the reading but are kept out of the list and its count.
    entries.failed = inStage('failed')
      .filter((job) => !actions.isDismissed(job))
      .map(failedEntry);

    showTransfers(running);
    setText(waiting.count, ui`${entries.waiting.length} in queue`);
    setText(planned.count, ui`${entries.planned.length} scheduled`);
    setText(failed.count, ui`${entries.failed.length} failed`);
    failed.count.classList.toggle('error', entries.failed.length > 0);
    setText(previous.count, ui`${finishedCount} recorded`);
    for (const section of SECTIONS) {
      for (const button of sectionButtons[section]) {
        button.hidden = entries[section].length === 0;
        button.disabled = actions.isBusy(section);
      }
    }
    // The list is drawn even when the empty text takes its place: the empty map clears its old
    // rows before it is shown again.
    waiting.show(entries.waiting.length > 0 ? waitingList : emptyText(ui('No assets are waiting to upload.')));
    drawWaiting(byKey(entries.waiting));
    capWaiting();
    planned.show(entries.planned.length > 0 ? plannedList : emptyText(ui('No uploads are planned.')));
    drawPlanned(entries.planned);
    // Must follow the drawing, as it counts the file rows that are now in the list.
    capPlanned();
    failed.show(entries.failed.length > 0 ? failedList : emptyText(ui('No uploads have failed.')));
    drawFailed(byKey(entries.failed));
  }

  // Rates live on between drawings, so those of jobs that no longer run are dropped first.
  function showTransfers(running: readonly ListedUploadJob[]): void {
    rates.keepOnly(running.map(({ id }) => id));
    const rows = running.map((job): [string, Transfer] => {
      const { sent, total } = progressOf(job);
      const verdict = preflight.verdictOf(job);
      // Metadata counts as ready unless an ok verdict says otherwise. Running jobs have passed
      // canTransfer, so their verdict is ok and its own flag decides.
      const metadataReady = verdict?.state !== 'ok' || verdict.metadataReady;
      return [String(job.id), { job, metadataReady, ...rates.rateOf(job.id, sent, total) }];
    });
    setText(transfers.count, running.length === 1 ? ui('1 active transfer') : ui`${running.length} active transfers`);
    drawTransfers(transferList, new Map(rows));
    transfers.show(
      running.length > 0
        ? transferList
        : emptyText(ui('No active transfer. Files will appear here while they are being sent.')),
    );
  }

  extensions.refreshFerlaneUploadQueue = refresh;
  setInterval(refreshIfShown, REFRESH_MS);
  // The page opens with the same click.
  document.querySelector(`.sidebar-page-link[data-page="${PAGE}"]`)?.addEventListener('click', () =>
    requestAnimationFrame(() => {
      // The history is told to forget before the reading starts, so that this refresh already
      // reads it anew. It calls refresh directly and thus shows the page without waiting for the
      // rest period to end.
      history.forget();
      void refresh();
    }),
  );
  // Bundles bursts of updates, and one that falls into the rest period is made up for by the
  // timer.
  const news = coalesced(refreshIfShown, 250);
  api.onUploadsUpdated(news);
  // The look for the end of uploads goes on while the page is hidden; only the refresh that may
  // follow depends on its being shown.
  const lookForEnd = createFinishNotice(context, settingsDialog.settings, async () => {
    if (!page.hidden) await refresh();
  });
  api.onUploadsUpdated(
    coalesced(() => lookForEnd().catch((error) => console.warn('Unable to look for the end of uploads:', error)), 1000),
  );
  // An event without a payload gets the default with an empty agency and ends at the first check.
  api.onAgencyConnectionStatus(({ agency, result } = { agency: '', result: { state: 'checking' } }) => {
    if (!agency || !result) return;
    chips.note(agency, result);
    news();
  });
  window.addEventListener('ferlane:agency-credentials-updated', (event) => {
    // The detail of a custom event can be null, and such an event names no agency and changes
    // nothing.
    const { agency } = (event as CustomEvent<{ agency?: string } | null>).detail ?? {};
    if (!agency) return;
    chips.note(agency, null);
    news();
  });
  // A new window size can change the height of the rows, so both caps are worked out again without
  // a new drawing.
  window.addEventListener('resize', () => {
    capWaiting();
    capPlanned();
  });
  void loadControls();

  // One after the other: if the pause state cannot be read, the settings are not applied either
  // and the warning covers both. The timer runs regardless of the outcome.
  async function loadControls(): Promise<void> {
    try {
      await pause.load();
      settingsDialog.apply(await api.getAppPreference(SETTINGS_KEY));
      // Comes after the settings are applied, so the waiting list is sorted by them; a hidden page
      // is left for later.
      refreshIfShown();
    } catch (error) {
      console.warn('Unable to load upload controls:', error);
    }
  }
}

function createSection(className: string, title: string, id: string) {
  const count = element('span', { className: 'upload-count' });
  const header = element('header', {}, element('h2', { id }, title), count);
  const section = element('section', { className: `upload-section ${className}`, 'aria-labelledby': id }, header);
  // Null until the first show, which appends; afterwards the new content replaces the old at the
  // same place.
  let content: HTMLElement | null = null;
  return {
    section,
    header,
    count,
    /** Takes the place of what was shown. */
    show(next: HTMLElement): void {
      // A new element with the empty text is made at each drawing, so identity alone would not
      // recognise it. Comparing the text leaves the old paragraph in place when an empty section
      // is drawn again.
      if (next === content || (next.className === 'upload-empty' && next.textContent === content?.textContent)) return;
      if (content) content.replaceWith(next);
      else section.append(next);
      content = next;
    },
  };
}

const emptyText = (text: string) => element('p', { className: 'upload-empty' }, text);

function quietButton(label: string, onclick: (button: HTMLButtonElement) => void): HTMLButtonElement {
  const button = actionButton('button quiet', label, onclick);
  // Hidden until draw finds entries for the section.
  button.hidden = true;
  return button;
}

/**
 * The job id is the key where there is one. Items without a job use path and agency, joined by a
 * zero character, so such a key can never equal a plain number.
 */
const byKey = (entries: readonly QueueListEntry[]) =>
  new Map(entries.map((entry) => [entry.id === undefined ? queueItemKey(entry) : String(entry.id), entry]));
