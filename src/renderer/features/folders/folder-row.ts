/*
 * A row of the folder tree is built once, and `update` then writes each new state into the same
 * elements. Presses leave through the commands that the caller passes in, and whether a click
 * opens or toggles depends on the subfolders seen by the last `update`. The helpers at the end
 * compare before they write, so a redraw without changes causes few DOM writes. The availability
 * dot stands on its own, so other lists can use it too.
 */
import type { FolderNode } from '../../../shared/records/folder.ts';
import { ui } from '../../../shared/ui.ts';
import { element, icon, ownWords, setText } from '../../runtime/elements.ts';
import type { Row } from '../../runtime/keyed-rows.ts';

/** One folder as the tree shows it now. */
export interface FolderRow {
  folder: FolderNode;
  parentPath: string | undefined;
  depth: number;
  isExpanded: boolean;
  isOpen: boolean;
  isAvailable: boolean;
  isQueued: boolean;
  count: number | undefined;
}

interface FolderRowCommands {
  /** The folder's button was pressed with the keyboard. */
  activate(directory: string): void;
  open(directory: string): void;
  toggle(directory: string): void;
  queue(folder: FolderNode): void;
  remove(directory: string, parentPath: string | undefined): void;
}

/** A row keeps its path and name for life; everything else follows the state. */
export function createFolderRow({ folder, parentPath }: FolderRow, commands: FolderRowCommands): Row<FolderRow> {
  const { name, path } = folder;
  // Set by `update` and read by the click handlers, which therefore need not be replaced when
  // subfolders come or go.
  let hasSubfolders = false;
  const dot = createDot();
  const caret = element('span', { className: 'folder-caret', 'aria-hidden': 'true' });
  const count = element('span', { className: 'folder-count' });
  const button = element(
    'button',
    {
      type: 'button',
      className: 'folder-button',
      title: path,
      translate: 'no',
      dataset: { folderPath: path },
      onclick: ({ detail }) => click(detail),
      // Two quick clicks on the caret toggle once and do not open the folder.
      ondblclick({ target }) {
        if (hasSubfolders && target !== caret) commands.open(path);
      },
    },
    caret,
    ownWords(name, 'folder-name'),
    count,
  );
  const queue = actionButton(icon('bookmark'), () => commands.queue(folder));
  const remove = actionButton('×', () => commands.remove(path, parentPath));
  label(remove, ui('Remove from library'), ui`Remove ${name} from library`);
  const row = element('div', {}, dot.element, button, element('span', { className: 'folder-actions' }, queue, remove));

  // `detail` is 0 for a key press, 1 for a first click and 2 for the second of a pair. A double
  // click on a folder with subfolders thus toggles it once and then opens it through `ondblclick`;
  // without subfolders the first click opens it and the second does nothing.
  function click(clicks: number): void {
    if (clicks === 0) commands.activate(path);
    else if (clicks === 1 && hasSubfolders) commands.toggle(path);
    else if (clicks === 1) commands.open(path);
  }

  return {
    element: row,
    update(now) {
      hasSubfolders = Boolean(now.folder.children?.length);
      // The class stops at `depth-2`, while `--depth` carries the real number: depth 4 gives
      // `depth-2` and 4.
      setClass(row, `folder-row depth-${Math.min(now.depth, 2)}`);
      row.style.setProperty('--depth', String(now.depth));
      dot.update(now.isAvailable);
      button.classList.toggle('selected-folder', now.isOpen);
      setAttribute(button, 'aria-current', now.isOpen && 'true');
      // Without subfolders the attribute is absent, since `false` would announce a closed folder
      // that could be expanded.
      setAttribute(button, 'aria-expanded', hasSubfolders && String(now.isExpanded));
      setText(caret, hasSubfolders ? (now.isExpanded ? '⌄' : '›') : '');
      // A dash means not counted yet, which differs from a counted 0.
      setText(count, now.count === undefined ? '–' : String(now.count));
      queue.classList.toggle('queued', now.isQueued);
      if (now.isQueued) label(queue, ui('Remove from editing queue'), ui`Remove ${name} from editing queue`);
      else label(queue, ui('Add to editing queue'), ui`Add ${name} to editing queue`);
    },
  };
}

/** Says whether a folder can be reached. */
export function createDot() {
  const dot = element('span', { role: 'img' });
  return {
    element: dot,
    update(isAvailable: boolean): void {
      const text = isAvailable ? ui('Folder found') : ui('Folder not found');
      setClass(dot, `availability ${isAvailable ? 'available' : 'unavailable'}`);
      label(dot, text, text);
    },
  };
}

function actionButton(sign: Node | string, run: () => void): HTMLButtonElement {
  const button = element('button', { type: 'button', className: 'icon-btn' }, sign);
  // Keeps the press from bubbling to listeners on the elements around the button.
  button.addEventListener('click', (event) => {
    event.stopPropagation();
    run();
  });
  return button;
}

/**
 * The tooltip can stay short, while the spoken name also says which folder is meant.
 */
function label(place: HTMLElement, title: string, name: string): void {
  if (place.title !== title) place.title = title;
  setAttribute(place, 'aria-label', name);
}

/**
 * Replaces all classes at once, so one that other code adds to the element is gone after the next
 * update.
 */
function setClass(place: Element, names: string): void {
  if (place.className !== names) place.className = names;
}

/**
 * Only `false` removes the attribute; an empty string would still be written.
 */
function setAttribute(place: Element, attribute: string, value: string | false): void {
  if (value === false) place.removeAttribute(attribute);
  else if (place.getAttribute(attribute) !== value) place.setAttribute(attribute, value);
}
