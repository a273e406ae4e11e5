// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from 'vitest';
import { showConfirmDialog } from './confirm-dialog.ts';

/**
 * The markup in the message lets a test tell plain text from parsed HTML.
 */
const question = { message: 'Replace <b>12</b> titles?', confirmLabel: 'Continue', cancelLabel: 'Cancel' };
const dialog = () => document.querySelector('.app-confirm');
const press = (key: string) => document.body.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));
// Not known to the test's page.
Object.assign(HTMLElement.prototype, { showPopover: () => {} });

// Closes a question that a failed test has left open. The module keeps its queue between tests, so
// the next question would otherwise wait forever.
afterEach(() => void press('Escape'));

// The row without a selector answers with Escape.
test.each([
  ['.app-confirm-ok', true],
  ['.app-confirm-cancel', false],
  ['', false],
])('%s answers %s', async (button, answer) => {
  const asked = showConfirmDialog(question);
  if (button) document.querySelector<HTMLButtonElement>(button)?.click();
  else press('Escape');
  expect(await asked).toBe(answer);
  expect(dialog()).toBeNull();
});

test('no shortcut runs while it is open, and its message is plain text', async () => {
  const shortcut = vi.fn();
  // Listens in the capture phase, as early as a handler on the document can. The dialog's own
  // handler sits on the window, which comes before it.
  document.addEventListener('keydown', shortcut, true);
  const asked = showConfirmDialog(question);
  press('a');
  expect(shortcut).not.toHaveBeenCalled();
  expect(dialog()?.querySelector('p')?.textContent).toBe(question.message);

  press('Escape');
  await asked;
  press('a');
  // One call, from the last key: the Escape that closed the question was held back as well.
  expect(shortcut).toHaveBeenCalledOnce();
});

test('a second question waits for the answer to the first', async () => {
  const asked = [showConfirmDialog(question), showConfirmDialog({ ...question, message: 'And the captions?' })];
  // Both were asked in the same turn, yet one is on the page.
  expect(document.querySelectorAll('.app-confirm')).toHaveLength(1);
  press('Escape');
  // The second question opens in a promise callback after the first answer, not within the key
  // press, so the test has to wait for it.
  await vi.waitFor(() => expect(dialog()?.querySelector('p')?.textContent).toBe('And the captions?'));
  document.querySelector<HTMLButtonElement>('.app-confirm-ok')?.click();
  expect(await Promise.all(asked)).toEqual([false, true]);
});

test('the focus stays in the question, and goes back where it was', async () => {
  const fields = [document.createElement('input'), document.createElement('input')];
  document.body.append(...fields);
  fields[0]?.focus();
  const asked = showConfirmDialog(question);
  // Focus moved outside the dialog raises `focusin`, which sends it back to the confirm button.
  fields[1]?.focus();
  expect(document.activeElement?.className).toBe('app-confirm-ok');
  press('Escape');
  await asked;
  // The field that had the focus when the question opened, not the one tried meanwhile.
  expect(document.activeElement).toBe(fields[0]);
});
