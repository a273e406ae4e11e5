/*
 * Moves elements of the inspector into two-column wrappers for the detached window, one wrapper
 * for either layout, and takes them apart again. When it is created, a mark is left at the home of
 * the parts that will move, and both ways back rely on these marks. The two wrappers want the same
 * preview and heading, so one has to be dissolved before the other is built: the caller runs
 * leaveFirstLayout ahead of showSecondLayout, while showFirstLayout undoes the second by itself.
 * Two variables hold what is built at present, and null in them means that there is nothing to
 * undo.
 */
import { element } from '../../../runtime/elements.ts';
import type { LayoutParts } from './layout-parts.ts';

interface DetachedOverview {
  /** Before the parts that both windows have are moved. */
  leaveFirstLayout(): void;
  showFirstLayout(): void;
  showSecondLayout(): void;
}

/**
 * The detached window has room for the picture beside words: with the texts in the first layout, with heading, button
 * and steps in the second.
 */
export function createDetachedOverview(parts: LayoutParts, steps: HTMLElement): DetachedOverview {
  const { preview, heading, title, description, locationRow, generateRow, sourceSlot, technicalCard } = parts;
  // An empty comment node draws nothing and stays put when its part moves away, so it still tells
  // the home after the neighbours have gone too. A missing part gives an empty array, which
  // flatMap drops.
  const places = [title, description, locationRow, preview, heading, steps].flatMap((part) => {
    if (!part) return [];
    const place = document.createComment('');
    part.before(place);
    return [[part, place] as const];
  });
  const texts = [title, description, locationRow].filter((part) => part !== null);
  let assetOverview: HTMLElement | null = null;
  let workflow: { node: HTMLElement; undo(): void } | null = null;

  function putBack(...wanted: (HTMLElement | null)[]): void {
    for (const [part, place] of places) if (wanted.includes(part)) place.after(part);
  }

  /** One line for the file's facts and what can be done with it, and one for the button. */
  function arrangeHeading() {
    const facts = heading.querySelector<HTMLElement>('#technical-line');
    const actions = heading.querySelector<HTMLElement>('.asset-heading-actions');
    const button = generateRow.querySelector<HTMLElement>('.generate-metadata-button');
    const feedback = generateRow.querySelector<HTMLElement>('.metadata-generate-feedback');
    const buttons = generateRow.querySelector<HTMLElement>('.metadata-generation-buttons');
    const status = element('div', { className: 'workflow-status' });
    facts?.before(status);
    status.append(...[facts, actions].filter((part) => part !== null));
    const generation = element('div', { className: 'workflow-generation' });
    generation.append(...[button, sourceSlot, feedback].filter((part) => part !== null));
    heading.append(generation);
    return () => {
      if (button) buttons?.prepend(button);
      generateRow.prepend(...[feedback, sourceSlot].filter((part) => part !== null));
      if (facts) status.before(facts);
      if (actions) heading.append(actions);
      status.remove();
      generation.remove();
    };
  }

  return {
    leaveFirstLayout() {
      if (!assetOverview) return;
      // The parts go home first, since removing the wrapper would take them out of the document
      // with it.
      putBack(...texts, preview, heading);
      assetOverview.remove();
      assetOverview = null;
    },
    showFirstLayout() {
      // The preview must be home again before the first wrapper is built, because that wrapper is
      // inserted where the preview stands.
      workflow?.undo();
      workflow = null;
      if (!assetOverview) {
        const column = element('div', { className: 'detached-asset-preview-column' });
        assetOverview = element(
          'div',
          { className: 'detached-asset-overview' },
          column,
          element('div', { className: 'detached-asset-info' }),
        );
        // The wrapper takes the preview's place before the preview moves into it. The other way
        // round it would have to be inserted into itself, which the DOM refuses.
        preview.before(assetOverview);
        column.append(preview, heading);
      }
      // Done even when the wrapper exists already, because arrangeTabs has just put the location
      // row back into the form.
      assetOverview.lastElementChild?.append(...texts);
    },
    showSecondLayout() {
      if (!workflow) {
        const column = element('div', { className: 'workflow-preview-column' });
        const details = element('div', { className: 'workflow-details-column' });
        const node = element('div', { className: 'workflow-overview' }, column, details);
        preview.before(node);
        column.append(preview);
        details.append(heading, steps);
        const restoreHeading = arrangeHeading();
        workflow = {
          node,
          undo() {
            technicalCard?.classList.remove('workflow-technical');
            restoreHeading();
            putBack(preview, heading, steps);
            node.remove();
          },
        };
      }
      technicalCard?.classList.add('workflow-technical');
      // The card has no mark in `places`. On the way back to the first layout, `apply` has moved
      // it to the metadata panel before `undo` removes this column.
      if (technicalCard) steps.before(technicalCard);
    },
  };
}
