/** The full-width pages that the sidebar opens in place of the library. Features add theirs by name. */
export type AppPages = Record<string, HTMLElement>;

interface AppPageSwitch {
  appPages: AppPages;
  returnToLibrary(): void;
}

const FOLDER_BUTTONS = '[data-folder-path], [data-working-open]';
/** Where Escape has a use of its own. */
const TAKES_ESCAPE = 'input:not([type="checkbox"], [type="radio"]), textarea, select, dialog, [popover]';

export function connectAppPages(workspace: HTMLElement): AppPageSwitch {
  const settings = document.getElementById('settings-page');
  const appPages: AppPages = settings ? { settings } : {};
  const shell = workspace.closest('.app-shell');
  const links = [...document.querySelectorAll<HTMLElement>('.sidebar-page-link')];
  let libraryOffset = 0;

  function show(name: string | null): void {
    const wasLibrary = !workspace.classList.contains('page-mode');
    if (wasLibrary && name === null) return;
    if (wasLibrary) libraryOffset = workspace.scrollTop;
    for (const region of [workspace, shell]) region?.classList.toggle('page-mode', name !== null);
    for (const [known, page] of Object.entries(appPages)) page.hidden = known !== name;
    for (const link of links) link.classList.toggle('active', link.dataset.page === name);
    workspace.scrollTop = name === null ? libraryOffset : 0;
  }

  for (const link of links) link.addEventListener('click', () => show(link.dataset.page ?? null));
  // Before the folder itself hears of the click: it scrolls the library and gives it the focus.
  const leave = ({ target }: Event) => {
    if (target instanceof Element && target.closest(FOLDER_BUTTONS)) show(null);
  };
  document.addEventListener('click', leave, { capture: true });

  function goBack(): void {
    show(null);
    workspace.focus({ preventScroll: true });
  }
  document.getElementById('return-to-library')?.addEventListener('click', goBack);
  document.addEventListener('keydown', (event) => {
    const isPage = workspace.classList.contains('page-mode');
    if (event.key !== 'Escape' || event.defaultPrevented || !isPage) return;
    if (event.target instanceof Element && !event.target.closest(TAKES_ESCAPE)) goBack();
  });
  return { appPages, returnToLibrary: () => show(null) };
}
