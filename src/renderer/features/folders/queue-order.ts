const DROP_MARKS = ['drop-before', 'drop-after'];

/** Lets the user reorder the queue by dragging its rows, or with Alt and the arrow keys. */
export function connectQueueOrder(
  queue: HTMLElement,
  move: (path: string, target: string, isAfter: boolean) => void,
): void {
  let dragged: HTMLElement | null = null;

  function clearMarks(): void {
    for (const row of queue.querySelectorAll('.queue-row')) row.classList.remove(...DROP_MARKS);
  }

  /** The row below the pointer, when the dragged one can be dropped there. */
  function targetOf({ target }: DragEvent): HTMLElement | null {
    const row = dragged && rowOf(target);
    return row && row !== dragged ? row : null;
  }

  queue.addEventListener('dragstart', (event) => {
    dragged = rowOf(event.target);
    if (!dragged || !event.dataTransfer) return;
    dragged.classList.add('dragging');
    event.dataTransfer.effectAllowed = 'move';
    event.dataTransfer.setData('text/plain', pathOf(dragged));
  });

  queue.addEventListener('dragover', (event) => {
    clearMarks();
    const row = targetOf(event);
    if (!row) return;
    event.preventDefault();
    if (event.dataTransfer) event.dataTransfer.dropEffect = 'move';
    row.classList.add(isBelowMiddle(event, row) ? 'drop-after' : 'drop-before');
  });

  queue.addEventListener('drop', (event) => {
    const row = targetOf(event);
    if (!row || !dragged) return;
    event.preventDefault();
    move(pathOf(dragged), pathOf(row), isBelowMiddle(event, row));
  });

  queue.addEventListener('dragend', () => {
    dragged?.classList.remove('dragging');
    dragged = null;
    clearMarks();
  });

  queue.addEventListener('keydown', (event) => {
    const row = rowOf(event.target);
    if (!row || !event.altKey || (event.key !== 'ArrowUp' && event.key !== 'ArrowDown')) return;
    event.preventDefault();
    const isAfter = event.key === 'ArrowDown';
    const neighbour = rowOf(isAfter ? row.nextElementSibling : row.previousElementSibling);
    if (neighbour) move(pathOf(row), pathOf(neighbour), isAfter);
  });
}

/** Rows of folders only: "To revise" keeps its place. */
const rowOf = (target: EventTarget | null) =>
  target instanceof Element ? target.closest<HTMLElement>('.queue-row[draggable="true"]') : null;

const pathOf = (row: HTMLElement) => row.querySelector<HTMLElement>('[data-working-open]')?.dataset.workingOpen ?? '';

function isBelowMiddle({ clientY }: DragEvent, row: HTMLElement): boolean {
  const { top, height } = row.getBoundingClientRect();
  return clientY >= top + height / 2;
}
