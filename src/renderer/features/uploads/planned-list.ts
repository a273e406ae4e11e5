/*
 * Draws planned uploads on three levels and keeps them up to date from a flat list of entries.
 * Each call of the returned function groups the entries with batchesOf and hands every batch to
 * its row, whose update passes the files on to theirs, and those pass on the agencies. Clicks go
 * the other way, straight to the commands, with the batch key or the entry they concern. Which
 * files are unfolded is remembered outside the rows, in one set shared by all batches.
 */
import { ui } from '../../../shared/ui.ts';
import { formatDateAndTime } from '../../runtime/display-dates.ts';
import { element, setText } from '../../runtime/elements.ts';
import { createKeyedRows, type Row } from '../../runtime/keyed-rows.ts';
import { createLongList } from '../../runtime/long-list.ts';
import { createBuiltRow, fileName, statusLabel, textButton } from './entry-row.ts';
import { joined, mediaName, uploadSize } from './entry-texts.ts';
import { batchesOf, type PlannedBatch, type PlannedFile } from './planned-batches.ts';
import { type QueueListEntry, queueItemKey } from './queue-entry.ts';

/**
 * Batches are named by key alone, because the buttons of a batch are wired once, while the batch
 * object is built anew with each drawing.
 */
export interface PlannedCommands {
  changeDate(batchKey: string): void;
  uploadBatch(batchKey: string, button: HTMLButtonElement): void;
  removeBatch(batchKey: string, button: HTMLButtonElement): void;
  uploadNow(entry: QueueListEntry, button: HTMLButtonElement): void;
  remove(entry: QueueListEntry, button: HTMLButtonElement): void;
  checkAgain(entry: QueueListEntry): void;
  isBusy(batchKey: string): boolean;
}

/** Draws the planned uploads: batches, in each its files, in each the agencies. `whenResized` follows each opening. */
export function createPlannedList(list: HTMLElement, commands: PlannedCommands, whenResized: () => void) {
  // Holds file keys, which contain the batch key: the same file planned in two batches is opened
  // and closed separately in each.
  const openFiles = new Set<string>();
  const draw = createKeyedRows<PlannedBatch>(({ key }) => createBatch(key, list, openFiles, commands, whenResized));
  return (entries: readonly QueueListEntry[]): void => draw(list, batchesOf(entries));
}

function createBatch(
  key: string,
  root: HTMLElement,
  openFiles: Set<string>,
  commands: PlannedCommands,
  whenResized: () => void,
): Row<PlannedBatch> {
  const time = element('button', {
    type: 'button',
    className: 'planned-time',
    title: ui("Change this batch's upload date"),
    onclick: () => commands.changeDate(key),
  });
  const upload = textButton(ui('Upload batch'), (button) => commands.uploadBatch(key, button));
  const remove = textButton(ui('Remove batch'), (button) => commands.removeBatch(key, button));
  const files = element('div');
  const drawFiles = createLongList<PlannedFile>(files, {
    createRow: (file) => createFile(file, openFiles, commands, whenResized),
    rowHeight: 44,
    root,
  });
  const heading = element('h3', {}, ui('Scheduled'), ' ', time);
  return {
    element: element('section', { className: 'planned-batch' }, element('header', {}, heading, upload, remove), files),
    // Whatever can change between two drawings is set here; the key, and with it the click
    // handlers, stays the same for the life of the row.
    update(batch) {
      const shown = formatDateAndTime(batch.scheduledAt);
      setText(time, shown);
      time.setAttribute('aria-label', ui`Change upload date for this batch, currently ${shown}`);
      // The busy state is read at drawing time, so a change of it becomes visible with the next
      // update.
      for (const button of [upload, remove]) button.disabled = commands.isBusy(key);
      drawFiles(batch.files);
    },
  };
}

function createFile(
  { key }: PlannedFile,
  openFiles: Set<string>,
  commands: PlannedCommands,
  whenResized: () => void,
): Row<PlannedFile> {
  // The entries of one file share its source path and differ by agency, so the first one supplies
  // name, type and size for the whole row. A photo planned for three agencies gives one summary
  // line with three agency names.
  const summary = createBuiltRow<QueueListEntry[]>(element('summary', { className: 'upload-row' }), (entries) => {
    const [first] = entries;
    if (!first) return [];
    const agencies = entries.map(({ agency }) => element('span', {}, agency));
    return [
      fileName(first.filename),
      element('span', { className: 'upload-notes' }, joined(mediaName(first), uploadSize(first.fileSizeBytes))),
      element('span', { className: 'planned-agencies', translate: 'no' }, ...agencies),
    ];
  });
  const agencies = element('ul');
  const drawAgencies = createKeyedRows<QueueListEntry>(() => createAgency(commands));
  const details = element(
    'details',
    { className: 'planned-file', open: openFiles.has(key) },
    summary.element,
    agencies,
  );
  // A row created later for the same key starts open if the set holds that key. The toggle event
  // also fires for an element that is created open; adding its key a second time changes nothing.
  details.addEventListener('toggle', () => {
    if (details.open) openFiles.add(key);
    else openFiles.delete(key);
    whenResized();
  });
  return {
    element: element('li', {}, details),
    update({ entries }) {
      summary.update(entries);
      // The path is the same throughout one file, so here the agency tells the rows apart; of two
      // entries for one agency the later one takes the place in the map.
      drawAgencies(agencies, new Map(entries.map((entry) => [queueItemKey(entry), entry])));
    },
  };
}

/**
 * The buttons are made within the build function, so their handlers hold the very entry that is
 * being drawn and not one from an earlier reading.
 */
const createAgency = (commands: PlannedCommands): Row<QueueListEntry> =>
  createBuiltRow(element('li', { className: 'planned-agency' }), (entry) => {
    const { agency, filename } = entry;
    // Both remarks share one paragraph, which is left out when the joined text is empty.
    const note = joined(entry.preflightReason, entry.metadataWarning);
    const uploadNow = textButton(ui('Upload now'), (button) => commands.uploadNow(entry, button));
    uploadNow.setAttribute('aria-label', ui`Upload ${filename} to ${agency} now`);
    const remove = textButton(ui('Remove'), (button) => commands.remove(entry, button), 'upload-remove');
    remove.setAttribute('aria-label', ui`Remove ${filename} from ${agency} planned uploads`);
    return [
      element('b', { translate: 'no' }, agency),
      note !== '' && element('p', {}, note),
      statusLabel(entry),
      element(
        'span',
        { className: 'upload-actions' },
        entry.preflightBlocked && textButton(ui('Retry check'), () => commands.checkAgain(entry)),
        uploadNow,
        remove,
      ),
    ];
  });
