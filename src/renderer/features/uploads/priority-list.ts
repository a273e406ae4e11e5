/*
 * Shows the sorting rules for uploads as a fieldset and reads the user's choice back from it. The
 * order of the list elements is itself the stored order: show puts the rows in place, buttons and
 * dragging move them, and chosen reads them from top to bottom. Checkboxes say which rules count,
 * and the single radio button stands for none of them. After each change of order updateEnds has
 * to run, so that the outermost move buttons are disabled.
 */
import type { UploadPriority, UploadSettings } from '../../../shared/records/upload.ts';
import { ui } from '../../../shared/ui.ts';
import { element } from '../../runtime/elements.ts';

/**
 * The record type demands a text for every UploadPriority, and its keys decide which rows are
 * built.
 */
const CRITERIA: Record<UploadPriority, { name: string; line: string; up: string; down: string }> = {
  media: {
    name: ui('Media type'),
    line: ui('Photos before videos'),
    up: ui('Move media type priority up'),
    down: ui('Move media type priority down'),
  },
  agency: {
    name: ui('Agency'),
    line: ui('Use your agency order'),
    up: ui('Move agency priority up'),
    down: ui('Move agency priority down'),
  },
  filesize: {
    name: ui('File size'),
    line: ui('Smallest files first'),
    up: ui('Move file size priority up'),
    down: ui('Move file size priority down'),
  },
};

type PriorityChoice = Pick<UploadSettings, 'priorityOrder' | 'priorityCriteria'> & {
  /** As listed: those that are switched on. */
  agencyOrder: string[];
};

/** Lets the user order the criteria by which uploads start, and the agencies among each other. */
export function createPriorityList() {
  // The only radio of its group here, so a click can switch it on but not off; it goes off when a
  // criterion is ticked and showChoice runs.
  const inserted = element('input', { type: 'radio', name: 'upload-priority' });
  const agencyList = element('ul', { className: 'agency-order', 'aria-label': ui('Agency priority order') });
  const boxes = new Map<UploadPriority, HTMLInputElement>();
  const rows = new Map<UploadPriority, HTMLElement>();
  const criteria = element('ul');
  for (const name of Object.keys(CRITERIA) as UploadPriority[]) {
    const { name: label, line, up, down } = CRITERIA[name];
    const box = element('input', { type: 'checkbox', onchange: () => showChoice() });
    boxes.set(name, box);
    const choice = element('label', { className: 'upload-choice' }, box, described(label, line));
    // The criterion name on the element is what chosen later reads back, so the order needs no
    // second record.
    const item = element('li', { dataset: { criterion: name } });
    item.append(
      element('div', { className: 'priority-row' }, choice, ...moveButtons(item, up, down)),
      ...(name === 'agency' ? [agencyList] : []),
    );
    rows.set(name, item);
  }
  // Setting checked from code fires no change event, so clearing the boxes does not call their
  // handlers, and showChoice must be called here.
  inserted.addEventListener('change', () => {
    for (const box of boxes.values()) box.checked = false;
    showChoice();
  });
  letRowsBeDragged(agencyList);

  function showChoice(): void {
    // Derived from the boxes each time: with none ticked the radio comes on by itself, so
    // unticking the last rule leads back to the inserted order.
    inserted.checked = ![...boxes.values()].some((box) => box.checked);
    agencyList.hidden = !boxes.get('agency')?.checked;
  }

  const fieldset = element(
    'fieldset',
    {},
    element('legend', {}, ui('Upload priority')),
    element(
      'label',
      { className: 'upload-choice' },
      inserted,
      described(ui('Upload as inserted'), ui('Keep the original queue order')),
    ),
    element(
      'p',
      { className: 'priority-help' },
      ui('Select one or more sorting rules. Drag agencies below to set their order.'),
    ),
    criteria,
  );

  return {
    fieldset,
    show({ priorityOrder, priorityCriteria, agencyOrder }: PriorityChoice): void {
      for (const [name, box] of boxes) box.checked = priorityCriteria.includes(name);
      // The existing rows are moved, not rebuilt, and keep their boxes and handlers. A name
      // without a row is dropped by the empty array.
      criteria.replaceChildren(...priorityOrder.flatMap((name) => rows.get(name) ?? []));
      // Agency rows are made anew, since the agencies that are switched on may differ from one
      // call to the next.
      agencyList.replaceChildren(...agencyOrder.map(createAgencyRow));
      for (const list of [criteria, agencyList]) updateEnds(list);
      showChoice();
    },
    // The order covers the unticked criteria as well, so their places survive. With the rows
    // media, agency, filesize and only the first and last ticked, priorityCriteria becomes media,
    // filesize.
    chosen(): PriorityChoice {
      const order = [...criteria.children].map((row) => (row as HTMLElement).dataset.criterion as UploadPriority);
      return {
        priorityOrder: order,
        priorityCriteria: order.filter((name) => boxes.get(name)?.checked),
        agencyOrder: [...agencyList.children].map((row) => (row as HTMLElement).dataset.agency ?? ''),
      };
    },
  };
}

