// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from 'vitest';
import { showConfirmDialog } from './confirm-dialog.ts';

const question = { message: 'Replace <b>12</b> titles?', confirmLabel: 'Continue', cancelLabel: 'Cancel' };
const dialog = () => document.querySelector<HTMLDialogElement>('.app-confirm');
const press = (key: string) => document.body.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));

afterEach(() => dialog()?.close());

test.each([
  ['.app-confirm-ok', true],
  ['.app-confirm-cancel', false],
  [null, false],
])('%s answers %s', async (button, answer) => {
  const asked = showConfirmDialog(question);
  if (button) document.querySelector<HTMLButtonElement>(button)?.click();
  else dialog()?.close();
  expect(await asked).toBe(answer);
  expect(dialog()).toBeNull();
});

test('no shortcut runs while it is open, and its message is plain text', async () => {
  const shortcut = vi.fn();
  document.addEventListener('keydown', shortcut, true);
  const asked = showConfirmDialog(question);
  press('a');
  expect(shortcut).not.toHaveBeenCalled();
  expect(dialog()?.querySelector('p')?.textContent).toBe(question.message);

  dialog()?.close();
  await asked;
  press('a');
  expect(shortcut).toHaveBeenCalledOnce();
});
