import { element } from '../../../runtime/elements.ts';
import type { Shown } from './form-fields.ts';

export type FormControl = HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement;

export function controlById(id: string): FormControl | null {
  const control = document.getElementById(id);
  const isControl =
    control instanceof HTMLInputElement ||
    control instanceof HTMLTextAreaElement ||
    control instanceof HTMLSelectElement;
  return isControl ? control : null;
}

export function controlValue(control: FormControl): Shown {
  return isCheckbox(control) ? control.checked : control.value;
}

/** Writes only what differs, so that a text keeps its cursor, its undo steps and the space before the next word. */
export function setValue(control: FormControl, value: Shown): void {
  if (isCheckbox(control)) control.checked = value === true;
  else if (control instanceof HTMLSelectElement) choose(control, String(value));
  else if (control.value.trim() !== String(value).trim()) control.value = String(value);
}

/** A value that is not on offer is offered for as long as it is chosen. */
function choose(select: HTMLSelectElement, value: string): void {
  for (const option of [...select.options]) {
    if (option.dataset.stored !== undefined && option.value !== value) option.remove();
  }
  const isOffered = [...select.options].some((option) => option.value === value);
  if (!isOffered && value) {
    select.append(element('option', { value, translate: 'no', dataset: { stored: '' } }, value));
  }
  select.value = value;
}

function isCheckbox(control: FormControl): control is HTMLInputElement {
  return control instanceof HTMLInputElement && control.type === 'checkbox';
}

/** The user is changing this control right now. */
export function isBeingTyped(control: Element | null): boolean {
  return control instanceof HTMLElement && control === document.activeElement && control.dataset.navDirty !== undefined;
}

/**
 * What was selected whole stays so, an empty field included: what is typed next replaces the text, also
 * when that text came a moment before the first letter.
 */
export function keepSelected(control: FormControl, fill: () => void): void {
  const isText = !(control instanceof HTMLSelectElement) && control === document.activeElement;
  const isWhole = isText && control.selectionStart === 0 && control.selectionEnd === control.value.length;
  fill();
  if (isWhole) control.select();
}
