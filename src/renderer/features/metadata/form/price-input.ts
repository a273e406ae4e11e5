import { element } from '../../../runtime/elements.ts';

const DIGIT = /^\d$/;
/** One more digit, and the comma that was typed separates thousands. */
const ALMOST_THOUSANDS = /^\d{1,3}\.\d\d$/;

/** A field for an amount of money. It understands the commas that the browser would leave out: 89,5 is not 895. */
export function priceInput(more: { id?: string; placeholder: string }): HTMLInputElement {
  const input = element('input', { type: 'number', min: '0', step: '0.01', inputMode: 'decimal', ...more });
  /** Nothing but digits has been typed since the comma. */
  let followsComma = false;

  for (const start of ['focus', 'pointerdown']) {
    input.addEventListener(start, () => {
      followsComma = false;
    });
  }
  input.addEventListener('keydown', ({ key }) => {
    followsComma = key === ',' || (followsComma && DIGIT.test(key));
  });
  input.addEventListener('beforeinput', (event) => {
    const data = event.data ?? '';
    const completesThousands = followsComma && DIGIT.test(data) && ALMOST_THOUSANDS.test(input.value);
    if (!completesThousands && !data.includes(',')) return;
    event.preventDefault();
    if (completesThousands) input.select();
    insert(completesThousands ? input.value.replace('.', '') + data : withPoint(data));
  });
  return input;
}

function withPoint(amount: string): string {
  const separatesThousands = /,\d{3}(?!\d)/.test(amount);
  return separatesThousands ? amount.replaceAll(',', '') : amount.replaceAll('.', '').replace(',', '.');
}

/** As if typed: the field reports its change when it is left, and Ctrl+Z takes it back. */
function insert(text: string): void {
  document.execCommand('insertText', false, text);
}
