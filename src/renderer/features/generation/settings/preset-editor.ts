/*
 * Builds the settings page's tab row, with the global form or one preset's editor below it.
 * `active` decides which of the two is visible, and `openPresetTab` is where the view switches: it
 * asks about unsaved edits, fills the form and draws the tabs again. Saving and deleting first
 * replace the list in `presets` and then write to the assets whose `aiPresetId` names the preset,
 * because these hold settings of their own that don't change with the list. Both wait for storage,
 * so state that the redraw needs is set before the first wait.
 */
import { trimmedText } from '../../../../shared/rules/text.ts';
import { ui } from '../../../../shared/ui.ts';
import type { WorkspaceContext } from '../../../runtime/context.ts';
import { element, setText } from '../../../runtime/elements.ts';
import { type AssetKey, assetKey } from '../../../runtime/keys.ts';
import { normalizeSettings, validate } from './ai-settings.ts';
import type { GlobalSettings } from './global-settings.ts';
import { type AiPreset, LONGEST_NAME } from './preset-records.ts';
import type { Presets } from './presets.ts';
import { readForm } from './setting-controls.ts';
import { createSettingsForm } from './settings-form.ts';

interface Parts {
  presets: Presets;
  global: GlobalSettings;
}

interface PresetEditor {
  /** The section of the settings page: its tabs, and below them the global form or one preset's. */
  section: HTMLElement;
  renderPresetTabs(): void;
}

