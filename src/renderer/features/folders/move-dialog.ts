/*
 * Builds one modal dialog, appends it to the page and reuses it for each question. `ask` fills it
 * in and opens it, and the owner then steers it through `setBusy`, `showError` and `close`. The
 * disabled state of the confirm button doubles as the busy flag: while it is set, neither Escape
 * nor a click beside the dialog closes it.
 */
import { ui } from '../../../shared/ui.ts';
import { element, ownWords } from '../../runtime/elements.ts';

const LISTED_FILES = 5;

interface MoveQuestion {
  folderName: string;
  destination: string;
  fileNames: string[];
  /** How many of them the gallery does not show now. */
  hidden: number;
}

interface MoveDialog {
  ask(question: MoveQuestion): void;
  close(): void;
  /** While files are moving, nothing closes the dialog. */
  setBusy(isBusy: boolean): void;
  showError(message: string): void;
}

/** Asks whether to move files. It never closes by itself once the user has agreed. */
export function createMoveDialog(on: { confirm(): void; close(): void }): MoveDialog {
  const heading = element('h2', { id: 'move-title' }, ui('Move assets?'));
  const description = element('p', { id: 'move-description' });
  const destination = element('p', { className: 'move-destination', translate: 'no' });
  const files = element('ul', { className: 'move-files' });
  const warning = element('p', { className: 'move-warning' });
  const error = element('p', { className: 'move-error', role: 'alert', hidden: true });
  const cross = element('button', { type: 'button', className: 'icon-btn', 'aria-label': ui('Cancel move') }, '×');
  const cancel = element('button', { type: 'button', className: 'button' }, ui('Cancel'));
  const confirm = element('button', { type: 'button', className: 'button primary' }, ui('Move assets'));
  const section = element(
    'section',
    { className: 'move-dialog' },
    element('header', {}, element('span', { className: 'section-caption' }, ui('MOVE ASSETS')), cross),
    heading,
    description,
    destination,
    files,
    warning,
    error,
    element('div', { className: 'move-actions' }, cancel, confirm),
  );
  const dialog = element(
    'dialog',
    { className: 'move-confirmation', 'aria-labelledby': heading.id, 'aria-describedby': description.id },
    section,
  );
  document.body.append(dialog);

  // The one way out, for the buttons as for the owner: it also gives the keyboard back to the page
  // and tells the owner. It does not ask whether files are moving, so the owner can close a busy
  // dialog.
  function close(): void {
    window.removeEventListener('keydown', holdKey, true);
    dialog.close();
    on.close();
  }

  function closeUnlessBusy(): void {
    if (!confirm.disabled) close();
  }

  /** The page's shortcuts stay away from an open dialog, and the browser from closing a busy one. */
  function holdKey(event: KeyboardEvent): void {
    event.stopImmediatePropagation();
    if (event.key !== 'Escape') return;
    event.preventDefault();
    closeUnlessBusy();
  }

  cross.addEventListener('click', close);
  cancel.addEventListener('click', close);
  confirm.addEventListener('click', on.confirm);
  // The browser's own closing would skip `close`, leaving the key listener in place and the owner
  // uninformed.
  dialog.addEventListener('cancel', (event) => event.preventDefault());
  dialog.addEventListener('click', ({ target }) => {
    // The section fills the inside, so a click whose target is the dialog itself landed on the
    // backdrop or the edge.
    if (target === dialog) closeUnlessBusy();
  });

  function setBusy(isBusy: boolean): void {
    for (const button of [cross, cancel, confirm]) button.disabled = isBusy;
    section.ariaBusy = String(isBusy);
    // A new attempt takes away the message of the last one.
    if (isBusy) error.hidden = true;
  }

  return {
    ask(question) {
      const { fileNames, folderName, hidden } = question;
      heading.textContent = questionText(fileNames.length, folderName);
      description.textContent = ui('These files will be moved from their current location.');
      destination.textContent = question.destination;
      files.replaceChildren(...fileItems(fileNames));
      warning.textContent = hidden > 0 ? hiddenText(hidden) : '';
      warning.hidden = hidden === 0;
      error.hidden = true;
      // The last move may have closed the dialog while it was busy. This has to come before the
      // focus below, which a disabled button cannot take.
      setBusy(false);
      // A question asked while the dialog is open just replaces its contents.
      if (!dialog.open) dialog.showModal();
      // Adding the same listener again has no effect, so one removal in `close` is enough.
      window.addEventListener('keydown', holdKey, true);
      // Pressing Enter right away thus cancels instead of moving files.
      cancel.focus();
    },
    close,
    setBusy,
    showError(message) {
      error.textContent = message;
      error.hidden = false;
      setBusy(false);
      confirm.focus();
    },
  };
}

const questionText = (count: number, folder: string) =>
  count === 1 ? ui`Move ${count} asset to “${folder}”?` : ui`Move ${count} assets to “${folder}”?`;

const hiddenText = (count: number) =>
  count === 1
    ? ui('1 of them is hidden by the search or the filters.')
    : ui`${count} of them are hidden by the search or the filters.`;

function fileItems(names: string[]): HTMLElement[] {
  const items = names.slice(0, LISTED_FILES).map((name) => element('li', {}, ownWords(name)));
  // With 8 names, 5 are listed and the last line says 3 more; with 5 or fewer this is zero or
  // negative, and there is no such line.
  const more = names.length - LISTED_FILES;
  return more > 0 ? [...items, element('li', {}, ui`and ${more} more`)] : items;
}
