// Temporary: the slider and two views, until the view controls are written.
import type { WorkspaceContext } from '../../runtime/context.ts';
import type { ShellParts } from '../../shell/shell-parts.ts';

export function createViewControls({ actions, state }: WorkspaceContext, deps: ShellParts): void {
  const slider = deps.$<HTMLInputElement>('#thumbnail-size');
  const setThumbnailSize = (size: number) => {
    if (slider) slider.value = String(size);
    deps.grid.style.setProperty('--thumb-size', `${size}px`);
  };
  setThumbnailSize(Number(slider?.value));
  slider?.addEventListener('input', () => {
    setThumbnailSize(Number(slider.value));
    actions.renderGrid();
  });
  const allViewButtons = [...document.querySelectorAll<HTMLButtonElement>('.view-tools button')];
  for (const [mode, button] of allViewButtons.entries()) {
    button.addEventListener('click', () => actions.setViewMode(mode, true));
  }
  Object.assign(state.view, { allViewButtons, setThumbnailSize, thumbnailControl: slider });
  actions.setViewMode(0, false);
}
