/*
 * Builds the list rows for waiting and failed uploads, and the small elements they are put
 * together from. A row is one lasting element with an update method: each update compares the item
 * with what was drawn last and replaces the children only when something differs. The buttons keep
 * the entry they were built with and hand it to the commands of the caller, mostly together with
 * themselves, so that the command can disable the button that was pressed.
 */
import { ui } from '../../../shared/ui.ts';
import { element } from '../../runtime/elements.ts';
import type { Row } from '../../runtime/keyed-rows.ts';
import { folderOf, joined, mediaName, uploadSize } from './entry-texts.ts';
import { type QueueListEntry, statusLook } from './queue-entry.ts';

/** What the buttons of a row do. The row's own button is disabled while its action runs. */
export interface EntryCommands {
  remove(entry: QueueListEntry, button: HTMLButtonElement): void;
  retry(entry: QueueListEntry, button: HTMLButtonElement): void;
  checkAgain(entry: QueueListEntry): void;
}

/** A row that is built anew only when its item has changed, or the language of its dates: focus and hover stay. */
export function createBuiltRow<Item>(row: HTMLElement, build: (item: Item) => (Node | string | false)[]): Row<Item> {
  // The JSON of what was drawn last. No JSON of an array is empty, so the first update builds in
  // any case.
  let drawn = '';
  return {
    element: row,
    update(item) {
      // Compared by value: a new object with equal fields leaves the row alone. Fields that are
      // undefined do not get into the JSON, so they do not count as a change.
      const content = JSON.stringify([document.documentElement.lang, item]);
      if (content === drawn) return;
      drawn = content;
      // A part whose condition failed is false, and replaceChildren would show it as the word
      // "false".
      row.replaceChildren(...build(item).filter((child) => child !== false));
    },
  };
}

export const fileName = (name: string): HTMLElement =>
  element('b', { className: 'upload-name', title: name, translate: 'no' }, name);

/** The user's own names stand in elements of their own between the facts. */
export function facts(...parts: (HTMLElement | string)[]): HTMLElement {
  // Empty texts go before the separators are set, so that an unknown size leaves no dot behind:
  // "A", "" and "B" become "A · B".
  const given = parts.filter((part) => typeof part !== 'string' || part !== '');
  return element(
    'span',
    { className: 'upload-facts' },
    ...given.flatMap((part, index) => (index > 0 ? [' · ', part] : [part])),
  );
}

export const own = (text: string): HTMLElement => element('span', { translate: 'no' }, text);

export function textButton(
  label: string,
  onclick: (button: HTMLButtonElement) => void,
  className = '',
): HTMLButtonElement {
  return actionButton(`text-button ${className}`.trim(), label, onclick);
}

export function actionButton(
  className: string,
  label: string,
  onclick: (button: HTMLButtonElement) => void,
): HTMLButtonElement {
  const button = element('button', { type: 'button', className }, label);
  // The button hands itself over, since the caller has no other hold on it to disable it or to
  // give the focus back.
  button.addEventListener('click', () => onclick(button));
  return button;
}

export function statusLabel({ status, preflightReason = '' }: QueueListEntry): HTMLElement {
  const className = `upload-status ${statusLook(status)}`.trim();
  return element('span', { className, title: preflightReason }, status);
}

/** One line of Waiting or Failed. */
export function createEntryRow(section: 'waiting' | 'failed', commands: EntryCommands): Row<QueueListEntry> {
  return createBuiltRow(element('li', { className: 'upload-row' }), (entry) => {
    const { filename, agency, sourcePath, fileSizeBytes, preflightBlocked = false } = entry;
    // "Uploaded anyway" would contradict a failure.
    const warning = section === 'waiting' ? entry.metadataWarning : null;
    // Empty when all three are missing, and then neither the separator nor the note is drawn
    // below.
    const note = joined(entry.note, entry.preflightReason, warning);
    const about = facts(own(agency), own(folderOf(sourcePath)), mediaName(entry), uploadSize(fileSizeBytes));
    const remove = textButton(ui('Remove'), (button) => commands.remove(entry, button), 'upload-remove');
    // The visible text is the same in each row, so the label names the file, the agency and the
    // section for a screen reader.
    remove.setAttribute(
      'aria-label',
      section === 'waiting'
        ? ui`Remove ${filename} from ${agency} waiting`
        : ui`Remove ${filename} from ${agency} failed`,
    );
    const actions = element(
      'span',
      { className: 'upload-actions' },
      preflightBlocked && textButton(ui('Retry check'), () => commands.checkAgain(entry)),
      section === 'failed' && actionButton('button', ui('Retry'), (button) => commands.retry(entry, button)),
      remove,
    );
    return [
      fileName(filename),
      element(
        'p',
        { className: 'upload-notes' },
        about,
        note !== '' && element('span', { className: 'upload-joint' }, ' · '),
        note !== '' && element('span', { className: 'upload-note', title: note }, note),
      ),
      statusLabel(entry),
      actions,
    ];
  });
}
