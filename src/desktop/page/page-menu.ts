import type { PageMenu } from '../wire.ts';
import { drawMenu, type MenuPlace } from './menu-drawing.ts';

interface MenuOptions {
  isMac: boolean;
  choose(place: MenuPlace): void;
}

/**
 * The application menu: Alt or F10 opens it, arrow keys move, Escape closes. It never takes the focus,
 * so a text field keeps its caret and selection. Its shortcuts work while it is closed too.
 */
export function createMenu({ isMac, choose }: MenuOptions): { set(menu: PageMenu[]): void } {
  let menus: PageMenu[] = [];
  let place: MenuPlace | null = null;
  let isAltAlone = false;

  const show = (next: MenuPlace | null) => {
    place = next;
    drawing.draw(menus, place);
  };
  const pick = (picked: MenuPlace) => {
    show(null);
    choose(picked);
  };
  const drawing = drawMenu({ point: show, pick });

  const onKeyDown = (event: KeyboardEvent) => {
    isAltAlone = event.key === 'Alt' && !event.repeat && !event.ctrlKey && !event.shiftKey;
    // Whoever types on has opened the menu by mistake.
    if (place && isLetter(event, place)) return show(null);
    if (place) return swallow(event, () => moveOrPick(event.key, place as MenuPlace));
    const isMenuKey = event.key === 'F10' && !event.shiftKey && !event.ctrlKey && !event.altKey;
    if (isMenuKey && menus.length > 0) return swallow(event, () => show({ menu: 0, entry: -1 }));
    const shortcut = findShortcut(menus, event, isMac);
    if (shortcut) offerToPage(event, () => choose(shortcut));
  };
  const onKeyUp = (event: KeyboardEvent) => {
    if (event.key !== 'Alt' || !isAltAlone || isMac || menus.length === 0) return;
    swallow(event, () => show(place ? null : { menu: 0, entry: -1 }));
  };
  const moveOrPick = (key: string, from: MenuPlace) => {
    if (key === 'Escape' || key === 'F10') show(null);
    else if (key === 'Enter' || key === ' ') from.entry < 0 ? show(moved(menus, from, 'ArrowDown')) : pick(from);
    else if (key !== 'Alt') show(moved(menus, from, key));
  };

  window.addEventListener('keydown', onKeyDown, { capture: true });
  window.addEventListener('keyup', onKeyUp, { capture: true });
  window.addEventListener(
    'pointerdown',
    (event) => {
      isAltAlone = false;
      if (place && !drawing.contains(event)) show(null);
    },
    { capture: true },
  );
  window.addEventListener('blur', () => {
    isAltAlone = false;
    if (place) show(null);
  });
  return {
    set: (next) => {
      menus = next;
      show(null);
    },
  };
}

/** A blank picks an entry that is pointed at. */
function isLetter({ key, ctrlKey, metaKey, altKey }: KeyboardEvent, { entry }: MenuPlace): boolean {
  return key.length === 1 && !ctrlKey && !metaKey && !altKey && !(key === ' ' && entry >= 0);
}

function swallow(event: Event, action: () => void): void {
  event.preventDefault();
  event.stopImmediatePropagation();
  action();
}

/** As with a system's own menu: a page that has another use for the keys takes them by preventing their default. */
function offerToPage(event: Event, action: () => void): void {
  let isTaken = false;
  event.preventDefault();
  event.preventDefault = () => {
    isTaken = true;
  };
  setTimeout(() => {
    if (!isTaken) action();
  });
}

/** Where a key leads from here; keys that mean nothing stay. */
function moved(menus: PageMenu[], { menu, entry }: MenuPlace, key: string): MenuPlace {
  const entries = menus[menu]?.entries ?? [];
  const usable = entries.flatMap((each, index) => (each ? [index] : []));
  const at = usable.indexOf(entry);
  const entryAt = (position: number) => usable.at(position % usable.length) ?? -1;
  if (key === 'ArrowRight') return { menu: (menu + 1) % menus.length, entry: -1 };
  if (key === 'ArrowLeft') return { menu: (menu + menus.length - 1) % menus.length, entry: -1 };
  if (key === 'ArrowDown') return { menu, entry: entryAt(at + 1) };
  if (key === 'ArrowUp') return { menu, entry: entryAt(at < 0 ? -1 : at - 1) };
  if (key === 'Home') return { menu, entry: entryAt(0) };
  if (key === 'End') return { menu, entry: entryAt(-1) };
  return { menu, entry };
}

/** The entry whose shortcut was pressed; those for editing text are left to the text field itself. */
function findShortcut(menus: PageMenu[], event: KeyboardEvent, isMac: boolean): MenuPlace | null {
  for (const [menu, { entries }] of menus.entries()) {
    const entry = entries.findIndex((each) => each && !each.isEditing && isPressed(each.accelerator, event, isMac));
    if (entry >= 0) return { menu, entry };
  }
  return null;
}

function isPressed(accelerator: string, event: KeyboardEvent, isMac: boolean): boolean {
  if (!accelerator) return false;
  const parts = accelerator.split('+');
  const key = parts.pop() ?? '';
  const wanted = (name: string) => parts.includes(name);
  return (
    event.key.toLowerCase() === key.toLowerCase() &&
    event.ctrlKey === wanted('Ctrl') &&
    event.metaKey === (isMac && wanted('Cmd')) &&
    event.altKey === wanted('Alt') &&
    event.shiftKey === wanted('Shift')
  );
}
