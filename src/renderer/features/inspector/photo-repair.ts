/*
 * Puts a button after the technical line, shown while the selection has photos to repair, and
 * repairs them one after another. The button follows the selection because renderInspector is
 * extended to refresh it after each drawing. A repair ends with such a drawing, which also enables
 * the button again.
 */
import { ui } from '../../../shared/ui.ts';
import { errorText } from '../../../shared/values.ts';
import type { WorkspaceContext } from '../../runtime/context.ts';
import { element } from '../../runtime/elements.ts';
import { selectedAssets } from '../../state/selected-assets.ts';

/** Offers to repair selected photos whose camera data is damaged. */
export function initialize({ actions, api, bindings, state }: WorkspaceContext): void {
  const line = document.getElementById('technical-line');
  if (!line) return;
  const title = ui('Puts the damaged camera data in order. The picture itself stays exactly as it is.');
  const onclick = () => void repair();
  const button = element('button', { type: 'button', className: 'button photo-repair', title, onclick }, ui('Repair'));
  line.after(button);
  let isPending = false;

  const damaged = () => selectedAssets(state).filter(({ technical }) => technical?.isDamaged && !technical.isCut);

  function refresh(): void {
    button.hidden = damaged().length === 0;
    button.disabled = isPending;
  }

  async function repair(): Promise<void> {
    isPending = true;
    refresh();
    // The list is taken once, so a selection changed during the repair alters neither the work nor
    // the count.
    const photos = damaged();
    const problems: string[] = [];
    for (const { path, name } of photos) {
      // A rejected call becomes an ordinary failed answer, so the photos after it still get their
      // turn.
      const answer = await api.repairPhoto(path).catch((error) => ({ ok: false as const, error: errorText(error) }));
      if (!answer.ok) problems.push(ui`${name}: ${answer.error}`);
    }
    isPending = false;
    // A problem takes precedence over the count: with 3 photos and 1 failure the toast names that
    // failure, not the 2 repaired ones. Of several problems the first is shown.
    const repaired = photos.length - problems.length;
    bindings.showMoveToast(problems[0] ?? (repaired === 1 ? ui('Photo repaired.') : ui`${repaired} photos repaired.`));
    actions.renderInspector();
  }

  actions.extend('renderInspector', (previous) => () => {
    previous();
    refresh();
  });
}
