import { element } from '../../runtime/elements.ts';

interface CopyableField {
  label: string;
  /** The metadata field that the button copies. */
  field: string;
  copyTitle: string;
}

/** A labelled control with a button that copies its value. */
export function copyableField({ label, field, copyTitle }: CopyableField, control: HTMLElement): HTMLLabelElement {
  return element(
    'label',
    { className: 'field copyable-field', 'data-copy-field': field },
    element('span', { className: 'field-label-text' }, label),
    copyButton(field, copyTitle),
    control,
  );
}

export function copyButton(field: string, title: string): HTMLButtonElement {
  const className = 'icon-btn field-copy-button';
  return element(
    'button',
    { type: 'button', className, 'data-copy-field-button': field, title, 'aria-label': title },
    '⧉',
  );
}
