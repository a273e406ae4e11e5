/*
 * Builds the numbered buttons of the second layout and changes its steps. The buttons, the way
 * back from the AI settings and the list of sources all lead to `show`, which notes the step on
 * the shell, activates the panel, marks the button and then calls `onShown`.
 */
import { ui } from '../../../../shared/ui.ts';
import { element } from '../../../runtime/elements.ts';
import type { LayoutParts } from './layout-parts.ts';

/**
 * The order of the entries gives the numbers on the buttons, from 1 for `describe` to 4 for
 * `submit`.
 */
const steps = {
  describe: ui('Describe'),
  tag: ui('Tag'),
  categorize: ui('Categorize'),
  submit: ui('Submit'),
};

/** "ai" is reached from the settings source only. */
type Step = keyof typeof steps | 'ai';

interface WorkflowSteps {
  node: HTMLElement;
  show(step: Step): void;
}

/**
 * The second layout shows the form in steps. The style sheet knows which sections belong to which; `onShown` follows each
 * change of the panel.
 */
export function createWorkflowSteps(parts: LayoutParts, onShown: () => void): WorkflowSteps {
  const { shell, metadataPanel, deliveryPanel, aiPanel } = parts;
  const buttons = Object.entries(steps).map(([step, label], index) => {
    const button = element(
      'button',
      { type: 'button', className: 'tab', dataset: { step } },
      element('span', {}, String(index + 1)),
      ' ',
      label,
    );
    button.addEventListener('click', () => show(step as Step));
    return button;
  });

  function show(step: Step): void {
    shell.dataset.workflowStep = step;
    // Steps without an entry here, such as 'tag', fall back to the metadata panel. They share it,
    // and only the step noted on the shell tells them apart.
    const panel = { submit: deliveryPanel, ai: aiPanel }[step as string] ?? metadataPanel;
    for (const one of [metadataPanel, deliveryPanel, aiPanel]) one.classList.toggle('active', one === panel);
    for (const button of buttons) {
      // "ai" has no button of its own, so Describe stays marked, where the back button leads.
      const isCurrent = button.dataset.step === (step === 'ai' ? 'describe' : step);
      button.classList.toggle('active', isCurrent);
      if (isCurrent) button.setAttribute('aria-current', 'step');
      else button.removeAttribute('aria-current');
    }
    onShown();
  }

  const back = element('button', { type: 'button', className: 'button quiet workflow-back' }, ui('← Back to Describe'));
  back.addEventListener('click', () => show('describe'));
  aiPanel.prepend(back);
  // This listener stays in both layouts, hence the question about the layout at the moment of the
  // change.
  document.getElementById('ai-source-select')?.addEventListener('change', ({ target }) => {
    const isOwn = target instanceof HTMLSelectElement && target.value === 'custom';
    if (isOwn && shell.dataset.inspectorLayout === 'ai-workspace') show('ai');
  });
  return {
    node: element('nav', { className: 'workflow-steps', 'aria-label': ui('Metadata workflow') }, ...buttons),
    show,
  };
}
