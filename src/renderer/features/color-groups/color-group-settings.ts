import type { ColorGroup } from '../../../shared/records/asset.ts';
import { ui } from '../../../shared/ui.ts';
import { errorText } from '../../../shared/values.ts';
import type { WorkspaceContext } from '../../runtime/context.ts';
import { element } from '../../runtime/elements.ts';
import { placeChildren, removeAfter } from '../../runtime/place-children.ts';
import type { ColorGroupList } from './color-group-list.ts';

const LONGEST_NAME = 60;
const FIRST_COLOR = '#2563eb';

interface ColorGroupSettings {
  card: HTMLElement;
  render(): void;
  showFailure(error: unknown): void;
}

interface Row {
  node: HTMLElement;
  color: HTMLInputElement;
  name: HTMLInputElement;
  /** The group as the inputs were filled with it. */
  shown: ColorGroup | null;
}

/** The card on which the user names colours. */
export function createColorGroupSettings(
  { extensions }: Pick<WorkspaceContext, 'extensions'>,
  list: ColorGroupList,
): ColorGroupSettings {
  const rows = new Map<string, Row>();
  const rowList = element('div', { className: 'color-group-rows' });
  const status = element('p', { className: 'color-group-status', role: 'status', 'aria-live': 'polite', hidden: true });
  const newName = nameInput('');
  newName.placeholder = ui('Color group name');
  const newColor = colorInput(FIRST_COLOR);

  function say(text: string): void {
    status.textContent = text;
    status.hidden = text === '';
  }

  const showFailure = (error: unknown) => say(errorText(error));

  /** Answers whether the changed list was stored. */
  async function save(change: Parameters<ColorGroupList['save']>[0]): Promise<boolean> {
    say('');
    try {
      await list.save(change);
      return true;
    } catch (error) {
      showFailure(error);
      return false;
    }
  }

  async function add(): Promise<void> {
    const name = newName.value.trim();
    const added = { id: crypto.randomUUID(), name, color: newColor.value };
    if (name && (await save((groups) => [...groups, added]))) newName.value = '';
  }

  const addButton = element('button', { className: 'button' }, ui('Add color group'));

  async function remove(id: string): Promise<void> {
    const name = list.find(id)?.name ?? '';
    const isSure = await extensions.confirmTranslated?.(ui`Delete color group “${name}”?`);
    if (!isSure || !(await save((groups) => groups.filter((group) => group.id !== id)))) return;
    // The row that was left for the question is gone.
    if (document.activeElement === document.body) addButton.focus();
  }

  function createRow({ id }: ColorGroup): Row {
    const color = colorInput(FIRST_COLOR);
    const name = nameInput('');
    const change = async () => {
      const changed = { id, name: name.value.trim(), color: color.value };
      if (changed.name) await save((groups) => groups.map((group) => (group.id === id ? changed : group)));
    };
    const removeButton = element('button', { type: 'button', className: 'button quiet' }, ui('Delete'));
    removeButton.addEventListener('click', () => void remove(id));
    const node = form(change, color, name, element('button', { className: 'button' }, ui('Save')), removeButton);
    return { node, color, name, shown: null };
  }

  /** What is being typed into the row of an unchanged group stays. */
  function render(): void {
    const nodes = list.groups().map((group) => {
      const row = rows.get(group.id) ?? createRow(group);
      rows.set(group.id, row);
      if (row.shown?.name !== group.name || row.shown.color !== group.color) {
        row.color.value = group.color;
        row.name.value = group.name;
        row.shown = group;
      }
      return row.node;
    });
    placeChildren(rowList, nodes);
    removeAfter(rowList, nodes.length);
  }

  const card = element(
    'section',
    { className: 'setting-card color-group-card' },
    element('h2', {}, ui('Colorgroups')),
    element('p', {}, ui('Create named colors to organize your assets.')),
    rowList,
    form(add, newColor, newName, addButton),
    status,
  );
  return { card, showFailure, render };
}

/** One line of the card: the Enter key does what its first button does. */
function form(submit: () => Promise<void>, ...controls: HTMLElement[]): HTMLElement {
  const node = element('form', { className: 'color-group-form', noValidate: true }, ...controls);
  node.addEventListener('submit', (event) => {
    event.preventDefault();
    const missing = node.querySelector<HTMLElement>(':invalid');
    if (missing) missing.focus();
    else void submit();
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
