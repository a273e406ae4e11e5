import { element } from '../../../runtime/elements.ts';

interface CopyableField {
  label: string;
  /** The metadata field that the button copies. */
  field: string;
  copyTitle: string;
}

/** A labelled control with a button that copies its value. */
export function copyableField({ label, field, copyTitle }: CopyableField, control: HTMLElement): HTMLLabelElement {
  // The name of the copy button would become part of the control's.
  control.ariaLabel ??= label;
  return element(
    'label',
    { className: 'field copyable-field', 'data-copy-field': field },
    element('span', { className: 'field-label-text' }, label),
    // The first control inside is the one that the label names.
    control,
    copyButton(field, copyTitle),
  );
}

/** The Tab key passes it by, from field to field; the photo's own menu copies the same. */
export function copyButton(field: string, title: string): HTMLButtonElement {
  const className = 'icon-btn field-copy-button';
  return element(
    'button',
    { type: 'button', className, tabIndex: -1, 'data-copy-field-button': field, title, 'aria-label': title },
    '⧉',
  );
}
