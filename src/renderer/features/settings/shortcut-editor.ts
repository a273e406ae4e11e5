import { ui } from '../../../shared/ui.ts';
import type { WorkspaceContext } from '../../runtime/context.ts';
import { element, setText } from '../../runtime/elements.ts';
import { type ShortcutDefinition, type ShortcutId, shortcutDefinitions } from '../../shell/shortcut-definitions.ts';
import { createStatusLine } from './status-line.ts';

const KEYS_ALONE = /^(Arrow\w+|Space|F\d+)$/;
const RESERVED = new Set(['Mod+Q', 'Mod+W', 'Mod+Tab']);

/** The list of shortcuts, each with a button that takes the next key press as its new binding. */
export function createShortcutEditor({ extensions }: Pick<WorkspaceContext, 'extensions'>): HTMLElement[] {
  const { ferlaneShortcuts: shortcuts } = extensions;
  if (!shortcuts) return [];
  const status = createStatusLine();
  const buttons = new Map<ShortcutId, HTMLButtonElement>();
  let recorded: ShortcutDefinition | null = null;

  function render(): void {
    for (const definition of shortcutDefinitions) {
      const { id, label } = definition;
      const button = buttons.get(id);
      if (!button) continue;
      const binding = shortcuts?.display(shortcuts.bindings[id]) ?? '';
      const isRecorded = definition === recorded;
      setText(button, isRecorded ? ui('Press keys…') : binding);
      button.setAttribute('aria-pressed', String(isRecorded));
      button.setAttribute('aria-label', ui`Change shortcut for ${label}, currently ${binding}`);
    }
  }

  function record(definition: ShortcutDefinition | null, message: string, kind?: 'error'): void {
    recorded = definition;
    render();
    status.say(message, kind);
  }

  function press(event: KeyboardEvent): void {
    if (!recorded || !shortcuts) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    const binding = shortcuts.fromEvent(event);
    if (event.key === 'Escape') record(null, ui('Shortcut change canceled.'));
    else if (binding) take(recorded, binding);
  }

  function take(definition: ShortcutDefinition, binding: string): void {
    const refusal = refusalOf(binding) ?? shortcuts?.set(definition.id, binding);
    if (refusal) status.say(refusal, 'error');
    else record(null, ui('Shortcut saved.'));
  }

  function row(definition: ShortcutDefinition): HTMLElement {
    const button = element('button', { type: 'button', className: 'key' });
    buttons.set(definition.id, button);
    button.addEventListener('click', () => {
      const isStarting = definition !== recorded;
      record(isStarting ? definition : null, isStarting ? ui('Press a key combination. Press Escape to cancel.') : '');
      button.focus();
    });
    return element('div', { className: 'shortcut-row' }, element('span', {}, definition.label), button);
  }

  const groups = [...new Set(shortcutDefinitions.map(({ group }) => group))];
  const list = element(
    'div',
    { className: 'shortcut-list' },
    ...groups.map((group) => {
      const members = shortcutDefinitions.filter((definition) => definition.group === group);
      return element('section', {}, element('h3', {}, group), ...members.map(row));
    }),
  );
  // Ahead of every other use of the keys.
  window.addEventListener(
    'keydown',
    (event) => {
      if (event.target instanceof Node && list.contains(event.target)) press(event);
    },
    true,
  );

  const restore = element('button', { type: 'button', className: 'button' }, ui('Restore default shortcuts'));
  restore.addEventListener('click', () => {
    shortcuts.reset();
    record(null, ui('Default shortcuts restored.'));
  });
  render();
  return [
    element(
      'p',
      { className: 'settings-intro' },
      ui(
        'Choose a shortcut, then press the new key combination. Changes apply immediately and are saved on this device.',
      ),
    ),
    list,
    element('div', { className: 'setting-actions pinned' }, restore, status.node),
  ];
}

function refusalOf(binding: string): string | null {
  if (!/^(Mod|Control|Alt|Shift)\+/.test(binding) && !KEYS_ALONE.test(binding)) {
    return ui('Use a modifier such as Command or Control for letter keys.');
  }
  return RESERVED.has(binding) ? ui('This combination is reserved by the system. Choose another.') : null;
}
