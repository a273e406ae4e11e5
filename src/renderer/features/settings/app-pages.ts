/** The full-width pages that the sidebar opens in place of the library. Features add theirs by name. */
export type AppPages = Record<string, HTMLElement>;

export interface AppPageSwitch {
  appPages: AppPages;
  returnToLibrary(): void;
}

const FOLDER_BUTTONS = '[data-folder-path], [data-working-open]';

export function connectAppPages(workspace: HTMLElement): AppPageSwitch {
  const appPages: AppPages = {};
  for (const [name, id] of Object.entries({ settings: 'settings-page', credits: 'credits-page' })) {
    const page = document.getElementById(id);
    if (page) appPages[name] = page;
  }
  const shell = workspace.closest('.app-shell');
  const links = [...document.querySelectorAll<HTMLElement>('.sidebar-page-link')];

  function show(name: string | null): void {
    for (const region of [workspace, shell]) region?.classList.toggle('page-mode', name !== null);
    for (const [known, page] of Object.entries(appPages)) page.hidden = known !== name;
    for (const link of links) link.classList.toggle('active', link.dataset.page === name);
  }

  for (const link of links) link.addEventListener('click', () => show(link.dataset.page ?? null));
  document.addEventListener('click', ({ target }) => {
    if (target instanceof Element && target.closest(FOLDER_BUTTONS)) show(null);
  });
  return { appPages, returnToLibrary: () => show(null) };
}
