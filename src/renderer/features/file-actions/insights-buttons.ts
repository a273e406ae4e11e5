/*
 * Adds two buttons that start imports from Ferlane Insights through functions found on the shared
 * extensions object. Both go through the same handler, which blocks the button during the run,
 * reports the summary or the error as a notice and then restores the label.
 */
import { ui } from '../../../shared/ui.ts';
import { errorText } from '../../../shared/values.ts';
import type { WorkspaceContext } from '../../runtime/context.ts';
import { element, setText } from '../../runtime/elements.ts';
import type {} from '../insights/insights-import.ts';

/** The two imports from the companion statistics app, each with a notice of what came of it. */
export function addInsightsButtons({ extensions }: Pick<WorkspaceContext, 'extensions'>): void {
  function button(
    label: string,
    title: string,
    run: () => Promise<{ message: string }> | undefined,
  ): HTMLButtonElement {
    const node = element('button', { type: 'button', className: 'button', title }, label);
    node.addEventListener('click', async () => {
      node.disabled = true;
      setText(node, ui('Importing…'));
      try {
        // The extension is looked up at the click, so it may be registered after the buttons are
        // made. While it is absent, the optional call gives undefined, which the next line turns
        // into an error.
        const summary = await run();
        if (!summary) throw new Error(ui('The Ferlane Insights importer is not ready yet.'));
        extensions.ferlaneNotify?.(summary.message, Number.POSITIVE_INFINITY);
      } catch (error) {
        extensions.ferlaneNotify?.(ui`Ferlane Insights import failed: ${errorText(error)}`, Number.POSITIVE_INFINITY);
      }
      // Reached after success and failure alike, since the catch ends the error; the import can
      // then be started again.
      node.disabled = false;
      setText(node, label);
    });
    return node;
  }

  document.getElementById('settings-insights-action')?.append(
    button(
      ui('Import metadata'),
      ui('Fill missing metadata from matching Ferlane Insights files in the current folder.'),
      () => extensions.ferlaneImportInsightsMetadata?.(),
    ),
    button(
      ui('Import status'),
      ui('Update agency upload status from matching Ferlane Insights files in the current folder.'),
      () => extensions.ferlaneImportInsightsStatus?.(),
    ),
  );
}
