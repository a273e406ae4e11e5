/*
 * Draws the CSV columns as a table whose rows are properties and whose cells, after the row's
 * title, are columns. The table changes no configuration itself: renaming, separating, removing
 * and moving go to the caller's actions, and the caller is expected to call render with the new
 * configuration. render rebuilds the rows from scratch, so it has to carry the keyboard focus over
 * from the old cells to the new ones. The last configuration and the index of the dragged column
 * are shared by the cells.
 */
import { ui } from '../../../shared/ui.ts';
import { element } from '../../runtime/elements.ts';
import type { CsvImportColumn, CsvImportConfig, Separator } from './config.ts';
import { exampleOf } from './example-csv.ts';
import { fieldById } from './fields.ts';
import { labelledOptions, separatorLabels } from './labels.ts';

interface ColumnActions {
  rename(column: CsvImportColumn, header: string): void;
  separate(column: CsvImportColumn, separator: Separator): void;
  remove(column: CsvImportColumn): void;
  /** Nothing happens when `to` is no place in the table. */
  move(from: number, to: number): void;
}

interface ColumnTable {
  node: HTMLTableElement;
  render(config: CsvImportConfig): void;
}

const LONGEST_HEADER = 100;

/** The columns of the user's file side by side, in its order: what each holds, its header, and an example. */
export function createColumnTable(actions: ColumnActions): ColumnTable {
  const node = element('table', { 'aria-label': ui('CSV columns') });
  // The configuration last rendered: header cells read ignoreHeader from it, and a header edit
  // that changes nothing is undone by drawing it again.
  let shown: CsvImportConfig | null = null;
  // Index of the column being dragged, or -1. Drags that did not start on a header cell of this
  // table leave it at -1 and are ignored by dragover and drop.
  let dragged = -1;
  // The browser leaves a column where it is that can be seen in part.
  node.addEventListener('focusin', ({ target }) => {
    // :focus-visible keeps this to focus the browser would mark, as with the Tab key, so an
    // ordinary mouse click does not scroll the table.
    if (!(target instanceof HTMLButtonElement) || !target.matches(':focus-visible')) return;
    target.closest('td')?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
  });

  function render(config: CsvImportConfig): void {
    shown = config;
    // Key and position must be read before replaceChildren, which takes the focused element out of
    // the document.
    const focused = document.activeElement instanceof HTMLElement && node.contains(document.activeElement);
    const key = focused ? (document.activeElement as HTMLElement).dataset.key : undefined;
    const place = focused ? document.activeElement?.closest('td') : null;
    // cellIndex counts the row's title as 0, so the first column is 1.
    const [line, column] = [place?.closest('tr')?.rowIndex ?? -1, place?.cellIndex ?? 0];
    const row = (title: string, cell: (column: CsvImportColumn, index: number) => HTMLElement) =>
      element('tr', {}, element('th', { scope: 'row' }, title), ...config.columns.map(cell));
    node.replaceChildren(
      row(ui('Field'), fieldCell),
      row(ui('Header'), headerCell),
      row(ui('Example'), (column) => element('td', { translate: 'no' }, exampleOf(column, 0))),
      row(ui('Options'), optionsCell),
      row(ui('Remove'), removeCell),
    );
    // A column that is moved with the keyboard can be moved on.
    if (key) node.querySelector<HTMLElement>(`[data-key="${key}"]`)?.focus();
    // Reached with focus lost only when no new element has the old key, as with the remove
    // buttons, which have none.
    if (!focused || node.contains(document.activeElement)) return;
    // Where a column was removed, the next one has taken its place.
    const cells = node.rows[line]?.cells;
    // After the last of three columns is removed, the old cellIndex is 3 and the row has three
    // cells left, so min(3, 2) picks the cell at 2, the new last column.
    cells?.[Math.min(column, cells.length - 1)]?.querySelector<HTMLElement>('button, select')?.focus();
  }

  function headerCell(column: CsvImportColumn, index: number): HTMLElement {
    const byOrder = shown?.ignoreHeader ?? false;
    const name = element(
      'button',
      {
        type: 'button',
        dataset: { key: `header-${column.field}` },
        ...(byOrder ? {} : { translate: 'no', title: ui('Double-click to rename') }),
      },
      byOrder ? ui`Column ${index + 1}` : column.header,
    );
    const grip = element(
      'span',
      { className: 'column-grip', title: ui('Drag to change the order'), 'aria-hidden': 'true' },
      '⋮⋮',
    );
    const cell = element('td', { className: 'column-header', draggable: true }, element('div', {}, grip, name));
    const rename = () => {
      if (!byOrder) editHeader(cell, name, column);
    };
    name.addEventListener('dblclick', rename);
    name.addEventListener('keydown', (event) => {
      // Other keys give undefined here, so they fall through to the renaming keys or are left to
      // the browser.
      const step = { ArrowLeft: -1, ArrowRight: 1 }[event.key];
      if (event.altKey && step) actions.move(index, index + step);
      else if (event.key === 'Enter' || event.key === 'F2') rename();
      else return;
      event.preventDefault();
    });
    connectDragging(cell, index);
    return cell;
  }

  /** Ends once: with Enter, with Escape or by going elsewhere. */
  function editHeader(cell: HTMLElement, name: HTMLElement, column: CsvImportColumn): void {
    const label = fieldById(column.field)?.label ?? '';
    // The input has the same key as the button it replaces, so when Enter or Escape leads to a
    // render, the focus goes to the new header button.
    const input = element('input', {
      value: column.header,
      maxLength: LONGEST_HEADER,
      'aria-label': ui`Header for ${label}`,
      dataset: { key: `header-${column.field}` },
    });
    // Rendering removes the focused input, which can fire blur and call end(true) again. Without
    // this flag Escape could then apply the text it was meant to discard.
    let isEnded = false;
    const end = (isApplied: boolean) => {
      if (isEnded) return;
      isEnded = true;
      const header = input.value.trim();
      // An empty or unchanged header is not reported; drawing the old configuration again puts the
      // button back and makes the cell draggable.
      if (isApplied && header && header !== column.header) actions.rename(column, header);
      else if (shown) render(shown);
    };
    // In a draggable cell, selecting text in the input with the mouse would start a drag instead.
    cell.draggable = false;
    name.replaceWith(input);
    input.focus();
    input.select();
    input.addEventListener('blur', () => end(true));
    input.addEventListener('keydown', (event) => {
      if (event.key !== 'Enter' && event.key !== 'Escape') return;
      event.preventDefault();
      event.stopPropagation();
      end(event.key === 'Enter');
    });
  }

  function connectDragging(cell: HTMLElement, index: number): void {
    const isRightHalf = ({ clientX }: DragEvent) => {
      const { left, width } = cell.getBoundingClientRect();
      return clientX > left + width / 2;
    };
    cell.addEventListener('dragstart', (event) => {
      dragged = index;
      event.dataTransfer?.setData('text/plain', '');
      if (event.dataTransfer) event.dataTransfer.effectAllowed = 'move';
    });
    cell.addEventListener('dragover', (event) => {
      if (dragged < 0) return;
      // Browsers allow a drop only where dragover is cancelled.
      event.preventDefault();
      cell.dataset.drop = isRightHalf(event) ? 'after' : 'before';
    });
    cell.addEventListener('dragleave', () => delete cell.dataset.drop);
    cell.addEventListener('dragend', () => {
      dragged = -1;
      // dragend also comes when a drag is cancelled, so marks are cleared in the whole table here.
      for (const marked of node.querySelectorAll<HTMLElement>('[data-drop]')) delete marked.dataset.drop;
    });
    cell.addEventListener('drop', (event) => {
      if (dragged < 0) return;
      event.preventDefault();
      delete cell.dataset.drop;
      // The target is a gap between columns, counted before the dragged one is taken out. With A B
      // C D, dropping A (0) on the right half of C (2) gives gap 3; as 0 < 3 the final index is 2,
      // and the order becomes B C A D.
      const target = index + (isRightHalf(event) ? 1 : 0);
      const from = dragged;
      // Reset before the move, because a render then removes the dragged cell and its dragend may
      // not arrive.
      dragged = -1;
      actions.move(from, from < target ? target - 1 : target);
    });
  }

  function optionsCell(column: CsvImportColumn): HTMLElement {
    if (!column.separator) return element('td', {}, noteOf(column.field));
    const choice = element(
      'select',
      { 'aria-label': ui('Keyword separator'), dataset: { key: 'separator' } },
      ...labelledOptions(separatorLabels),
    );
    choice.value = column.separator;
    choice.addEventListener('change', () => actions.separate(column, choice.value as Separator));
    return element('td', {}, choice, ui('Split into keywords and remove duplicates'));
  }

  function removeCell(column: CsvImportColumn): HTMLElement {
    const field = fieldById(column.field);
    // A required field gets an empty cell, so the table offers no way to remove it.
    if (!field || field.kind === 'required') return element('td');
    const button = element(
      'button',
      { type: 'button', className: 'text-button', 'aria-label': ui`Remove column ${field.label}` },
      ui('Remove column'),
    );
    button.addEventListener('click', () => actions.remove(column));
    return element('td', {}, button);
  }

  return { node, render };
}

function fieldCell({ field }: CsvImportColumn): HTMLElement {
  const known = fieldById(field);
  const badge = known?.kind === 'required' && element('span', { className: 'badge' }, ui('required'));
  return element('td', {}, element('strong', {}, known?.label), badge && ' ', badge);
}

function noteOf(field: string): string {
  if (fieldById(field)?.kind === 'boolean') return ui('Yes, true, y or 1 means yes');
  if (field === 'filename') return ui('Required. Matched to files in the open folder');
  if (field === 'location') return ui('Or use City, Region and Country columns');
  if (field === 'price') return ui('Must be a number');
  return ui('Blank cells keep the current value');
}
