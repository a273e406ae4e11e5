/*
 * Draws the application menu as a bar of titles with the open menu's entries below it. It keeps no
 * place of its own: pointer events go out through the callbacks, and the caller answers with a new
 * call of draw, which rebuilds the whole bar from the menus and the place it gets. A null place
 * takes the menu off the page.
 */
import type { PageMenu } from '../wire.ts';

/** The open menu, and the entry marked in it (-1: none yet). */
export interface MenuPlace {
  menu: number;
  /**
   * Index into the menu's entries with separators counted: in Open, separator, Quit, the last is
   * entry 2.
   */
  entry: number;
}

interface Callbacks {
  point(place: MenuPlace): void;
  pick(place: MenuPlace): void;
}

/** Draws the menu in a closed shadow root, above everything, in the page's own colours. */
export function drawMenu({ point, pick }: Callbacks) {
  const host = element('div', {});
  // A manual popover is not closed by the browser on Escape or a press outside, so closing it is
  // up to the caller.
  host.setAttribute('popover', 'manual');
  host.translate = false;
  const root = host.attachShadow({ mode: 'closed' });
  const sheet = new CSSStyleSheet();
  sheet.replaceSync(style);
  root.adoptedStyleSheets = [sheet];
  // The text field below keeps the focus.
  host.addEventListener('pointerdown', (event) => event.preventDefault());
  host.addEventListener('mousedown', (event) => event.preventDefault());

  const drawEntries = (menu: number, { entries, label }: PageMenu, marked: number) => {
    const list = element('div', { className: 'list', role: 'menu', ariaLabel: label });
    for (const [entry, each] of entries.entries()) {
      if (!each) {
        list.append(element('div', { className: 'line', role: 'separator' }));
        continue;
      }
      const row = element('div', { className: entry === marked ? 'row marked' : 'row', role: 'menuitem' });
      row.append(
        element('span', { textContent: each.label }),
        element('span', { className: 'keys', textContent: each.accelerator }),
      );
      // Each draw replaces the rows, also under a resting pointer. Reporting only an unmarked row
      // keeps further moves on the marked one from redrawing it again and again.
      row.addEventListener('pointermove', () => entry !== marked && point({ menu, entry }));
      row.addEventListener('click', () => pick({ menu, entry }));
      list.append(row);
    }
    return list;
  };

  return {
    draw: (menus: PageMenu[], place: MenuPlace | null) => {
      if (!place) {
        // Taking the host out of the document also closes the popover; the next draw with a place
        // puts it back.
        host.remove();
        return;
      }
      const bar = element('div', { className: 'bar', role: 'menubar' });
      for (const [menu, each] of menus.entries()) {
        const isOpen = menu === place.menu;
        const title = element('div', { className: 'title', role: 'menuitem', textContent: each.label });
        // Moving to another title opens its menu with nothing marked; the open one is skipped, as
        // reporting it would lose its mark.
        title.addEventListener('pointerenter', () => !isOpen && point({ menu, entry: -1 }));
        const column = element('div', { className: isOpen ? 'column open' : 'column' });
        column.append(title, ...(isOpen ? [drawEntries(menu, each, place.entry)] : []));
        bar.append(column);
      }
      root.replaceChildren(bar);
      // A host already on show needs only the new bar, so the popover is not opened a second time.
      if (host.isConnected) return;
      document.documentElement.append(host);
      // A popover can be shown only once it is connected, hence after the append.
      host.showPopover();
    },
    // Outside a closed shadow root the event path leaves out the inner nodes but still holds the
    // host, so that is what to look for.
    contains: (event: Event) => event.composedPath().includes(host),
  };
}

function element(name: string, properties: Partial<HTMLElement>): HTMLElement {
  return Object.assign(document.createElement(name), properties);
}

/**
 * Custom properties inherit into the shadow tree, so the page's values win and the colours written
 * here serve only where it sets none.
 */
const style = `
  :host { position: fixed; inset: 0 0 auto 0; width: auto; height: auto; margin: 0; padding: 0; border: 0;
    overflow: visible; background: none; color: var(--text, #e6eaec); font: 400 13px/20px Inter, system-ui, sans-serif; }
  .bar { display: flex; height: 32px; align-items: center; padding: 0 8px; background: var(--surface, #171c20);
    border-bottom: 1px solid var(--line, #303a41); }
  .column { position: relative; }
  .title { padding: 4px 12px; border-radius: 6px; }
  .open .title { background: var(--raised, #20272c); }
  .list { position: absolute; top: 30px; left: 0; min-width: 240px; padding: 4px; background: var(--raised, #20272c);
    border: 1px solid var(--line, #303a41); border-radius: 8px; box-shadow: 0 8px 24px rgb(0 0 0 / 30%); }
  .row { display: flex; gap: 32px; height: 28px; align-items: center; padding: 0 12px; border-radius: 4px;
    white-space: nowrap; }
  .row.marked { background: var(--accent, #5cc2dc); color: var(--on-accent, #08181d); }
  .keys { margin-left: auto; color: var(--muted, #98a4ab); }
  .marked .keys { color: inherit; }
  .line { height: 1px; margin: 4px 8px; background: var(--line, #303a41); }
`;
