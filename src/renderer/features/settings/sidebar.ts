import { ui } from '../../runtime/text.ts';

const STORAGE_KEY = 'ferlane.sidebarCollapsed';

interface SidebarState {
  isCollapsed(): boolean;
  setCollapsed(isCollapsed: boolean): void;
}

/** Collapses and opens the sidebar, at first as the page's storage says. */
export function connectSidebar(shell: HTMLElement, toggle: HTMLElement | null): SidebarState {
  const isCollapsed = () => shell.classList.contains('sidebar-collapsed');

  function setCollapsed(collapsed: boolean): void {
    shell.classList.toggle('sidebar-collapsed', collapsed);
    localStorage.setItem(STORAGE_KEY, String(collapsed));
    if (!toggle) return;
    const label = collapsed ? ui('Expand sidebar') : ui('Collapse sidebar');
    toggle.textContent = collapsed ? '›' : '‹';
    toggle.title = label;
    toggle.setAttribute('aria-label', label);
    toggle.setAttribute('aria-expanded', String(!collapsed));
  }

  setCollapsed(localStorage.getItem(STORAGE_KEY) === 'true');
  toggle?.addEventListener('click', () => setCollapsed(!isCollapsed()));
  return { isCollapsed, setCollapsed };
}
