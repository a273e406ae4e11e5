/*
 * Shows the finished uploads in three groups, today, yesterday and the rest, a page at a time, and
 * exports them as CSV. Reading and drawing are kept apart: `read` fetches the count and the
 * current page of each group, then answers one function that draws them together, or null while
 * the finished count, the day and the page's language are as last drawn. Turning a page or calling
 * `forget` clears that memory, `known`; turning also calls `redraw`, which has to lead to another
 * `read`. The export buttons of a day and of a row both end in `exportCsv`.
 */
import type { ListedUploadJob, TimeSpan, UploadJobFilter } from '../../../shared/records/upload.ts';
import { needsCsv } from '../../../shared/rules/words-by-csv.ts';
import { ui } from '../../../shared/ui.ts';
import type { WorkspaceContext } from '../../runtime/context.ts';
import { formatDateAndTime } from '../../runtime/display-dates.ts';
import { element, setText } from '../../runtime/elements.ts';
import { createKeyedRows } from '../../runtime/keyed-rows.ts';
import { createBuiltRow, facts, fileName, own, textButton } from './entry-row.ts';
import { folderOf, mediaName, reasonOf, uploadSize } from './entry-texts.ts';

/**
 * The labels of the page buttons name this number, so they have to change with it.
 */
const PREVIOUS_UPLOAD_PAGE_SIZE = 50;

type Context = Pick<WorkspaceContext, 'api' | 'extensions'>;

interface HistoryGroup {
  label: string;
  empty: string;
  pagesLabel: string;
  /** Which finished jobs belong here on this day. */
  filter(today: Date): UploadJobFilter;
  /** Days whose uploads can be exported. */
  day?: (today: Date) => TimeSpan;
}

/**
 * Midnight in local time, `offset` days away. The Date constructor carries over the ends of
 * months: 1 March with -1 gives the last day of February. Counting days instead of adding 24 hours
 * keeps it at midnight when the clocks change.
 */
const dayFrom = (today: Date, offset: number): Date =>
  new Date(today.getFullYear(), today.getMonth(), today.getDate() + offset);
/**
 * From the start of day `from` to the start of day `before`. On 5 March, `span(today, -1, 1)` runs
 * from 4 March 0:00 to 6 March 0:00, thus over yesterday and today.
 */
const span = (today: Date, from: number, before: number): TimeSpan => ({
  from: dayFrom(today, from).toISOString(),
  before: dayFrom(today, before).toISOString(),
});
const oneDay = (offset: number) => (today: Date) => span(today, offset, offset + 1);
const dayGroup = (label: string, empty: string, pagesLabel: string, offset: number): HistoryGroup => ({
  label,
  empty,
  pagesLabel,
  filter: (today) => ({ finishedWithin: oneDay(offset)(today) }),
  day: oneDay(offset),
});

const GROUPS: HistoryGroup[] = [
  dayGroup(ui('Today'), ui('No uploads today.'), ui('Today upload pages'), 0),
  dayGroup(ui('Yesterday'), ui('No uploads yesterday.'), ui('Yesterday upload pages'), -1),
  {
    label: ui('Other'),
    empty: ui('No uploads other.'),
    pagesLabel: ui('Other upload pages'),
    // Everything outside the two days that the groups above cover, so the three groups together
    // leave no finished job out.
    filter: (today) => ({ finishedOutside: span(today, -1, 1) }),
  },
];

