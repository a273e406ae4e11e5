/*
 * Switches the inspector between two arrangements by moving the same elements about, so what was
 * typed and the listeners stay with them. `apply` does the whole change: it runs at the start with
 * the stored choice, on a choice in the settings, and when another window stores a different one.
 * The fields and buttons move first, then the detached window, if this is one, gathers its parts
 * around them. Two window events enclose the moves for whoever has to act before or after.
 */
import type { WorkspaceContext } from '../../../runtime/context.ts';
import { element } from '../../../runtime/elements.ts';
import { moveBefore, placeChildren } from '../../../runtime/place-children.ts';
import { createDetachedOverview } from './detached-overview.ts';
import { type LayoutParts, prepareParts } from './layout-parts.ts';
import { createWorkflowSteps } from './workflow-steps.ts';

type Layout = 'current' | 'ai-workspace';

const STORAGE_KEY = 'ferlane.inspectorLayout';
const FORMER_KEY = 'ferlane.toolbarDisplay';

/** Arranges the inspector's controls as tabs, or in steps below a row that generates; the settings have the choice. */
export function initialize({ actions, bindings }: WorkspaceContext): void {
  const parts = prepareParts();
  const card = document.getElementById('inspector-layout-card');
  if (!parts || !card) return;
  const { shell, heading, metadataPanel, technicalCard, copyWords, pasteButton } = parts;
  const steps = createWorkflowSteps(parts, () => actions.renderAgencies());
  // The steps have to stand in the document before createDetachedOverview runs, which leaves a
  // mark in front of them; a node without a parent cannot get one.
  heading.after(steps.node);
  const generateLine = element('div', { className: 'inspector-generate-line' });
  const detached = bindings.inspectorPopout ? createDetachedOverview(parts, steps.node) : null;
  const choices = [...card.querySelectorAll<HTMLInputElement>('input[name="inspector-layout"]')];

  // `isStored` is false for a layout that came from storage, so that it is not written back.
  function apply(layout: Layout, isStored = true): void {
    window.dispatchEvent(new Event('ferlane:inspector-layout-changing'));
    const isSteps = layout === 'ai-workspace';
    // Brings the texts, preview and heading home before arrangeSteps places things relative to
    // them. For the opposite change, showFirstLayout undoes the second layout after arrangeTabs
    // has run.
    if (isSteps) detached?.leaveFirstLayout();
    shell.dataset.inspectorLayout = layout;
    for (const choice of choices) choice.checked = choice.value === layout;
    // In the detached window's steps the card is left alone here, as showSecondLayout puts it
    // above the steps.
    if (technicalCard && !(detached && isSteps)) moveBefore(metadataPanel, technicalCard, null);
    for (const { row, [layout]: fields } of parts?.rows ?? []) {
      if (row)
        placeChildren(
          row,
          fields.filter((field) => field !== null),
        );
    }
    if (parts && isSteps) arrangeSteps(parts, detached ? null : generateLine, steps.node);
    else if (parts) arrangeTabs(parts, generateLine);
    // Entering the steps starts at the first one. This also sets the dataset entry by which
    // arrangeTabs later knows that the steps were shown.
    if (isSteps) steps.show('describe');
    if (isSteps) detached?.showSecondLayout();
    else detached?.showFirstLayout();
    // Without a generate line, arrangeSteps has left these two buttons where they were, so they
    // join the heading's actions here.
    if (detached && isSteps) heading.querySelector('.asset-heading-actions')?.append(copyWords, pasteButton);
    window.dispatchEvent(new Event('ferlane:inspector-layout-changed'));
    if (isStored) localStorage.setItem(STORAGE_KEY, layout);
  }

  // It has one line at most agencies.
  document.getElementById('title-input')?.addEventListener('keydown', (event) => {
    if (event.key === 'Enter') event.preventDefault();
  });
  card.hidden = false;
  for (const choice of choices) choice.addEventListener('change', () => apply(layoutFrom(choice.value)));
  // The browser sends this event to the other windows of the same origin, not to the one that
  // wrote. A removed entry has the value null and so leads to 'current'.
  window.addEventListener('storage', ({ key, newValue }) => {
    const layout = layoutFrom(newValue);
    if (key === STORAGE_KEY && layout !== shell.dataset.inspectorLayout) apply(layout, false);
  });
  apply(storedLayout());
}

const layoutFrom = (value: unknown): Layout => (value === 'ai-workspace' ? value : 'current');

/**
 * The former key counts only while nothing is stored under the present one. As `apply` stores its
 * layout at the start, a former 'settings-tab' becomes 'ai-workspace' once and is not asked again
 * while that entry exists.
 */
function storedLayout(): Layout {
  const stored = localStorage.getItem(STORAGE_KEY);
  if (stored !== null) return layoutFrom(stored);
  return localStorage.getItem(FORMER_KEY) === 'settings-tab' ? 'ai-workspace' : 'current';
}

/** Without a line of its own above the steps, the row that generates stands in the panel. */
function arrangeSteps(parts: LayoutParts, generateLine: HTMLElement | null, steps: HTMLElement): void {
  const { generateRow, metadataPanel, copyWords, pasteButton, copyActions, sourceRow, useGlobal, locationRow } = parts;
  if (generateLine) {
    steps.before(generateLine);
    generateLine.append(generateRow, copyWords, pasteButton);
  } else {
    metadataPanel.append(generateRow);
  }
  if (copyActions) parts.keywords.append(copyActions);
  if (sourceRow) parts.sourceSlot.append(sourceRow);
  if (useGlobal) useGlobal.hidden = false;
  locationRow?.classList.add('workflow-describe');
  if (locationRow) parts.description.after(locationRow);
}

/**
 * Takes back what arrangeSteps did, and also runs at a start in this layout, when there is nothing
 * to take back.
 */
function arrangeTabs(parts: LayoutParts, generateLine: HTMLElement): void {
  const { generateRow, pasteButton, copyActions, sourceRow, useGlobal, locationRow, afterLocation, tabs, shell } =
    parts;
  parts.review.before(generateRow);
  generateLine.remove();
  if (copyActions) generateRow.append(copyActions);
  copyActions?.prepend(parts.copyWords);
  tabs.append(pasteButton);
  if (sourceRow) useGlobal?.before(sourceRow);
  if (useGlobal) useGlobal.hidden = true;
  locationRow?.classList.remove('workflow-describe');
  if (locationRow) afterLocation?.before(locationRow);
  // No step means that the steps were not shown, so the open tab stays as it is. Otherwise `show`
  // has switched the panels without the tabs, and the click on the metadata tab hands them back.
  if (shell.dataset.workflowStep === undefined) return;
  delete shell.dataset.workflowStep;
  tabs.querySelector<HTMLElement>('[data-tab="metadata"]')?.click();
}
