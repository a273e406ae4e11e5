import type { ShellSettings } from './shell-settings.ts';

/** Gives the window its title and icon as soon as the page's head stands; the page may change both later. */
export function dressWindow({ title, icon }: ShellSettings): void {
  const dress = () => {
    if (!document.head) return false;
    if (title && document.title !== title) {
      if (document.readyState === 'loading' && !document.querySelector('title')) return false;
      document.title = title;
    }
    if (icon && !document.querySelector('link[rel~="icon"]')) {
      document.head.append(Object.assign(document.createElement('link'), { rel: 'icon', href: icon }));
    }
    return true;
  };
  const observer = new MutationObserver(() => {
    if (dress()) observer.disconnect();
  });
  observer.observe(document, { childList: true, subtree: true });
  document.addEventListener('DOMContentLoaded', () => {
    observer.disconnect();
    dress();
  });
}

/** Hides the page behind the window's background colour; the page works on meanwhile. */
export function createVeil(): (on: boolean) => void {
  const sheet = new CSSStyleSheet();
  sheet.replaceSync(':root { opacity: 0 !important }');
  return (on) => {
    const others = document.adoptedStyleSheets.filter((other) => other !== sheet);
    document.adoptedStyleSheets = on ? [...others, sheet] : others;
  };
}

/**
 * Keeps mouse and keyboard from the page while a message box asks something about it. Each press is reported:
 * the box may lie behind, where the desktop has not let it take the focus.
 */
export function createCurtain(onPress: () => void): (on: boolean) => void {
  const stop = (event: Event) => {
    event.preventDefault();
    event.stopImmediatePropagation();
    if (event.type === 'pointerdown' || event.type === 'keydown') onPress();
  };
  const events = ['keydown', 'keypress', 'pointerdown', 'mousedown', 'click', 'dblclick', 'contextmenu', 'wheel'];
  return (on) => {
    for (const name of events) {
      if (on) window.addEventListener(name, stop, { capture: true, passive: false });
      else window.removeEventListener(name, stop, { capture: true });
    }
  };
}
