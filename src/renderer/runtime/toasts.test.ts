// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { createToasts } from './toasts.ts';

const pressUndo = () =>
  window.dispatchEvent(new KeyboardEvent('keydown', { key: 'z', ctrlKey: true, cancelable: true }));

test('Ctrl+Z takes back the last change, unless something is being typed', async () => {
  const { showUndoToast } = createToasts();
  const undo = vi.fn(async () => {});
  showUndoToast('Changed 2 assets', undo);
  // `dispatchEvent` returns false when a listener prevented the default, which here means that the
  // toast took the key.
  expect(pressUndo()).toBe(false);
  await vi.waitFor(() => expect(document.querySelector('.undo-toast')).toBeNull());
  expect(pressUndo()).toBe(true);

  showUndoToast('Changed 3 assets', undo);
  const field = document.body.appendChild(document.createElement('input'));
  // A focused field with this mark keeps Ctrl+Z for itself.
  field.dataset.navDirty = 'true';
  field.focus();
  expect(pressUndo()).toBe(true);
  field.blur();
  // Any input ends the toast's key listener for good, so the key does nothing even without focus
  // in a field.
  window.dispatchEvent(new Event('input'));
  expect(pressUndo()).toBe(true);
  expect(undo).toHaveBeenCalledTimes(1);
});
