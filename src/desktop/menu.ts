/*
 * Holds the application's menu once for all windows: pages get a plain description to draw and
 * send back two positions when the user chooses. The choice is looked up in the present template
 * and played on the window it came from, by role, by click handler or both.
 */
import type { AppWindow } from './app-window.ts';
import type { ProtocolSession } from './browser/protocol.ts';
import type { MenuEntry, MenuRole, MenuTemplate } from './types.ts';
import type { PageMenu } from './wire.ts';

const isMac = process.platform === 'darwin';

/**
 * Marked for the pages as `isEditing`.
 */
const editingRoles: ReadonlySet<MenuRole> = new Set(['undo', 'redo', 'cut', 'copy', 'paste']);

/** The platform's usual shortcut of each role. */
const roleAccelerators: Record<MenuRole, string> = {
  about: '',
  quit: 'CmdOrCtrl+Q',
  close: 'CmdOrCtrl+W',
  undo: 'CmdOrCtrl+Z',
  redo: process.platform === 'win32' ? 'Ctrl+Y' : 'CmdOrCtrl+Shift+Z',
  cut: 'CmdOrCtrl+X',
  copy: 'CmdOrCtrl+C',
  paste: 'CmdOrCtrl+V',
  reload: 'CmdOrCtrl+R',
  toggleDevTools: isMac ? 'Alt+Cmd+I' : 'Ctrl+Shift+I',
  togglefullscreen: isMac ? 'Ctrl+Cmd+F' : 'F11',
};

interface MenuActions {
  about(window: AppWindow): void;
  quit(): void;
}

export interface AppMenu {
  set(template: MenuTemplate[]): void;
  /** What the pages draw. */
  forPages(): PageMenu[];
  choose(window: AppWindow, menu: number, entry: number): void;
}

export function createAppMenu(actions: MenuActions, changed: () => void): AppMenu {
  let template: MenuTemplate[] = [];
  return {
    set: (next) => {
      template = next;
      changed();
    },
    // Separators stay in the list as null, so positions match the template: in Cut, separator,
    // Paste the last is 2.
    forPages: () => template.map(({ label, entries }) => ({ label, entries: entries.map(forPage) })),
    choose: (window, menu, entry) => {
      // Positions that the present template does not have are ignored, as after a change of the
      // menu.
      const chosen = template[menu]?.entries[entry];
      if (!chosen || chosen.type === 'separator') return;
      if (chosen.role) playRole(chosen.role, window, actions);
      chosen.click?.();
    },
  };
}

function forPage(entry: MenuEntry): PageMenu['entries'][number] {
  if (entry.type === 'separator') return null;
  // An entry's own shortcut wins over that of its role; with neither it is empty.
  const accelerator = entry.accelerator ?? (entry.role ? roleAccelerators[entry.role] : '');
  return {
    label: entry.label,
    accelerator: accelerator.replace('CmdOrCtrl', isMac ? 'Cmd' : 'Ctrl'),
    isEditing: entry.role !== undefined && editingRoles.has(entry.role),
  };
}

/**
 * The first four roles work on the app or window itself; the others need the page's session.
 */
function playRole(role: MenuRole, window: AppWindow, { about, quit }: MenuActions): void {
  if (role === 'about') about(window);
  else if (role === 'quit') quit();
  else if (role === 'close') window.close();
  else if (role === 'togglefullscreen') window.setFullScreen(!window.isFullScreen());
  else
    window.withPage(({ session, openDeveloperTools }) => {
      if (role === 'reload') session.tell('Page.reload', {});
      else if (role === 'toggleDevTools') openDeveloperTools();
      else editText(session, role);
    });
}

/** The browser runs its own editing commands, with the field's undo history. */
function editText(session: ProtocolSession, command: string): void {
  // The event names no key, only the editing command to run.
  session.tell('Input.dispatchKeyEvent', { type: 'keyDown', commands: [command] });
  session.tell('Input.dispatchKeyEvent', { type: 'keyUp' });
}
