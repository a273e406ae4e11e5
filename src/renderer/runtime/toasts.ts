import type { Toasts } from './context.ts';
import { element } from './elements.ts';
import { ui } from './text.ts';

const NOTICE_MS = 3_200;
const UNDO_MS = 10_000;
const REPORT_MS = 8_000;

/** The page's short messages. Each is announced and goes by itself. */
export function createToasts(): Toasts & { showStartupReportToast(message: string): void } {
  let removeUndoToast = () => {};

  function showMoveToast(message: string, durationMs = NOTICE_MS, variant = ''): void {
    const toast = element(
      'div',
      { className: `move-toast ${variant}`.trim(), role: 'status', popover: 'manual' },
      message,
    );
    document.body.append(toast);
    // Above a dialog that is open.
    toast.showPopover();
    setTimeout(() => toast.remove(), durationMs);
  }

  /** Only the last change can be undone: its toast takes the place of the one before. */
  function showUndoToast(message: string, undo: () => Promise<unknown>, durationMs = UNDO_MS): void {
    removeUndoToast();
    const button = element('button', { type: 'button', className: 'button', onclick: () => void run() }, ui('Undo'));
    const toast = element('div', { className: 'undo-toast', role: 'status' }, element('span', {}, message), button);
    const remove = () => toast.remove();
    let timer = setTimeout(remove, durationMs);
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
        timer = setTimeout(remove, durationMs);
      }
    }
  }

  return {
    showMoveToast,
    showUndoToast,
    showStartupReportToast: (message) => showMoveToast(message, REPORT_MS, 'insights-startup-toast'),
  };
}