/** The finished uploads by the day on which they finished, a page at a time: years of them stay in the library. */
export function createUploadHistory({ api, extensions }: Context, redraw: () => void) {
  const groups = GROUPS.map((group) => createGroup(group));
  // What the last drawing was made from. Empty means that the next `read` has to fetch again.
  let known = '';

  function createGroup(group: HistoryGroup) {
    let page = 0;
    const list = element('ul');
    const drawRows = createKeyedRows<ListedUploadJob>(() =>
      createHistoryRow((job, button) => void exportCsv(async () => [job], button)),
    );
    const empty = element('p', { className: 'upload-empty' }, group.empty);
    const place = element('span');
    // The finished count does not change by turning, so `known` must be cleared or `read` would
    // answer null. Only the lower end is held here; `read` holds the upper one, as it knows the
    // count.
    const turn = (step: number) => {
      page = Math.max(0, page + step);
      known = '';
      redraw();
    };
    const pageButton = (label: string, step: number) =>
      element('button', { type: 'button', className: 'button quiet', onclick: () => turn(step) }, label);
    const back = pageButton(ui('Previous 50'), -1);
    const on = pageButton(ui('Next 50'), 1);
    const pages = element('nav', { className: 'upload-pages', 'aria-label': group.pagesLabel }, place, back, on);
    const exportButton = element('button', { type: 'button', className: 'button quiet' }, ui('Export CSV'));
    // Takes the whole day, not just the page in sight, and works out the day at the click.
    const readDay = async () =>
      group.day ? api.getUploadJobs({ stages: ['completed'], finishedWithin: group.day(new Date()) }) : [];
    exportButton.addEventListener('click', () => void exportCsv(readDay, exportButton));
    // The group "Other" has no `day` and so shows no export button for the group; its rows can
    // still have their own.
    const header = element('header', {}, element('h3', {}, group.label), group.day && exportButton);
    const section = element('section', { className: 'upload-day' }, header);

    return {
      section,
      async read(today: Date): Promise<() => void> {
        const filter: UploadJobFilter = { stages: ['completed'], ...group.filter(today) };
        const count = await api.countUploadJobs(filter);
        const pageCount = Math.ceil(count / PREVIOUS_UPLOAD_PAGE_SIZE);
        // The list may have become shorter since the page was turned. With 120 jobs the last page
        // is 2; if 90 remain there are two pages, and page 2 becomes 1. With none, `pageCount` is
        // 0 and the page 0.
        page = Math.min(page, Math.max(0, pageCount - 1));
        const offset = page * PREVIOUS_UPLOAD_PAGE_SIZE;
        const jobs =
          count > 0
            ? await api.getUploadJobs({ ...filter, newestFirst: true, limit: PREVIOUS_UPLOAD_PAGE_SIZE, offset })
            : [];
        // Nothing in the page is touched before this runs, so the groups change together and not
        // one by one as their answers come in.
        return () => {
          exportButton.hidden = count === 0 || !extensions.ferlaneBuildPreviousUploadCSVs;
          drawRows(list, new Map(jobs.map((job) => [String(job.id), job])));
          setText(place, ui`Page ${page + 1} of ${pageCount}`);
          back.disabled = page === 0;
          on.disabled = page >= pageCount - 1;
          section.replaceChildren(header, ...(count === 0 ? [empty] : pageCount > 1 ? [list, pages] : [list]));
        };
      },
    };
  }

  // The jobs come through a function, so that reading them falls under the same error message and
  // the button is already disabled meanwhile.
  async function exportCsv(readJobs: () => Promise<ListedUploadJob[]>, button: HTMLButtonElement): Promise<void> {
    const notify = extensions.ferlaneNotify ?? (() => {});
    button.disabled = true;
    try {
      const files = (await extensions.ferlaneBuildPreviousUploadCSVs?.(await readJobs())) ?? [];
      if (files.length === 0) throw new Error(ui('No supported agency CSVs could be prepared from previous uploads.'));
      const answer = await api.exportPreviousUploadCSVs(files);
      if (!answer.ok) {
        // Closing the dialog is no failure: it ends without a word, and `finally` frees the
        // button.
        if (answer.canceled) return;
        throw new Error(answer.error || ui('Export failed.'));
      }
      // One agency may want its photos and its videos apart.
      const agencies = new Set(files.map(({ agency }) => agency)).size;
      notify(
        agencies > 1 ? ui`Exported CSV files in a ZIP for ${agencies} agencies.` : ui('Exported CSV for 1 agency.'),
      );
    } catch (error) {
      notify(ui`Could not export previous uploads: ${reasonOf(error, ui('Export failed.'))}`);
    } finally {
      button.disabled = false;
    }
  }

  return {
    elements: groups.map(({ section }) => section),
    /** Files may have got other names. */
    forget(): void {
      known = '';
    },
    /** Reads what is shown; answers how to draw it, or null when nothing has changed since. */
    async read(finishedCount: number): Promise<(() => void) | null> {
      const today = new Date();
      // Dates are written in the page's language.
      const state = [finishedCount, today.toDateString(), document.documentElement.lang].join();
      if (state === known) return null;
      const drawings = await Promise.all(groups.map((group) => group.read(today)));
      return () => {
        // Remembered at the drawing and not at the reading: if a group fails to load or the
        // drawing is never run, the next `read` tries again.
        known = state;
        for (const draw of drawings) draw();
      };
    },
  };
}

const createHistoryRow = (exportCsv: (job: ListedUploadJob, button: HTMLButtonElement) => void) =>
  createBuiltRow<ListedUploadJob>(element('li', { className: 'upload-row' }), (job) => {
    const { filename, agency, sourcePath, finishedAt, metadataWarning } = job;
    const about = facts(
      own(folderOf(sourcePath)),
      mediaName(job),
      uploadSize(job.fileSizeBytes),
      formatDateAndTime(finishedAt),
      metadataWarning ?? '',
      needsCsv(job) ? ui('The agency takes its words by CSV only') : '',
    );
    return [
      fileName(filename),
      element(
        'p',
        { className: 'upload-notes' },
        about,
        needsCsv(job) && textButton(ui('Export CSV'), (button) => exportCsv(job, button)),
      ),
      element('span', { className: 'upload-agency', title: agency, translate: 'no' }, agency),
      element('span', { className: 'upload-status' }, ui('Uploaded')),
    ];
  });
