/*
 * Connects a button and the preview shortcut with the viewer. A pressed key goes through `press`,
 * which first closes what is open and otherwise opens the active asset, unless the gallery is
 * hidden or the focused element needs the key itself. The key event is consumed only when `press`
 * answers that it was used.
 */
import { ui } from '../../../shared/ui.ts';
import type { WorkspaceContext } from '../../runtime/context.ts';
import { activeAsset } from '../../state/selected-assets.ts';
import type { GalleryController } from '../gallery/types.ts';

type Viewer = Pick<GalleryController, 'openOriginalAsset' | 'openSelectedVideoFullscreen' | 'exitActiveFullscreen'>;

/** These have a use of their own for the key. */
export const TEXT_PLACES = 'input, textarea, select, a, [contenteditable]:not([contenteditable="false"])';
const BUTTONS = 'button, summary, [role="button"]';
const ASSETS = '.asset-card, .showcase-thumb';

/** Opens the active asset at full size: by the button over the inspector's preview, and by a key, which also closes it. */
export function connectPreviewKey(
  { extensions, state }: Pick<WorkspaceContext, 'extensions' | 'state'>,
  deps: Viewer,
  dialog: HTMLDialogElement,
): { openActiveAsset(): void } {
  const button = document.querySelector<HTMLElement>('.preview-overlay button');
  if (button) {
    button.title = ui('Open original resolution');
    button.setAttribute('aria-label', button.title);
    button.addEventListener('click', () => deps.openOriginalAsset());
  }

  /** Answers whether the key was used. */
  function press(target: EventTarget | null): boolean {
    // Closing comes before the questions about asset and target, so it works with nothing selected
    // or with the focus on a button.
    if (dialog.open) {
      dialog.close();
      return true;
    }
    if (deps.exitActiveFullscreen()) return true;
    const asset = activeAsset(state);
    if (!asset || isGalleryHidden() || hasOwnUse(target)) return false;
    openActiveAsset();
    return true;
  }

  function openActiveAsset(): void {
    if (activeAsset(state)?.isVideo) deps.openSelectedVideoFullscreen();
    else deps.openOriginalAsset();
  }

  // Listens in the capture phase, ahead of the handlers on the elements themselves; stopping a
  // used key there keeps it from them.
  document.addEventListener(
    'keydown',
    (event) => {
      const isPressed = extensions.ferlaneShortcuts?.matches(event, 'preview');
      // Without the test for `repeat`, a key held down would open and close in turn. `press` comes
      // last because it acts as well as answers.
      if (!isPressed || event.repeat || event.defaultPrevented || !press(event.target)) return;
      event.preventDefault();
      event.stopPropagation();
    },
    true,
  );
  return { openActiveAsset };
}

function isGalleryHidden(): boolean {
  return document.querySelector('.workspace.page-mode, #asset-grid[hidden]') !== null;
}

/**
 * The order matters: text places win over everything, then videos are decided by id. A card with
 * role="button" matches BUTTONS, but also ASSETS, so the key still opens its asset. A target that
 * is no element, such as the document, has no use for the key.
 */
function hasOwnUse(target: EventTarget | null): boolean {
  if (!(target instanceof Element)) return false;
  if (target.closest(TEXT_PLACES)) return true;
  if (target.closest('video')) return target.id !== 'preview-video';
  return target.closest(BUTTONS) !== null && target.closest(ASSETS) === null;
}
