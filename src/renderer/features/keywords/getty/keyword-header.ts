/*
 * Gathers the label and the actions of a keyword field in one row with two buttons, one for the
 * asset's own keywords and one for Getty's. setGettyMode() sets both buttons, the delete buttons,
 * the tools below and the panel together, so that they cannot disagree. In return the panel
 * reports its count after each drawing. Placing the row is left to the caller.
 */
import { ui } from '../../../../shared/ui.ts';
import { element, setText } from '../../../runtime/elements.ts';
import type { GettyPanel } from './getty-panel.ts';

interface ToolsBelow {
  setHidden(isHidden: boolean): void;
}

/** The line above the keyword field: it switches between the asset's own keywords and those for Getty. */
export function createKeywordHeader(field: HTMLElement, getty: GettyPanel, tools: ToolsBelow): HTMLElement | null {
  const label = field.querySelector<HTMLElement>('.field-label-text');
  const actions = field.querySelector<HTMLElement>('.keyword-field-actions');
  const deleteOwn = actions?.querySelector<HTMLElement>('.delete-all-keywords');
  // Checked before anything is touched, so a field that lacks one of the parts stays as it was.
  if (!label || !actions || !deleteOwn) return null;
  // An id may stand only once on a page, so an existing count is left in place.
  if (!document.getElementById('keyword-count')) {
    label.append(' ', element('span', { id: 'keyword-count', className: 'keyword-count' }));
  }

  const own = element(
    'button',
    { type: 'button', className: 'keyword-source-toggle', 'aria-label': ui('Show original keywords') },
    label,
  );
  const count = element('span', { className: 'getty-keywords-count' });
  const toggle = element(
    'button',
    { type: 'button', className: 'getty-keywords-toggle workflow-tag', 'aria-controls': getty.node.id },
    'Getty',
    count,
  );
  const deleteGetty = element(
    'button',
    {
      type: 'button',
      tabIndex: -1,
      className: 'delete-all-keywords getty-delete-all text-button',
      title: ui('Delete all Getty keywords'),
      'aria-label': ui('Delete all Getty keywords'),
      onclick: getty.deleteAll,
    },
    ui('Delete all'),
  );
  actions.append(deleteGetty);
  const row = element('div', { className: 'keyword-header-row workflow-tag' }, own, toggle, actions);
  field.setAttribute('aria-label', ui('Keywords'));

  function setGettyMode(isOn: boolean): void {
    own.ariaPressed = String(!isOn);
    toggle.ariaPressed = String(isOn);
    // On its way from field to field, the Tab key stops only at what would change something.
    own.tabIndex = isOn ? 0 : -1;
    toggle.tabIndex = isOn ? -1 : 0;
    toggle.ariaExpanded = String(isOn);
    field.classList.toggle('getty-keyword-mode', isOn);
    // Type narrowing from the check above does not reach into a hoisted function, hence the
    // question mark.
    deleteOwn?.toggleAttribute('hidden', isOn);
    deleteGetty.hidden = !isOn;
    tools.setHidden(isOn);
    getty.open(isOn);
  }
  own.addEventListener('click', () => setGettyMode(false));
  toggle.addEventListener('click', () => setGettyMode(true));
  // The panel calls this back at once, so the count and the disabled state are set before the row
  // is shown.
  getty.onDrawn((number) => {
    setText(count, ` (${number})`);
    toggle.setAttribute('aria-label', ui`Show Getty keywords, ${number}`);
    deleteGetty.disabled = number === 0;
  });
  // Starts with the asset's own keywords, which also closes the panel and shows the tools.
  setGettyMode(false);
  return row;
}
