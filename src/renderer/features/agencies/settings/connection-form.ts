/*
 * Makes the fields, buttons and rows from which the connection cards put their forms together. The
 * makers hold no state and leave reading and checking values to the card that asked for them. Two
 * helpers add behaviour to a finished form: one lets Enter run the test, the other fits the field
 * width to the user name.
 */
import type { TransferProtocol } from '../../../../shared/records/agency.ts';
import { ui } from '../../../../shared/ui.ts';
import { element } from '../../../runtime/elements.ts';

const SMALLEST_FIELD = 220;
const FIELD_EDGES = 40;

/** Explicit TLS starts on the port of plain FTP. */
export const defaultPort = (protocol: string): string => (protocol === 'SFTP' ? '22' : '21');

/**
 * The control sits inside its label, so a click on the caption focuses it without any id. Without
 * a className, trim turns "field " into "field".
 */
export function field(label: string, control: HTMLElement, className = ''): HTMLElement {
  const caption = element('span', { className: 'field-label-text' }, label);
  return element('label', { className: `field ${className}`.trim() }, caption, control);
}

export function usernameInput(value = ''): HTMLInputElement {
  return element('input', { value, autocomplete: 'username', spellcheck: false, required: true });
}

export function passwordInput(placeholder = ''): HTMLInputElement {
  return element('input', { type: 'password', autocomplete: 'new-password', required: true, placeholder });
}

export function serverInput(value = ''): HTMLInputElement {
  return element('input', { value, spellcheck: false, required: true });
}

/**
 * The limits are checked by the browser when the form is submitted; code that reads the value
 * earlier, as a test does, can still meet an empty or out-of-range port.
 */
export function portInput(value: string): HTMLInputElement {
  return element('input', { type: 'number', value, min: '1', max: '65535', step: '1', required: true });
}

export function folderInput(value = ''): HTMLInputElement {
  return element('input', { value, placeholder: ui('e.g. uploads'), autocomplete: 'off', spellcheck: false });
}

export function protocolSelect(chosen: TransferProtocol): HTMLSelectElement {
  const choices: [TransferProtocol, string][] = [
    ['FTPS', ui('FTPS')],
    ['SFTP', ui('SFTP')],
    ['FTP', ui('FTP (unencrypted)')],
  ];
  const options = choices.map(([value, text]) => element('option', { value, selected: value === chosen }, text));
  return element('select', {}, ...options);
}

/** The port with what stands beside it, and the row's buttons. */
export function portField(port: HTMLInputElement, ...beside: HTMLElement[]): HTMLElement {
  return element('div', { className: 'port-field' }, field(ui('Port'), port), ...beside);
}

/**
 * The explicit type matters: a button inside a form submits it by default.
 */
export function actionButton(label: string, onclick: () => void, className = 'button'): HTMLButtonElement {
  return element('button', { type: 'button', className, onclick }, label);
}

/** Enter tests a login that cannot be saved yet: the browser itself does nothing while the form's button rests. */
export function testOnEnter(form: HTMLFormElement, test: HTMLButtonElement, save: HTMLButtonElement): void {
  form.addEventListener('keydown', ({ key, target }) => {
    // Once save is enabled, Enter submits the form by itself, and a click on test as well would
    // start both. While a test has its button disabled, click does nothing.
    if (key === 'Enter' && target instanceof HTMLInputElement && save.disabled) test.click();
  });
}

/**
 * Starts disabled; the card enables it when a test has passed.
 */
export function submitButton(label: string): HTMLButtonElement {
  return element('button', { type: 'submit', className: 'button primary', disabled: true }, label);
}

export function actions(...buttons: HTMLElement[]): HTMLElement {
  return element('div', { className: 'connection-actions' }, ...buttons);
}

/** Makes a form's fields as wide as the user name in them needs; answers how to measure again. */
export function fitCredentialFields(form: HTMLElement, username: HTMLInputElement): () => void {
  const measure = () => {
    // The canvas is never shown and serves to measure text in the input's own font. A text of
    // 200.3 pixels gives 200.3 + 40, rounded up to 241; one of 100 stays at the minimum of 220.
    const pen = document.createElement('canvas').getContext('2d');
    if (!pen) return;
    pen.font = getComputedStyle(username).font;
    const text = username.value || username.placeholder || ui('Contributor username');
    const width = Math.ceil(Math.max(SMALLEST_FIELD, pen.measureText(text).width + FIELD_EDGES));
    form.style.setProperty('--credential-width', `${width}px`);
  };
  // Values set from code fire no input event, so whoever sets the user name that way must call the
  // returned function.
  username.addEventListener('input', measure);
  return measure;
}
