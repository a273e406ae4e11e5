/*
 * Asks the user to confirm an import in a modal dialog, with a sample of what would be written.
 * The table is turned on its side: files are the columns and CSV fields the rows, so a photograph
 * stands above its own words. The dialog is built anew for each question, and its return value
 * carries the answer to the promise. Nothing is saved here; the caller acts on the answer.
 */
import { ui } from '../../../shared/ui.ts';
import type { WorkspaceContext } from '../../runtime/context.ts';
import { element, ownWords } from '../../runtime/elements.ts';
import type { FolderFile } from '../file-actions/folder-files.ts';
import type { CsvImportConfig } from './config.ts';
import type { CsvColumnMapping, CsvImportMatch } from './csv-records.ts';
import { fieldById } from './fields.ts';

interface Import {
  config: Pick<CsvImportConfig, 'overwrite'>;
  mapping: readonly CsvColumnMapping[];
  /**
   * One entry for each pair of row and file, so a file named by two rows is in it twice.
   */
  matches: readonly CsvImportMatch<FolderFile>[];
  /** What the rows without a file call theirs. */
  unmatched: readonly string[];
}

/**
 * Limits both the files in the table and the names in the warning.
 */
const SHOWN_FILES = 3;
const LONGEST_CELL = 70;
const THUMBNAIL_PX = 480;

/** Shows the first files beside what the CSV says of them. Yes only when the user presses "Import". */
export function confirmCsvImport(
  { api }: Pick<WorkspaceContext, 'api'>,
  { config, mapping, matches, unmatched }: Import,
): Promise<boolean> {
  const shown = matches.slice(0, SHOWN_FILES);
  // Columns that the file lacks have the index -1 and would only give empty rows. The file name
  // already stands in the heading.
  const fields = mapping.filter(({ column, index }) => index >= 0 && column.field !== 'filename');
  // Counts files, not pairs: two rows for one file are two matches but 1 file.
  const files = new Set(matches.map(({ asset }) => asset)).size;

  const dialog = element('dialog', { className: 'csv-preview', 'aria-labelledby': 'csv-preview-title' });
  const table = element(
    'table',
    {},
    element('thead', {}, element('tr', {}, element('td'), ...shown.map(({ asset }) => fileHeading(api, asset)))),
    element(
      'tbody',
      {},
      ...fields.map(({ column }) =>
        element(
          'tr',
          {},
          element('th', { scope: 'row' }, fieldById(column.field)?.label),
          ...shown.map(({ record }) => element('td', { translate: 'no' }, shortened(record.values[column.field]))),
        ),
      ),
    ),
  );
  // The answer becomes the dialog's returnValue, which is read once it has closed.
  const answerButton = (className: string, label: string, answer: string) =>
    element('button', { type: 'button', className, onclick: () => dialog.close(answer) }, label);
  const importButton = answerButton('button primary', ui('Import'), 'yes');
  dialog.append(
    element(
      'header',
      {},
      element('h2', { id: 'csv-preview-title' }, ui('Review CSV import')),
      element('p', {}, summary(files), ...(unmatched.length > 0 ? [' · ', warning(unmatched)] : [])),
      element(
        'p',
        { className: 'csv-preview-mode' },
        config.overwrite === 'fill-empty'
          ? ui('Only empty fields are filled. Existing values are kept.')
          : ui('Values in the CSV replace existing values. Blank cells leave them unchanged.'),
      ),
    ),
    element('div', { className: 'csv-preview-rows' }, table),
    element('div', { className: 'app-confirm-actions' }, answerButton('button', ui('Cancel'), ''), importButton),
  );
  // showModal throws for a dialog that is not in the document, so it is added first.
  document.body.append(dialog);
  dialog.showModal();
  // Cancel comes first in the dialog, so the focus is moved to Import explicitly.
  importButton.focus();
  return new Promise((resolve) => {
    // Escape closes the dialog too, without setting an answer, and so counts as no.
    dialog.addEventListener('close', () => {
      // Without this, closed dialogs would pile up in the page with the same title id.
      dialog.remove();
      resolve(dialog.returnValue === 'yes');
    });
  });
}

/** The photograph, by which the user sees whether the words are its own. */
function fileHeading(api: WorkspaceContext['api'], { name, path }: FolderFile): HTMLElement {
  // Hidden until there is an image to show. The alt text is empty because the file's name follows
  // as text.
  const picture = element('img', { alt: '', hidden: true });
  const show = (url: string | null) => {
    if (url) Object.assign(picture, { src: url, hidden: false });
  };
  // The dialog does not wait for thumbnails. A failed one is ignored, and the heading then shows
  // the name alone.
  api.getThumbnail(path, THUMBNAIL_PX).then(show, () => {});
  return element('th', { scope: 'col' }, picture, element('span', { translate: 'no' }, name || path));
}

const summary = (files: number) => (files === 1 ? ui('1 file will be updated') : ui`${files} files will be updated`);

function warning(names: readonly string[]): HTMLElement {
  const rows = names.length;
  const text = rows === 1 ? ui('1 CSV row has no matching file') : ui`${rows} CSV rows have no matching file`;
  // With 5 names, 3 are shown and “and 2 more” follows; with 3 or fewer nothing is added.
  const more = rows - SHOWN_FILES;
  const shown = ownWords(names.slice(0, SHOWN_FILES).join(', '));
  return element('span', {}, text, ': ', shown, ...(more > 0 ? [' ', ui`and ${more} more`] : []));
}

/**
 * 70 signs stay whole; of 71 the first 70 are kept, with an ellipsis.
 */
const shortened = (text = '') => (text.length > LONGEST_CELL ? `${text.slice(0, LONGEST_CELL)}…` : text);
