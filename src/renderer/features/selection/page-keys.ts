/*
 * Listens for key presses on the whole document and turns a matching shortcut into select all or a
 * step through the folder tree. The names of the folder actions are also the method names of the
 * object from `createFolderSteps`, so the handler calls them directly. A step starts from the
 * focused folder button, else from the current directory, else from the first button.
 */
import type { WorkspaceContext } from '../../runtime/context.ts';
import type { ShortcutId } from '../../shell/shortcut-definitions.ts';
import type { FolderLibrary } from '../folders/types.ts';
import { neighbour } from './drawn-items.ts';
import type { SelectionController } from './types.ts';

interface PageKeyDependencies
  extends Pick<SelectionController, 'selectAllAssets'>,
    Pick<FolderLibrary, 'findFolderList' | 'keepFocus' | 'renderFolderTree' | 'selectTreeFolder'> {
  grid: HTMLElement;
  folderTree: HTMLElement | null;
  inspectorPopout: boolean;
}

const ACTIONS = [
  'selectAll',
  'folderPrevious',
  'folderNext',
  'folderParent',
  'folderChild',
] as const satisfies ShortcutId[];

/**
 * Sliders and checkboxes take no text, so the keys still work there. Inside an open dialog they do
 * not, whatever has the focus.
 */
const TYPING_PLACES =
  'input:not([type="range"], [type="checkbox"]), textarea, select, [contenteditable]:not([contenteditable="false"]), dialog[open]';

/** The keys that work wherever the focus is: select all, and the steps through the folder tree. */
export function connectPageKeys(context: WorkspaceContext, deps: PageKeyDependencies): void {
  const { extensions, state } = context;
  const folders = createFolderSteps(context, deps);

  const isElsewhere = (target: EventTarget | null) =>
    (target instanceof Element && target.closest(TYPING_PLACES) !== null) ||
    document.querySelector('.app-shell.page-mode') !== null ||
    deps.grid.closest('[hidden]') !== null;

  document.addEventListener('keydown', (event) => {
    const action = extensions.ferlaneShortcuts?.actionForEvent(event, ACTIONS);
    if (!action) return;
    if (deps.inspectorPopout || isElsewhere(event.target)) {
      // The menu has commands for some of these keys: whoever means a folder must not close the window.
      if (action !== 'selectAll' && event.shiftKey && (event.ctrlKey || event.metaKey)) event.preventDefault();
      return;
    }
    if (action === 'selectAll' && state.assets.items.length === 0) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    if (action === 'selectAll') deps.selectAllAssets();
    else folders[action]();
  });
}

function createFolderSteps({ state }: Pick<WorkspaceContext, 'state'>, deps: PageKeyDependencies) {
  const { workspace } = state;
  // The path asked for last. An opening that ends late compares its own path with it and leaves
  // the focus alone if a newer one has begun.
  let latest = '';

  const buttons = () => [...(deps.folderTree?.querySelectorAll<HTMLElement>('[data-folder-path]') ?? [])];
  const buttonOf = (path: string | null | undefined) => buttons().find(({ dataset }) => dataset.folderPath === path);
  const current = () =>
    buttons().find((button) => button === document.activeElement) ??
    buttonOf(workspace.currentDirectory) ??
    buttons()[0];

  function focus(path: string): void {
    const button = buttonOf(path);
    button?.focus({ preventScroll: true });
    button?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
  }

  async function open(path: string | undefined): Promise<void> {
    if (path === undefined) return;
    latest = path;
    focus(path);
    const opening = deps.selectTreeFolder(path);
    // The next press goes on from here, and not from the photographs, which would get the focus.
    focus(path);
    deps.keepFocus();
    await opening;
    // The focus falls to the body when the focused button leaves the page. It is put back then,
    // but not taken from anything the user has focused meanwhile.
    if (latest === path && document.activeElement === document.body) focus(path);
  }

  // Goes round at both ends: with five buttons, -1 from the first gives (-1 + 5) % 5 = 4, the
  // last. Without buttons `open` gets undefined and does nothing.
  function step(by: number): void {
    const from = current();
    void open(from && neighbour(buttons(), from, by, true)?.dataset.folderPath);
  }

  const currentFolder = () => deps.findFolderList(workspace.addedFolders, current()?.dataset.folderPath ?? '');

  return {
    folderPrevious: () => step(-1),
    folderNext: () => step(1),

    folderChild() {
      const { path, children = [] } = currentFolder()?.folder ?? {};
      if (path === undefined || children.length === 0) return;
      if (!workspace.expandedFolderPaths.has(path)) {
        workspace.expandedFolderPaths.add(path);
        // Drawn before the child is opened, because `focus` looks for its button in the tree.
        deps.renderFolderTree();
      }
      void open(children[0]?.path);
    },

    folderParent() {
      const found = currentFolder();
      if (!found) return;
      const { path, children = [] } = found.folder;
      // `delete` returns true only if the folder was expanded. Such a folder is closed and keeps
      // the focus; otherwise the step goes to the parent, if there is one.
      if (children.length > 0 && workspace.expandedFolderPaths.delete(path)) {
        deps.renderFolderTree();
        focus(path);
      } else {
        void open(found.parent?.path);
      }
    },
  };
}
