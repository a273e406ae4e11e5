/*
 * Takes the function that reaches the main process off the global object, and on the program's own
 * page connects the wire with the menu, veil, curtain and window reports. Messages from the shell
 * come in through the receiver and are passed on by kind.
 */
import { stopBrowserShortcuts } from './browser-shortcuts.ts';
import { createPageLink } from './page-link.ts';
import { createMenu } from './page-menu.ts';
import type { ShellSettings } from './shell-settings.ts';
import { createCurtain, createVeil, dressWindow } from './window-dress.ts';
import { watchWindow } from './window-watch.ts';

/** Runs in every frame before the page's own scripts; only the program's page itself gets a bridge. */
declare const desktopShell: ShellSettings;

const { binding, receiver, path, isMac, isVeiled } = desktopShell;
const tell = Reflect.get(globalThis, binding) as (text: string) => void;
// Runs in other frames as well, so their scripts do not find the function under this name either.
Reflect.deleteProperty(globalThis, binding);

/**
 * The location keeps the path percent-encoded, so /a%20b.html has to be decoded to equal /a
 * b.html.
 */
const isProgramPage =
  window === window.top && location.protocol === 'file:' && decodeURIComponent(location.pathname) === path;
if (isProgramPage) start();

function start(): void {
  const wire = createPageLink(tell);
  // Before the menu, which takes every later prevention for the page's own.
  stopBrowserShortcuts(isMac);
  const menu = createMenu({ isMac, choose: (entry) => wire.tellWindow({ type: 'menu', ...entry }) });
  const veil = createVeil();
  const curtain = createCurtain(() => wire.tellWindow({ type: 'focus' }));
  veil(isVeiled);
  Object.defineProperty(globalThis, receiver, {
    value: wire.receive,
  });
  wire.onShellMessage((message) => {
    if (message.kind === 'menu') menu.set(message.menu);
    else if (message.kind === 'veil') veil(message.on);
    else if (message.kind === 'curtain') curtain(message.on);
  });
  dressWindow(desktopShell);
  // This reports the start at once, so the receiver and the listener for shell messages are set up
  // before it.
  watchWindow(wire.tellWindow);
  desktopShell.link = wire.link;
}
