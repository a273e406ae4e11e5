import type { ColorGroup } from '../../../shared/records/asset.ts';
import type { WorkspaceContext } from '../../runtime/context.ts';
import { element } from '../../runtime/elements.ts';
import { ui } from '../../runtime/text.ts';
import type { ColorGroupList } from './color-group-list.ts';

const LONGEST_NAME = 60;
const FIRST_COLOR = '#2563eb';

export interface ColorGroupSettings {
  card: HTMLElement;
  render(): void;
  showFailure(error: unknown): void;
}

/** The card on which the user names colours. */
export function createColorGroupSettings(
  { extensions }: Pick<WorkspaceContext, 'extensions'>,
  list: ColorGroupList,
): ColorGroupSettings {
  const rows = element('div', { className: 'color-group-rows' });
  const status = element('p', { className: 'color-group-status', role: 'status', 'aria-live': 'polite', hidden: true });
  const newName = nameInput('');
  newName.placeholder = ui('Color group name');
  const newColor = colorInput(FIRST_COLOR);

  function say(text: string): void {
    status.textContent = text;
    status.hidden = text === '';
  }

  const showFailure = (error: unknown) => say(error instanceof Error ? error.message : String(error));

  /** Answers whether the changed list was stored. */
  async function save(groups: readonly ColorGroup[]): Promise<boolean> {
    say('');
    try {
      await list.save(groups);
      return true;
    } catch (error) {
      showFailure(error);
      return false;
    }
  }

  async function add(): Promise<void> {
    const name = newName.value.trim();
    const added = { id: crypto.randomUUID(), name, color: newColor.value };
    if (name && (await save([...list.groups(), added]))) newName.value = '';
  }

  async function remove({ id, name }: ColorGroup): Promise<void> {
    const isSure = await extensions.confirmTranslated?.(ui`Delete color group “${name}”?`);
    if (isSure) await save(list.groups().filter((group) => group.id !== id));
  }

  function row(group: ColorGroup): HTMLElement {
    const color = colorInput(group.color);
    const name = nameInput(group.name);
    const removeButton = element('button', { type: 'button', className: 'button quiet' }, ui('Delete'));
    removeButton.addEventListener('click', () => void remove(group));
    const change = async () => {
      const changed = { id: group.id, name: name.value.trim(), color: color.value };
      if (changed.name) await save(list.groups().map((known) => (known.id === group.id ? changed : known)));
    };
    return form(change, color, name, element('button', { className: 'button' }, ui('Save')), removeButton);
  }

  const card = element(
    'section',
    { className: 'setting-card color-group-card' },
    element('h2', {}, ui('Colorgroups')),
    element('p', {}, ui('Create named colors to organize your assets.')),
    rows,
    form(add, newColor, newName, element('button', { className: 'button' }, ui('Add color group'))),
    status,
  );
  return { card, showFailure, render: () => rows.replaceChildren(...list.groups().map(row)) };
}

/** One line of the card: the Enter key does what its first button does. */
function form(submit: () => Promise<void>, ...controls: HTMLElement[]): HTMLElement {
  const node = element('form', { className: 'color-group-form' }, ...controls);
  node.addEventListener('submit', (event) => {
    event.preventDefault();
    void submit();
  });
  return node;
}

function colorInput(value: string): HTMLInputElement {
  return element('input', { type: 'color', value, 'aria-label': ui('Group color') });
}

function nameInput(value: string): HTMLInputElement {
  const label = ui('Color group name');
  return element('input', { value, maxLength: LONGEST_NAME, required: true, autocomplete: 'off', 'aria-label': label });
}