const described = (name: string, line: string) => element('span', {}, name, element('small', {}, line));

function createAgencyRow(agency: string): HTMLElement {
  const row = element('li', { className: 'priority-row', draggable: true, dataset: { agency } });
  row.append(
    element('span', { className: 'drag-grip', 'aria-hidden': 'true' }, '⠿'),
    element('span', { translate: 'no' }, agency),
    ...moveButtons(row, ui`Move ${agency} up`, ui`Move ${agency} down`),
  );
  return row;
}

/** They swap the row with its neighbour, and keep the focus. */
function moveButtons(row: HTMLElement, upLabel: string, downLabel: string): HTMLButtonElement[] {
  // At the end of the list there is no neighbour and the row stays. Moving an element in the
  // document can take the focus from its button, so it is given back at the end.
  const move = (step: 'up' | 'down') => {
    const list = row.parentElement;
    if (step === 'up') row.previousElementSibling?.before(row);
    else row.nextElementSibling?.after(row);
    if (list) updateEnds(list);
    const [up, down] = buttons;
    const pressed = step === 'up' ? up : down;
    // In a list A, B, C, pressing up on B makes it the first row and disables that button; a
    // disabled button cannot hold the focus, so it goes to the down button.
    (pressed?.disabled ? [up, down].find((button) => !button?.disabled) : pressed)?.focus();
  };
  const button = (sign: string, title: string, label: string, step: 'up' | 'down') =>
    element(
      'button',
      {
        type: 'button',
        className: 'icon-btn',
        title,
        'aria-label': label,
        dataset: { step },
        onclick: () => move(step),
      },
      sign,
    );
  const buttons = [button('↑', ui('Move up'), upLabel, 'up'), button('↓', ui('Move down'), downLabel, 'down')];
  return buttons;
}

/**
 * A list with a single row gets both buttons disabled, and an empty one is left alone.
 */
function updateEnds(list: Element): void {
  // Agency rows hold their buttons directly, criterion rows inside a div. Both paths start at the
  // list's own items, so the agency list nested in a criterion is not counted among the criteria.
  const buttons = (step: string) => [
    ...list.querySelectorAll<HTMLButtonElement>(
      `:scope > li > [data-step=${step}], :scope > li > div > [data-step=${step}]`,
    ),
  ];
  const [ups, downs] = [buttons('up'), buttons('down')];
  for (const [index, button] of ups.entries()) button.disabled = index === 0;
  for (const [index, button] of downs.entries()) button.disabled = index === downs.length - 1;
}

/** The dragged row takes its new place while the pointer moves. */
function letRowsBeDragged(list: HTMLElement): void {
  let dragged: HTMLElement | null = null;
  // The target can be a text node when selected text is dragged, and text nodes have no closest.
  const rowAt = ({ target }: Event) =>
    target instanceof Element ? target.closest<HTMLElement>('.priority-row') : null;
  list.addEventListener('dragstart', (event) => {
    dragged = rowAt(event);
    dragged?.classList.add('dragging');
    event.dataTransfer?.setData('text/plain', dragged?.dataset.agency ?? '');
  });
  list.addEventListener('dragover', (event) => {
    const row = rowAt(event);
    // Without a row taken from this list the event is left alone, so things dragged in from
    // elsewhere are not accepted.
    if (!dragged || !row) return;
    // A browser allows a drop only where dragover is cancelled, and this includes the dragged row
    // itself, which usually lies under the pointer after a move.
    event.preventDefault();
    if (row === dragged) return;
    // The middle of the row decides: with top 100 and height 40, a pointer at 110 puts the dragged
    // row before it and one at 130 after it.
    const { top, height } = row.getBoundingClientRect();
    if (event.clientY < top + height / 2) row.before(dragged);
    else row.after(dragged);
  });
  list.addEventListener('drop', (event) => event.preventDefault());
  // Fires after a cancelled drag too; the row then stays where the last dragover put it, so the
  // ends are set in either case.
  list.addEventListener('dragend', () => {
    dragged?.classList.remove('dragging');
    dragged = null;
    updateEnds(list);
  });
}
