/*
 * Adds a handle at the inspector's left edge and turns drags and keys into a width, which is set
 * as a custom property on the shell. Both ways go through `setWidth`, which keeps the width
 * between the smallest value and the room that sidebar and gallery leave. The width is stored at
 * the end of a drag and after each key that moves the edge, and is read again at the start.
 */
import { ui } from '../../../shared/ui.ts';
import { element } from '../../runtime/elements.ts';

const STORAGE_KEY = 'ferlane.inspectorWidth';
const SMALLEST = 360;
const KEY_STEP = 16;
const USUAL_SIDEBAR = 240;
const WIDE_WINDOW = 1200;

/** Lets the user drag the inspector's left edge, or move it by keys, and remembers the width. */
export function initialize(): void {
  const shell = document.querySelector<HTMLElement>('.app-shell');
  const inspector = shell?.querySelector<HTMLElement>('.inspector');
  if (!shell || !inspector) return;
  const handle = element('div', {
    className: 'inspector-resize-handle',
    role: 'separator',
    tabIndex: 0,
    'aria-orientation': 'vertical',
    'aria-label': ui('Resize metadata sidebar'),
  });
  inspector.prepend(handle);

  const width = () => Math.round(inspector.getBoundingClientRect().width);
  const showWidth = (value: number) => handle.setAttribute('aria-valuenow', String(value));
  // Stores the width as measured, after the limits have been applied, not the one asked for.
  const store = () => localStorage.setItem(STORAGE_KEY, String(width()));

  // For a shell and window of 1400 and a sidebar of 240, the gallery keeps 440 and 720 remain.
  // With 900 the rest would be 270, so the result is raised to 360 and the edge cannot move. The
  // call also updates the limits that the handle announces, and a sidebar that is missing or has
  // no width counts as 240.
  function largest(): number {
    const sidebar = shell?.querySelector('.sidebar')?.getBoundingClientRect().width || USUAL_SIDEBAR;
    const free = (shell?.getBoundingClientRect().width ?? 0) - sidebar - roomForGallery(shell as HTMLElement);
    const value = Math.max(SMALLEST, Math.floor(free));
    handle.setAttribute('aria-valuemin', String(SMALLEST));
    handle.setAttribute('aria-valuemax', String(value));
    return value;
  }

  function setWidth(wanted: number): void {
    const value = Math.max(SMALLEST, Math.min(Math.round(wanted), largest()));
    shell?.style.setProperty('--inspector-width', `${value}px`);
    showWidth(value);
  }

  // With nothing stored, Number(null) gives 0, and an unreadable entry gives NaN. Both leave the
  // custom property unset, and just the announced values are filled in.
  const stored = Number(localStorage.getItem(STORAGE_KEY));
  if (Number.isFinite(stored) && stored > 0) setWidth(stored);
  else {
    largest();
    showWidth(width());
  }

  // Measured from the shell's right edge: with that at 1400 and the pointer at 900, the width
  // becomes 500.
  connectDrag(handle, (pointerX) => setWidth(shell.getBoundingClientRect().right - pointerX), store);
  handle.addEventListener('keydown', (event) => {
    // The handle is on the left edge, so the left arrow widens and the right one narrows. Other
    // keys find no entry and pass on untouched.
    const widths: Partial<Record<string, () => number>> = {
      ArrowLeft: () => width() + KEY_STEP,
      ArrowRight: () => width() - KEY_STEP,
      Home: () => SMALLEST,
      End: largest,
    };
    const wanted = widths[event.key]?.();
    if (wanted === undefined) return;
    event.preventDefault();
    event.stopPropagation();
    setWidth(wanted);
    store();
  });
  window.addEventListener('resize', () => {
    // Hidden, or in a narrow page, it has no width to keep.
    if (!handle.checkVisibility()) return;
    // A width set earlier is fitted to the new room but not stored, so a window made small for a
    // while doesn't overwrite the remembered width.
    if (shell.style.getPropertyValue('--inspector-width')) setWidth(width());
    else showWidth(width());
  });
}

function roomForGallery(shell: HTMLElement): number {
  // A window of exactly 1200 still counts as narrow and gives 390, unless the sidebar is
  // collapsed.
  return shell.classList.contains('sidebar-collapsed') || window.innerWidth > WIDE_WINDOW ? 440 : 390;
}

function connectDrag(handle: HTMLElement, move: (pointerX: number) => void, end: () => void): void {
  // The pointer that drags, or null. While it is set, other pointers can neither start, move nor
  // end a drag.
  let pointer: number | null = null;

  function mark(isDragging: boolean): void {
    handle.classList.toggle('is-dragging', isDragging);
    document.body.classList.toggle('is-resizing-inspector', isDragging);
  }

  function release({ pointerId }: PointerEvent): void {
    if (pointerId !== pointer) return;
    pointer = null;
    mark(false);
    end();
  }

  handle.addEventListener('pointerdown', (event) => {
    if (event.button !== 0 || pointer !== null) return;
    event.preventDefault();
    pointer = event.pointerId;
    // With the capture, moves keep arriving at the handle when the pointer has left its narrow
    // area.
    handle.setPointerCapture(pointer);
    mark(true);
  });
  handle.addEventListener('pointermove', ({ pointerId, clientX }) => {
    if (pointerId === pointer) move(clientX);
  });
  handle.addEventListener('pointerup', release);
  handle.addEventListener('pointercancel', release);
}
