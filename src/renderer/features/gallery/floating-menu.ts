import { element } from '../../runtime/elements.ts';

const MARGIN = 8;

export interface Place {
  left: number;
  top: number;
}

interface FloatingMenuOptions {
  className: string;
  /** Presses on it are its own business. */
  trigger?: HTMLElement;
  onScroll(menu: FloatingMenu): void;
  onClose?(): void;
}

interface FloatingMenu {
  node: HTMLElement;
  isOpen(): boolean;
  open(items: readonly HTMLElement[]): void;
  /** As near to the place as the window's edges allow. */
  moveTo(place: Place): void;
  /** The focus returns to where it was before the menu was opened. */
  close(): void;
}

const STEPS: Partial<Record<string, (current: number, count: number) => number>> = {
  ArrowDown: (current, count) => (current + 1) % count,
  ArrowUp: (current, count) => (Math.max(current, 0) + count - 1) % count,
  Home: () => 0,
  End: (_, count) => count - 1,
};

/** A menu over the page, closed and empty at first. A press elsewhere and Escape close it. */
export function createFloatingMenu({ className, trigger, onScroll, onClose }: FloatingMenuOptions): FloatingMenu {
  const node = element('div', { className: `popover floating-menu ${className}`, role: 'menu', hidden: true });
  document.body.append(node);
  let focusedBefore: Element | null = null;

  const menu: FloatingMenu = {
    node,
    isOpen: () => !node.hidden,
    open(items) {
      if (node.hidden) focusedBefore = document.activeElement;
      node.replaceChildren(...items);
      node.hidden = false;
    },
    moveTo({ left, top }) {
      const { width, height } = node.getBoundingClientRect();
      node.style.left = `${Math.max(MARGIN, Math.min(left, window.innerWidth - width - MARGIN))}px`;
      node.style.top = `${Math.max(MARGIN, Math.min(top, window.innerHeight - height - MARGIN))}px`;
    },
    close() {
      if (node.hidden) return;
      const hadFocus = node.contains(document.activeElement);
      node.hidden = true;
      node.replaceChildren();
      if (hadFocus && focusedBefore instanceof HTMLElement) focusedBefore.focus({ preventScroll: true });
      onClose?.();
    },
  };

  document.addEventListener(
    'pointerdown',
    ({ target }) => {
      if (target instanceof Node && !node.contains(target) && !trigger?.contains(target)) menu.close();
    },
    true,
  );
  document.addEventListener('scroll', () => menu.isOpen() && onScroll(menu), true);
  // Ahead of the gallery, which has its own use for these keys.
  window.addEventListener(
    'keydown',
    (event) => {
      if (!menu.isOpen() || !pressKey(menu, event.key)) return;
      event.preventDefault();
      event.stopPropagation();
      if (event.key === 'Escape') trigger?.focus({ preventScroll: true });
    },
    true,
  );
  return menu;
}

/** Answers whether the key means something to the menu. */
function pressKey(menu: FloatingMenu, key: string): boolean {
  if (key === 'Escape') {
    menu.close();
    return true;
  }
  return moveThroughMenu(menu.node, key);
}

/** Moves the focus with the arrow keys, Home and End; answers whether the key was one of them. */
export function moveThroughMenu(node: HTMLElement, key: string): boolean {
  const items = [...node.querySelectorAll<HTMLElement>('button:enabled:not([aria-hidden]), summary, input')].filter(
    isShown,
  );
  const next = STEPS[key]?.(items.indexOf(document.activeElement as HTMLElement), items.length);
  if (next !== undefined) items[next]?.focus({ preventScroll: true });
  return next !== undefined;
}

/** The entries of a closed section are not. */
const isShown = (item: HTMLElement) => item.checkVisibility();
