import { ui } from '../../../../shared/ui.ts';
import { element } from '../../../runtime/elements.ts';
import { type FormControl, isBeingTyped } from '../../metadata/form/form-controls.ts';

const MULTIPLE = ui('Multiple values');
/** The choice that stands for differing ones in a list. */
export const MULTIPLE_VALUES = '__multiple_values__';
/** Their empty box says enough. */
const WITHOUT_PILL = new Set(['editorial-input', 'illustration-input', 'ai-generated-input']);

export interface MixedMarks {
  /** Shows that the assets' values of this control differ. */
  control(control: FormControl): void;
  pill(host: Element | null | undefined): void;
  /** Shows a text in place of the asset's own; null stands for differing ones. */
  text(host: HTMLElement | null, text: string | null): void;
  /** Takes every mark back, as if it had never been made. */
  clear(): void;
}

export function createMixedMarks(): MixedMarks {
  let undo: (() => void)[] = [];

  function pill(host: Element | null | undefined, before: Element | null = null): void {
    if (!host || host.querySelector(':scope > .multi-value-indicator')) return;
    const mark = mixedPill();
    host.insertBefore(mark, before);
    undo.push(() => mark.remove());
  }

  function checkbox(control: HTMLInputElement): void {
    Object.assign(control, { checked: false, indeterminate: true });
    undo.push(() => {
      control.indeterminate = false;
    });
    if (!WITHOUT_PILL.has(control.id))
      pill(control.closest('label') ?? control.parentElement, control.nextElementSibling);
  }

  function list(control: HTMLSelectElement): void {
    const option = element('option', { value: MULTIPLE_VALUES, disabled: true }, MULTIPLE);
    control.prepend(option);
    control.value = MULTIPLE_VALUES;
    undo.push(() => option.remove());
  }

  function textField(control: HTMLInputElement | HTMLTextAreaElement): void {
    const { placeholder } = control;
    control.placeholder = MULTIPLE;
    control.dataset.mixed = '';
    if (!isBeingTyped(control)) control.value = '';
    undo.push(() => {
      control.placeholder = placeholder;
      delete control.dataset.mixed;
    });
  }

  return {
    control(control) {
      const settingRow = control.closest('.ai-setting-row') ?? control.parentElement;
      if (control instanceof HTMLSelectElement) list(control);
      else if (control.type === 'checkbox') checkbox(control as HTMLInputElement);
      else if (control.type === 'range') pill(settingRow);
      else if (control.type === 'radio') {
        Object.assign(control, { checked: false });
        pill(settingRow);
      } else textField(control);
    },
    pill: (host) => pill(host),
    text(host, text) {
      if (!host) return;
      const { textContent, title, translate } = host;
      Object.assign(host, { textContent: text ?? MULTIPLE, title: '', translate: text === null || translate });
      undo.push(() => Object.assign(host, { textContent, title, translate }));
    },
    clear() {
      const steps = undo.reverse();
      undo = [];
      for (const step of steps) step();
    },
  };
}

/** Something was typed over differing values and erased again: they stay as they are. */
export function isErasedAgain(control: FormControl): boolean {
  return control.dataset.mixed !== undefined && control.value === '';
}

export function mixedPill(): HTMLElement {
  return element('span', { className: 'multi-value-indicator' }, MULTIPLE);
}
