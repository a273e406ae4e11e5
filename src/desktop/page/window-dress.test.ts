// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { createCurtain } from './window-dress.ts';

test('a press on a window that waits for its message box is kept from the page, and brings the box back', () => {
  const onPress = vi.fn();
  const curtain = createCurtain(onPress);
  const press = () => window.dispatchEvent(new Event('pointerdown', { cancelable: true }));
  curtain(true);
  // dispatchEvent returns false when a cancelable event was prevented. So false with one call
  // means held back and reported; true with the count still at one means the curtain is gone.
  expect([press(), onPress.mock.calls.length]).toEqual([false, 1]);
  curtain(false);
  expect([press(), onPress.mock.calls.length]).toEqual([true, 1]);
});
