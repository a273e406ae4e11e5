// @vitest-environment happy-dom
import { beforeEach, expect, test } from 'vitest';
import { createShortcuts } from './key-shortcuts.ts';

// `createShortcuts` reads the storage, so a binding left by one test would change the next.
beforeEach(() => localStorage.clear());

const press = (key: string, ...held: string[]) => ({
  key,
  ctrlKey: held.includes('ctrl'),
  metaKey: held.includes('meta'),
  altKey: held.includes('alt'),
  shiftKey: held.includes('shift'),
});

// Ctrl and the meta key swap roles: on a Mac meta gives "Mod" and Ctrl "Control", elsewhere the
// reverse. Null stands for presses of a bare modifier or a dead key.
test.each([
  [false, press('a', 'ctrl'), 'Mod+A'],
  [false, press('a', 'meta'), 'Control+A'],
  [true, press('a', 'meta'), 'Mod+A'],
  [true, press('A', 'ctrl'), 'Control+A'],
  [false, press(' '), 'Space'],
  [false, press('ArrowUp', 'ctrl', 'alt', 'shift'), 'Mod+Alt+Shift+ArrowUp'],
  [false, press('Shift', 'shift'), null],
  [false, press('Dead'), null],
])('on a Mac %s: %o is %s', (isMac, event, binding) => {
  expect(createShortcuts(isMac).fromEvent(event)).toBe(binding);
});

test('bindings read as people write them', () => {
  expect(createShortcuts(true).display('Mod+Shift+W')).toBe('⌘⇧W');
  expect(createShortcuts(false).display('Mod+Shift+W')).toBe('Ctrl + ⇧ + W');
  // The last plus is the key itself, not a separator: "Mod++" has the parts "Mod" and "+".
  expect(createShortcuts(false).display('Mod++')).toBe('Ctrl + +');
});

test('a changed binding is in force at once and after the next start; a taken one is refused', () => {
  // Three kinds of stored entry: the text "Enter" is kept, the number 7 gives way to the default,
  // and "former" is dropped because only defined ids are read.
  localStorage.setItem('ferlane.keyShortcuts', '{"preview":"Enter","assetLeft":7,"former":"X"}');
  const shortcuts = createShortcuts(false);
  expect(shortcuts.bindings).toMatchObject({ preview: 'Enter', assetLeft: 'ArrowLeft' });

  expect(shortcuts.set('preview', 'Mod+A')).toBe('Already used by “Select all assets in folder”.');
  expect(shortcuts.set('former', 'X')).toBe('Unknown shortcut.');
  expect(shortcuts.set('preview', 'Alt+P')).toBeNull();
  // The letter is upper-cased to "Alt+P"; `selectAll` comes first in the list but is bound to
  // "Mod+A".
  expect(shortcuts.actionForEvent(press('p', 'alt'), ['selectAll', 'preview'])).toBe('preview');
  expect(Object.keys(createShortcuts(false).bindings)).toHaveLength(21);
  expect(createShortcuts(false).bindings.preview).toBe('Alt+P');

  shortcuts.reset();
  // Reset works on the same instance: Space is the default of `preview`.
  expect(shortcuts.matches(press(' '), 'preview')).toBe(true);
  expect(localStorage.getItem('ferlane.keyShortcuts')).toBeNull();
});
