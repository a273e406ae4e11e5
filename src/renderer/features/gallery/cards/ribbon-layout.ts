import { ui } from '../../../../shared/ui.ts';
import type { WorkspaceContext } from '../../../runtime/context.ts';

const CLASSES = ['ribbon-layout-dots', 'ribbon-layout-abbrev', 'ribbon-layout-hidden'];
/** By layout, in the order in which clicks go through them. */
const CLASSES_OF = [
  [],
  ['ribbon-layout-dots'],
  ['ribbon-layout-dots', 'ribbon-layout-abbrev'],
  ['ribbon-layout-hidden'],
];

/** Applies the chosen layout of the agency ribbons. Classes do it: nothing is drawn again. */
export function createRibbonLayout(
  { state }: Pick<WorkspaceContext, 'state'>,
  deps: { grid: HTMLElement },
): () => void {
  const { view } = state;
  return () => {
    const classes: string[] = CLASSES_OF[view.ribbonLayoutMode] ?? [];
    for (const name of CLASSES) deps.grid.classList.toggle(name, classes.includes(name));
    const button = view.ribbonLayoutButton;
    if (!button) return;
    button.title = ui`${view.ribbonLayoutModes[view.ribbonLayoutMode] ?? ''} · click to change`;
    button.setAttribute('aria-label', button.title);
    button.dataset.layoutMode = String(view.ribbonLayoutMode);
  };
}
