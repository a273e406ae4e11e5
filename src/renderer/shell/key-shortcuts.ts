/*
 * Spells key presses as binding texts such as "Mod+A" and finds the action bound to them. The
 * bindings start from the stored record, with defaults where it holds no text. `matches` and
 * `actionForEvent` compare the text from `fromEvent` with them for equality, so both sides need
 * the same spelling. `set` and `reset` change the one shared bindings object and the stored record
 * together.
 */
import { ui } from '../../shared/ui.ts';
import type { WorkspaceContext } from '../runtime/context.ts';
import { readStoredRecord } from '../runtime/page-storage.ts';
import { type ShortcutDefinition, type ShortcutId, shortcutDefinitions } from './shortcut-definitions.ts';

type KeyPress = Pick<KeyboardEvent, 'key' | 'ctrlKey' | 'metaKey' | 'altKey' | 'shiftKey'>;

interface Shortcuts {
  definitions: readonly ShortcutDefinition[];
  /** The bindings in force, changed in place: parts joined by "+", as in "Mod+Shift+W". */
  bindings: Record<ShortcutId, string>;
  /** Null for a press that names no key of its own. */
  fromEvent(press: KeyPress): string | null;
  matches(press: KeyPress, id: ShortcutId): boolean;
  /** The first of the ids whose binding is pressed. */
  actionForEvent<Id extends ShortcutId>(press: KeyPress, ids: readonly Id[]): Id | null;
  /** The binding as people read it. */
  display(binding: string): string;
  /** Null when it was stored, else why not. */
  set(id: string, binding: string): string | null;
  reset(): void;
}

declare module '../runtime/context.ts' {
  interface WorkspaceExtensions {
    ferlaneShortcuts?: Shortcuts;
  }
}

const STORAGE_KEY = 'ferlane.keyShortcuts';
/**
 * Modifiers alone, dead keys and unnamed keys; the empty text covers a press without a `key`,
 * which `keyName` turns into "".
 */
const KEYS_WITHOUT_BINDING = new Set(['', 'Shift', 'Control', 'Meta', 'Alt', 'Dead', 'Unidentified']);
const ARROWS: Record<string, string> = { ArrowLeft: '←', ArrowRight: '→', ArrowUp: '↑', ArrowDown: '↓' };
const SIGNS_ON_MAC: Record<string, string> = { Mod: '⌘', Control: 'Ctrl', Alt: '⌥', Shift: '⇧', ...ARROWS };
const SIGNS_ELSEWHERE: Record<string, string> = { Mod: 'Ctrl', Control: 'Ctrl', Alt: 'Alt', Shift: '⇧', ...ARROWS };

export function initialize(context: WorkspaceContext): void {
  context.extensions.ferlaneShortcuts = createShortcuts(/Mac|iPhone|iPad/.test(navigator.platform));
}

export function createShortcuts(isMac: boolean): Shortcuts {
  const stored = readStoredRecord(STORAGE_KEY);
  const bindings = bindingsFrom((definition) => stored[definition.id]);

  const fromEvent = (press: KeyPress): string | null => {
    const key = keyName(press.key);
    if (KEYS_WITHOUT_BINDING.has(key)) return null;
    const [command, other] = isMac ? [press.metaKey, press.ctrlKey] : [press.ctrlKey, press.metaKey];
    // The order is part of the format, since whole texts are compared: a default or a new binding
    // has to be written as Mod, Control, Alt, Shift, key.
    const parts = [command && 'Mod', other && 'Control', press.altKey && 'Alt', press.shiftKey && 'Shift', key];
    return parts.filter(Boolean).join('+');
  };
  const matches = (press: KeyPress, id: ShortcutId) => fromEvent(press) === bindings[id];

  return {
    definitions: shortcutDefinitions,
    bindings,
    fromEvent,
    matches,
    actionForEvent: (press, ids) => ids.find((id) => matches(press, id)) ?? null,
    display(binding) {
      const signs = isMac ? SIGNS_ON_MAC : SIGNS_ELSEWHERE;
      // Splits at every plus except one at the very end, which is the plus key itself.
      const parts = binding.split(/\+(?!$)/).map((part) => signs[part] ?? part);
      return parts.join(isMac ? '' : ' + ');
    },
    set(id, binding) {
      const definition = shortcutDefinitions.find((shortcut) => shortcut.id === id);
      if (!definition) return ui('Unknown shortcut.');
      // The shortcut's own binding is left out of the search, so storing it again unchanged is no
      // conflict.
      const other = shortcutDefinitions.find((shortcut) => shortcut.id !== id && bindings[shortcut.id] === binding);
      if (other) return ui`Already used by “${other.label}”.`;
      bindings[definition.id] = binding;
      // Stores untouched defaults as well: after the first change, a new default in the
      // definitions reaches this user only through a reset.
      localStorage.setItem(STORAGE_KEY, JSON.stringify(bindings));
      return null;
    },
    reset() {
      // Copied into the existing object, because `matches` and holders of `bindings` keep their
      // reference to it. Null is no text, so each id falls back to its default.
      Object.assign(
        bindings,
        bindingsFrom(() => null),
      );
      localStorage.removeItem(STORAGE_KEY);
    },
  };
}

/** The chosen bindings where they are texts, the defaults elsewhere. */
function bindingsFrom(chosen: (definition: ShortcutDefinition) => unknown): Record<ShortcutId, string> {
  const entries = shortcutDefinitions.map((definition) => {
    const binding = chosen(definition);
    return [definition.id, typeof binding === 'string' ? binding : definition.default];
  });
  return Object.fromEntries(entries) as Record<ShortcutId, string>;
}

function keyName(key: string | undefined): string {
  if (key === ' ' || key === 'Spacebar') return 'Space';
  // Upper case makes "a" and the "A" of a press with Shift one key; longer names such as "ArrowUp"
  // stay as they are.
  return key?.length === 1 ? key.toUpperCase() : (key ?? '');
}