/** Where the user edits the settings of all assets, and named ones that single assets follow. */
export function createPresetEditor(context: WorkspaceContext, { presets, global }: Parts): PresetEditor {
  const { bindings, extensions, state } = context;
  const form = createSettingsForm('preset');
  const description = element('p');
  const tabs = element('div', {
    className: 'view-tabs ai-preset-tabs',
    role: 'tablist',
    'aria-label': ui('AI settings profiles'),
  });
  const heading = element('h3');
  const remove = element('button', { type: 'button', className: 'button quiet' }, ui('Delete preset'));
  const save = element('button', { type: 'button', className: 'button primary' });
  const nameField = element('input', {
    type: 'text',
    maxLength: LONGEST_NAME,
    autocomplete: 'off',
    placeholder: ui('Name this preset'),
  });
  const status = element('p', { className: 'ai-preset-status caption', role: 'status', 'aria-live': 'polite' });
  const editor = element(
    'div',
    { id: 'ai-preset-editor', className: 'ai-preset-editor', role: 'tabpanel', hidden: true },
    element(
      'header',
      {},
      heading,
      element('p', {}, ui('Give this preset a name and customize its AI settings.')),
      remove,
      save,
    ),
    element('label', { className: 'ai-setting-row' }, element('span', {}, ui('Preset name')), nameField),
    status,
    form.node,
  );
  const section = element(
    'section',
    { className: 'ai-settings-section' },
    element('header', {}, element('h2', {}, ui('AI settings')), description),
    tabs,
    global.form.node,
    editor,
  );

  /** "global", "new" or a preset's id. */
  let active = 'global';
  // Set by `input` events, which come from the user and not from values assigned by code. Filling
  // the form for another preset therefore doesn't count as an edit.
  let hasUnsavedChanges = false;

  function showStatus(text: string, isError = false): void {
    setText(status, text);
    status.classList.toggle('failed', isError);
  }

  function showPreset(preset: AiPreset | undefined): void {
    setText(heading, preset?.name ?? ui('New preset'));
    // A name the user chose must not be translated by the browser, whereas the words "New preset"
    // may be.
    heading.translate = !preset;
    setText(save, preset ? ui('Save changes') : ui('Save preset'));
    remove.hidden = !preset;
  }

  function renderPresetTabs(): void {
    const entries: [id: string, text: string, isOwn?: boolean][] = [
      ['global', ui('Global settings')],
      ...presets.list().map(({ id, name }): [string, string, boolean] => [id, name, true]),
      ['new', ui('+ Add preset')],
    ];
    // Replacing the children removes the focused button from the page, so this has to be asked
    // before. Afterwards the focus goes to the new active tab, which is what lets the arrow keys
    // be pressed repeatedly.
    const focused = tabs.contains(document.activeElement);
    tabs.replaceChildren(
      ...entries.map(([id, text, isOwn]) =>
        element(
          'button',
          {
            type: 'button',
            className: id === active ? 'tab active' : 'tab',
            role: 'tab',
            'aria-selected': String(id === active),
            'aria-controls': id === 'global' ? 'ai-global-settings' : editor.id,
            tabIndex: id === active ? 0 : -1,
            translate: isOwn ? 'no' : 'yes',
            dataset: { preset: id },
            onclick: () => void openPresetTab(id),
          },
          text,
        ),
      ),
    );
    if (focused) tabs.querySelector<HTMLElement>('.active')?.focus();
  }

  // Answers whether the asked tab is open now; false means the user kept the unsaved changes. With
  // `force` there is no question and nothing to wait for, so the whole switch is done when the
  // call returns.
  async function openPresetTab(id: string, force = false): Promise<boolean> {
    if (id === active && !force) return true;
    if (hasUnsavedChanges && !force) {
      const question = ui('Discard unsaved changes to this preset?');
      if (!(await extensions.confirmTranslated?.(question))) return false;
    }
    // An id that is neither "new" nor in the list opens the global tab, for example that of a
    // preset deleted in the meantime.
    const preset = presets.find(id);
    active = preset || id === 'new' ? id : 'global';
    hasUnsavedChanges = false;
    const isGlobal = active === 'global';
    global.form.node.hidden = !isGlobal;
    editor.hidden = isGlobal;
    setText(
      description,
      isGlobal
        ? ui('Global defaults · Individual assets can override')
        : ui('Named presets have their own AI settings.'),
    );
    if (!isGlobal) {
      nameField.value = preset?.name ?? '';
      // A new preset starts from the global settings as last accepted, not from what the global
      // form shows: a value that failed validation there isn't copied.
      form.fillForm(preset?.settings ?? global.current());
      showPreset(preset);
      showStatus('');
    }
    renderPresetTabs();
    return true;
  }

  async function savePreset(): Promise<void> {
    const name = trimmedText(nameField.value);
    // The preset being edited is left out, so it can keep its name. Case doesn't count: "Forest"
    // is refused while another preset is called "forest".
    const isTaken = presets.list().some((other) => other.id !== active && isSameName(other.name, name));
    const values = readForm(form.node);
    const problem =
      (!name && ui('Enter a preset name.')) ||
      (isTaken && ui('A preset with this name already exists.')) ||
      validate(values);
    if (problem) {
      showStatus(problem, true);
      if (!name) nameField.focus();
      return;
    }
    // An edited preset keeps its id, since the assets refer to it by that; only a new one gets a
    // fresh id.
    const known = presets.find(active);
    const preset: AiPreset = { id: known?.id ?? crypto.randomUUID(), name, settings: normalizeSettings(values) };
    // `savePresets` swaps the list and reports the change before it waits, so a redraw from there
    // must already find the new id here. Clearing the flag before the wait means that edits typed
    // while saving set it again and still count as unsaved.
    active = preset.id;
    hasUnsavedChanges = false;
    showPreset(preset);
    const list = presets.list();
    const failure = await presets.savePresets(
      known ? list.map((other) => (other === known ? preset : other)) : [...list, preset],
    );
    if (failure) {
      showStatus(ui`Saved locally, but could not save the preference: ${failure}`, true);
      return;
    }
    // Each follower gets the new settings written into it. A preset that was just created has no
    // followers yet, so the list is empty then.
    const { failed } = await bindings.changeAssets(followersOf(preset.id), () => ({ aiSettings: preset.settings }), {
      inLibraryOnly: true,
    });
    const hasFailed = (await failed).size > 0;
    // Another preset is open by now.
    if (active !== preset.id) return;
    const partly = ui`Saved “${name}”, but could not update every linked asset.`;
    showStatus(hasFailed ? partly : ui`Saved “${name}”.`, hasFailed);
  }

  async function deletePreset(): Promise<void> {
    const preset = presets.find(active);
    if (!preset || !(await extensions.confirmTranslated?.(ui`Delete the preset “${preset.name}”?`))) return;
    const followers = followersOf(preset.id);
    // Not awaited yet: the list is already without the preset when this returns, so the tabs drawn
    // next no longer show it, and the page needn't wait for the library.
    const saving = presets.savePresets(presets.list().filter((other) => other !== preset));
    void openPresetTab('global', true);
    // The button that was pressed has gone with the preset.
    tabs.querySelector<HTMLElement>('.active')?.focus();
    const failure = await saving;
    if (failure) {
      global.form.showMessage(ui`Saved locally, but could not save the preference: ${failure}`, true);
      return;
    }
    // They keep the preset's last settings as their own.
    await bindings.changeAssets(followers, () => ({ aiPresetId: undefined }), { inLibraryOnly: true });
    global.form.showMessage(ui`Deleted preset “${preset.name}”.`);
  }

  const followersOf = (id: string): AssetKey[] =>
    state.assets.items.filter(({ metadata }) => metadata?.aiPresetId === id).map(assetKey);

  const noteChange = () => {
    hasUnsavedChanges = true;
  };
  nameField.addEventListener('input', noteChange);
  form.node.addEventListener('input', noteChange);
  save.addEventListener('click', () => void savePreset());
  remove.addEventListener('click', () => void deletePreset());
  tabs.addEventListener('keydown', (event) => {
    const all = [...tabs.querySelectorAll<HTMLElement>('.tab')];
    const place = all.indexOf(document.activeElement as HTMLElement);
    // The modulo below makes the arrows wrap. With four tabs, left from the first gives 0 - 1 + 4
    // = 3, the last; right from the last gives 4, and 4 % 4 = 0. Other keys give undefined and
    // keep their usual effect.
    const next = { ArrowRight: place + 1, ArrowLeft: place - 1 + all.length, Home: 0, End: all.length - 1 }[event.key];
    if (next === undefined || place < 0) return;
    event.preventDefault();
    void openPresetTab(all[next % all.length]?.dataset.preset ?? 'global');
  });
  global.form.node.id = 'ai-global-settings';
  // Forced because "global" is already active: without it the call would return at once, leaving
  // the tabs and the description empty.
  void openPresetTab('global', true);
  return { section, renderPresetTabs };
}

const isSameName = (one: string, other: string): boolean => one.toLocaleLowerCase() === other.toLocaleLowerCase();
