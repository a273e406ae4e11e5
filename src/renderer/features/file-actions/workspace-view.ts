/*
 * Two tabs swap the gallery and the file actions page inside one scrolling element, and tab
 * clicks, folder clicks and outside callers all go through `show`. The page's own `hidden`
 * attribute tells which view is current, so `show` reads it before changing it. The gallery's
 * scroll offset is kept here while the other page is open.
 */
import type { WorkspaceContext } from '../../runtime/context.ts';

type View = 'library' | 'settings';

const FOLDER_BUTTONS = '[data-folder-path], [data-working-open]';

/** Switches between the photographs and what can be done with their files. Null when the page lacks one of them. */
export function connectWorkspaceView(
  { bindings }: Pick<WorkspaceContext, 'bindings'>,
  onSwitch: () => void,
): { show(view: View): void } | null {
  const shell = document.querySelector('.app-shell');
  const page = document.getElementById('file-actions-page');
  const libraryTab = document.getElementById('library-view-tab');
  const actionsTab = document.getElementById('file-actions-view-tab');
  if (!shell || !page || !libraryTab || !actionsTab) return null;
  const tabs = { library: libraryTab, settings: actionsTab };
  const { grid, workspace } = bindings;
  const gallery = [document.querySelector<HTMLElement>('.content-header'), grid];
  let libraryOffset = 0;

  function show(view: View): void {
    const isActions = view === 'settings';
    bindings.returnToLibrary();
    // Only on the way in: a second click on the actions tab would otherwise store that page's
    // offset over the library's.
    if (isActions && page?.hidden) libraryOffset = workspace.scrollTop;
    // Asking for the library while it is already shown must not move the scroll position.
    const isReturning = !isActions && !page?.hidden;
    shell?.classList.toggle('file-actions-mode', isActions);
    for (const [name, tab] of Object.entries(tabs)) {
      tab?.classList.toggle('active', name === view);
      tab?.setAttribute('aria-selected', String(name === view));
    }
    page?.toggleAttribute('hidden', !isActions);
    for (const part of gallery) part?.toggleAttribute('hidden', isActions);
    // Follows the change of `hidden`, as a scroll offset is limited by the height of what is laid
    // out.
    if (isActions) workspace.scrollTop = 0;
    else if (isReturning) workspace.scrollTop = libraryOffset;
    onSwitch();
  }

  for (const view of ['library', 'settings'] as const) tabs[view].addEventListener('click', () => show(view));
  // Before the folder itself hears of the click: it scrolls the library and gives it the focus.
  document.addEventListener(
    'click',
    ({ target }) => {
      if (!page.hidden && target instanceof Element && target.closest(FOLDER_BUTTONS)) show('library');
    },
    true,
  );
  return { show };
}
