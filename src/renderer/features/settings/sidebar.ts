import { ui } from '../../../shared/ui.ts';

const STORAGE_KEY = 'ferlane.sidebarCollapsed';

interface SidebarState {
  isCollapsed(): boolean;
  setCollapsed(isCollapsed: boolean): void;
}

/** Less than sidebar, gallery and inspector need: a page zoomed by the user. `layout.css` knows the same width. */
const NARROW = '(width < 870px)';

/**
 * Collapses and opens the sidebar, at first as the page's storage says. In a narrow page it makes way for the
 * inspector; what the user chooses there lasts until the page is wide again.
 */
export function connectSidebar(shell: HTMLElement, toggle: HTMLElement | null): SidebarState {
  const narrow = window.matchMedia(NARROW);
  let isChosen = localStorage.getItem(STORAGE_KEY) === 'true';

  function show(collapsed: boolean): void {
    shell.classList.toggle('sidebar-collapsed', collapsed);
    if (!toggle) return;
    const label = collapsed ? ui('Expand sidebar') : ui('Collapse sidebar');
    toggle.textContent = collapsed ? '›' : '‹';
    toggle.title = label;
    toggle.setAttribute('aria-label', label);
    toggle.setAttribute('aria-expanded', String(!collapsed));
  }

  function setCollapsed(collapsed: boolean): void {
    isChosen = collapsed;
    localStorage.setItem(STORAGE_KEY, String(collapsed));
    show(collapsed || narrow.matches);
  }

  setCollapsed(isChosen);
  narrow.addEventListener('change', () => show(isChosen || narrow.matches));
  toggle?.addEventListener('click', () => {
    const collapsed = !shell.classList.contains('sidebar-collapsed');
    if (narrow.matches) show(collapsed);
    else setCollapsed(collapsed);
  });
  return { isCollapsed: () => isChosen, setCollapsed };
}
