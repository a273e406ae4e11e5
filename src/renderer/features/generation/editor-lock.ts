/** Controls of the generation row stay as they are: they belong to all assets. */
const ROW = '.metadata-generate-row';
const CONTROLS = 'input, textarea, select, #keyword-editor button';
const WORD_LISTS = '#keyword-editor, .getty-keywords-approved, .delete-all-keywords';

type Control = HTMLElement & { disabled: boolean };

interface EditorLock {
  /** While an asset is being written by the server, its form can only be read. */
  lock(): void;
  /** Gives every control back the state that it had. */
  unlock(): void;
}

export function createEditorLock(panel: HTMLElement): EditorLock {
  /** The controls that this lock has switched off. */
  const locked = new Set<Control>();

  const show = (isLocked: boolean) => {
    panel.dataset.aiGenerationLocked = String(isLocked);
    // Also for words that are drawn while it is locked.
    for (const list of panel.querySelectorAll<HTMLElement>(WORD_LISTS)) list.inert = isLocked;
  };
  show(false);

  return {
    lock() {
      show(true);
      for (const control of panel.querySelectorAll<Control>(CONTROLS)) {
        if (control.disabled || control.closest(ROW)) continue;
        control.disabled = true;
        locked.add(control);
      }
    },
    unlock() {
      if (panel.dataset.aiGenerationLocked === 'false') return;
      show(false);
      for (const control of locked) control.disabled = false;
      locked.clear();
    },
  };
}
