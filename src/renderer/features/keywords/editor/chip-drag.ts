import { textOfChip } from './chip-analytics.ts';

/** A shorter way is a click. */
const DRAG_PX = 12;

interface Drag {
  keyword: string;
  pointer: number;
  x: number;
  y: number;
  hasStarted: boolean;
}

/** Lets the user drag the chips of a host onto each other. Chips are told by their words: they may be drawn anew meanwhile. */
export function watchChipDrags(
  host: HTMLElement,
  drop: (dragged: string, target: string, isAfter: boolean) => void,
): void {
  let drag: Drag | null = null;

  const chips = () => [...host.querySelectorAll<HTMLElement>('.keyword')];
  const chipAt = ({ clientX, clientY }: PointerEvent) => {
    const chip = document.elementFromPoint(clientX, clientY)?.closest<HTMLElement>('.keyword');
    return chip && host.contains(chip) ? chip : null;
  };

  function mark(over: HTMLElement | null = null, isAfter = false): void {
    for (const chip of chips()) {
      chip.classList.toggle('is-dragging', drag?.hasStarted === true && textOfChip(chip) === drag.keyword);
      chip.classList.toggle('drop-before', chip === over && !isAfter);
      chip.classList.toggle('drop-after', chip === over && isAfter);
    }
  }

  host.addEventListener('pointerdown', (event) => {
    const { target, button, isPrimary, pointerId, clientX, clientY } = event;
    const chip = target instanceof Element && !target.closest('button') ? target.closest('.keyword') : null;
    if (!chip || button !== 0 || !isPrimary) return;
    drag = { keyword: textOfChip(chip), pointer: pointerId, x: clientX, y: clientY, hasStarted: false };
  });
  document.addEventListener('pointermove', (event) => {
    if (drag?.pointer !== event.pointerId) return;
    drag.hasStarted ||= Math.hypot(event.clientX - drag.x, event.clientY - drag.y) >= DRAG_PX;
    if (!drag.hasStarted) return;
    event.preventDefault();
    getSelection()?.removeAllRanges();
    const over = chipAt(event);
    mark(over, over !== null && dropAfterTarget(over.getBoundingClientRect(), event));
  });
  document.addEventListener('pointerup', (event) => {
    if (drag?.pointer !== event.pointerId) return;
    const { keyword, hasStarted } = drag;
    drag = null;
    if (!hasStarted) return;
    mark();
    ignoreNextClick();
    const over = chipAt(event);
    if (over) drop(keyword, textOfChip(over), dropAfterTarget(over.getBoundingClientRect(), event));
  });
  document.addEventListener('pointercancel', ({ pointerId }) => {
    if (drag?.pointer !== pointerId) return;
    drag = null;
    mark();
  });
}

/** The side on which the pointer is farther from the middle decides. */
export function dropAfterTarget(
  box: Pick<DOMRect, 'left' | 'top' | 'width' | 'height'>,
  { clientX, clientY }: Pick<PointerEvent, 'clientX' | 'clientY'>,
): boolean {
  const across = (clientX - box.left - box.width / 2) / Math.max(1, box.width / 2);
  const down = (clientY - box.top - box.height / 2) / Math.max(1, box.height / 2);
  return Math.abs(across) >= Math.abs(down) ? across > 0 : down > 0;
}

/** The list with one item moved beside another; null when nothing moves. */
export function movedBeside<T>(list: readonly T[], from: number, to: number, isAfter: boolean): T[] | null {
  const item = list[from];
  if (item === undefined || to < 0 || to >= list.length || from === to) return null;
  const place = to + (isAfter ? 1 : 0);
  const others = list.toSpliced(from, 1);
  return others.toSpliced(place > from ? place - 1 : place, 0, item);
}

/** Letting a chip go is also a click on what lies there. */
function ignoreNextClick(): void {
  const ignore = (event: Event) => {
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  window.addEventListener('click', ignore, { capture: true, once: true });
  // Over another element than the chip there is none.
  setTimeout(() => window.removeEventListener('click', ignore, true));
}
