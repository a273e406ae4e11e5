/** With Ctrl (Cmd on macOS): new window, tab, print, save, open, history, bookmarks, downloads, find … */
const withControl = new Set([...'bdefghjklnopstuw', 'F4', 'Tab']);
/** Also with Shift: private window, reopened tab, bookmark manager, profile menu, tab search, clear data … */
const withControlAndShift = new Set([...'abdgmnoptw', 'Delete', 'Tab']);
const alone = new Set(['F1', 'F3', 'F6', 'F7', 'BrowserBack', 'BrowserForward']);
const withAlt = new Set(['ArrowLeft', 'ArrowRight', 'Home', 'd', 'e', 'f']);

/**
 * The windows are the program's: the browser's own commands must not answer in them. Only the
 * browser's reaction is stopped; the page still gets every key.
 */
export function stopBrowserShortcuts(isMac: boolean): void {
  window.addEventListener(
    'keydown',
    (event) => {
      if (isBrowserShortcut(event, isMac)) event.preventDefault();
    },
    { capture: true },
  );
  // The mouse's own back and forward buttons.
  window.addEventListener('mouseup', (event) => event.button > 2 && event.preventDefault(), { capture: true });
  // Its menu is for text; elsewhere it would offer to save, print and translate the page.
  window.addEventListener('contextmenu', (event) => {
    if (!isOnText(event.target)) event.preventDefault();
  });
}

function isOnText(target: EventTarget | null): boolean {
  if (!(target instanceof Element)) return false;
  const selection = getSelection();
  const isSelected = selection?.type === 'Range' && selection.containsNode(target, true);
  return isSelected || target.closest(':read-write') !== null;
}

function isBrowserShortcut(event: KeyboardEvent, isMac: boolean): boolean {
  const key = event.key.length === 1 ? event.key.toLowerCase() : event.key;
  const isCommand = isMac ? event.metaKey : event.ctrlKey;
  if (isCommand && event.altKey) return false;
  if (isCommand) return (event.shiftKey ? withControlAndShift : withControl).has(key);
  return event.altKey ? withAlt.has(key) : alone.has(key);
}
