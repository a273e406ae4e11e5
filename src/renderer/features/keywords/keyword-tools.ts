/*
 * Builds the tools around the keyword field and returns early when the page has no such field. One
 * preset list serves both the settings card and the presets panel, so a preset saved on the card
 * shows up in the panel at once. Clicks on the two toggles and the header's `setHidden` all go
 * through `show`, which keeps `opened`, the panels and `aria-expanded` in step.
 */
import { ui } from '../../../shared/ui.ts';
import type { WorkspaceContext } from '../../runtime/context.ts';
import { element } from '../../runtime/elements.ts';
import { createGettyPanel } from './getty/getty-panel.ts';
import { createKeywordHeader } from './getty/keyword-header.ts';
import { createPresetList } from './presets/preset-list.ts';
import { createPresetCard } from './presets/preset-settings.ts';
import { createPresetsPanel } from './presets/presets-panel.ts';
import { createSuggestionsPanel } from './suggestions/suggestions-panel.ts';

interface Tool {
  toggle: HTMLButtonElement;
  open(isOpen: boolean): void;
}

/** Everything around the keyword field: the switch above it to Getty's keywords, suggestions and presets below. */
export function initialize(context: WorkspaceContext): void {
  const field = document.querySelector<HTMLElement>('#metadata-panel .keyword-field');
  if (!field) return;
  const presetList = createPresetList();
  document.getElementById('settings-panel-keywords')?.append(createPresetCard(context, presetList));

  const suggestionsPanel = createSuggestionsPanel(context);
  const presetsPanel = createPresetsPanel(context, presetList);
  const suggestions: Tool = {
    toggle: toggle('keyword-suggestions-toggle', ui('Suggestions'), suggestionsPanel.node.id),
    open: suggestionsPanel.open,
  };
  const presets: Tool = {
    toggle: toggle('keyword-presets-toggle', ui('Presets'), presetsPanel.id),
    open: (isOpen) => {
      presetsPanel.hidden = !isOpen;
    },
  };
  const separator = element('span', { 'aria-hidden': 'true' }, '|');
  const row = element(
    'div',
    { className: 'keyword-tools-switch workflow-tag' },
    suggestions.toggle,
    separator,
    presets.toggle,
  );
  let opened: Tool | null = null;

  /** One at a time, or none. */
  function show(tool: Tool | null): void {
    // Without this, a call for the tool that is open already would close it and open it again.
    if (tool === opened) return;
    opened?.open(false);
    tool?.open(true);
    opened = tool;
    for (const each of [suggestions, presets]) each.toggle.ariaExpanded = String(each === tool);
  }
  for (const tool of [suggestions, presets]) {
    // A click on the toggle of the open tool closes it, since `show` then gets null.
    tool.toggle.addEventListener('click', () => show(opened === tool ? null : tool));
  }

  let openedBefore: Tool | null = null;
  const getty = createGettyPanel(context);
  const header = createKeywordHeader(field, getty, {
    // Neither suggestions nor presets are terms of Getty's.
    setHidden(isHidden) {
      // A repeated call must stop here: a second hide would find `opened` null and forget what was
      // open before the first.
      if (isHidden === row.hidden) return;
      row.hidden = isHidden;
      // Read before `show` below sets `opened` to null.
      if (isHidden) openedBefore = opened;
      // Only presets open again when the row returns; if suggestions were open, both panels stay
      // closed.
      show(!isHidden && openedBefore === presets ? presets : null);
    },
  });
  if (header) field.before(header);
  field.after(row, suggestionsPanel.node, presetsPanel, getty.node);
}

function toggle(className: string, label: string, panel: string): HTMLButtonElement {
  return element('button', { type: 'button', className, 'aria-expanded': 'false', 'aria-controls': panel }, label);
}
