import { ui } from '../../shared/ui.ts';
import type { Toasts } from './context.ts';
import { element } from './elements.ts';

const NOTICE_MS = 3_200;
const UNDO_MS = 10_000;
const STEP_MS = 500;
const REPORT_MS = 8_000;
const GAP = 8;

/** The page's short messages. Each is announced and goes by itself. */
export function createToasts(): Toasts & { showStartupReportToast(message: string): void } {
  let removeUndoToast = () => {};

  const showMoveToast: Toasts['showMoveToast'] = (message, durationMs = NOTICE_MS, variant = '', action) => {
    const toast = element(
      'div',
      { className: `move-toast ${variant}`.trim(), role: 'status', popover: 'manual' },
      message,
    );
    const staysOpen = durationMs === Number.POSITIVE_INFINITY;
    const buttons = [action, staysOpen && { label: ui('Close'), run() {} }].filter((button) => !!button);
    toast.classList.toggle('with-button', buttons.length > 0);
    for (const { label, run } of buttons) {
      const onclick = () => {
        toast.remove();
        run();
      };
      toast.append(element('button', { type: 'button', className: 'button', onclick }, label));
    }
    const older = document.querySelectorAll<HTMLElement>('.move-toast');
    document.body.append(toast);
    // Above a dialog that is open.
    toast.showPopover();
    for (const one of older) raise(one, toast);
    if (!staysOpen) setTimeout(() => toast.remove(), durationMs);
  };

  /** Only the last change can be undone: its toast takes the place of the one before. */
  function showUndoToast(message: string, undo: () => Promise<unknown>, durationMs?: number): void {
    removeUndoToast();
    const button = element('button', { type: 'button', className: 'button', onclick: () => void run() }, ui('Undo'));
    const toast = element('div', { className: 'undo-toast', role: 'status' }, element('span', {}, message), button);
    const forgetKey = onUndoKey(() => button.click());
    const remove = () => {
      forgetKey();
      toast.remove();
    };
    let restMs = durationMs ?? UNDO_MS;
    /** Many photos take longer to be written: the time counts from when the user can see what the change has done. */
    const countDown = () => {
      const isSaving = document.querySelector('.save-progress:not([hidden]) > #save-progress-text') !== null;
      restMs = isSaving && durationMs === undefined ? UNDO_MS : restMs - STEP_MS;
      if (restMs <= 0) remove();
      else timer = setTimeout(countDown, STEP_MS);
    };
    let timer = setTimeout(countDown, STEP_MS);
    removeUndoToast = () => {
      clearTimeout(timer);
      remove();
    };
    document.body.append(toast);

    async function run(): Promise<void> {
      clearTimeout(timer);
      button.disabled = true;
      try {
        await undo();
        remove();
      } catch (error) {
        console.warn('Unable to undo:', error);
        showMoveToast(ui('This could not be undone.'));
        button.disabled = false;
        restMs = durationMs ?? UNDO_MS;
        timer = setTimeout(countDown, STEP_MS);
      }
    }
  }

  return {
    showMoveToast,
    showUndoToast,
    showStartupReportToast: (message) => showMoveToast(message, REPORT_MS, 'insights-startup-toast'),
  };
}

/** Messages that come together stand above each other: all of them can be read. */
function raise(toast: HTMLElement, above: HTMLElement): void {
  toast.style.marginBottom = `${Number.parseFloat(toast.style.marginBottom || '0') + above.offsetHeight + GAP}px`;
}

export const changedNotice = (count: number): string =>
  count === 1 ? ui('Changed 1 asset') : ui`Changed ${count} assets`;

/** The key takes back what was done last: while and once something is typed, it belongs to the text field. */
function onUndoKey(undo: () => void): () => void {
  const listening = new AbortController();
  const { signal } = listening;
  const press = (event: KeyboardEvent) => {
    const isUndo = event.key.toLowerCase() === 'z' && (event.ctrlKey || event.metaKey);
    if (!isUndo || event.shiftKey || event.altKey || document.querySelector('dialog[open]')) return;
    if (document.activeElement?.matches('[data-nav-dirty]')) return;
    event.preventDefault();
    event.stopPropagation();
    undo();
  };
  window.addEventListener('keydown', press, { capture: true, signal });
  window.addEventListener('input', () => listening.abort(), { capture: true, signal });
  return () => listening.abort();
}
