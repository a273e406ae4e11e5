import { ui } from '../../../../shared/ui.ts';
import { isRecord } from '../../../../shared/values.ts';
import type { WorkspaceContext } from '../../../runtime/context.ts';
import { readStoredRecord } from '../../../runtime/page-storage.ts';
import { normalizeSettings, validate } from './ai-settings.ts';
import { type FormValues, readForm } from './setting-controls.ts';
import { createSettingsForm, type SettingsForm } from './settings-form.ts';
import { createStoredPreference } from './stored-settings.ts';

export interface GlobalSettings {
  form: SettingsForm;
  /** As last stored. The form may hold values that cannot be. */
  current(): FormValues;
  /** Takes over what the library holds; to be called once everything that follows the settings is there. */
  load(): Promise<void>;
}

/** The settings of every asset that has none of its own. Each change in their form is stored at once. */
export function createGlobalSettings({ api }: Pick<WorkspaceContext, 'api'>, onChange: () => void): GlobalSettings {
  const store = createStoredPreference(api, 'aiSettings', 'Unable to load global AI settings:');
  const form = createSettingsForm('global');
  let current: FormValues = normalizeSettings(readStoredRecord('ferlane.aiSettings'));
  form.fillForm(current);

  async function persistGlobalSettings(): Promise<boolean> {
    const values = readForm(form.node);
    const problem = validate(values);
    if (problem) {
      form.showMessage(problem, true);
      return false;
    }
    current = values;
    onChange();
    const failure = await store.save(values);
    form.showMessage(
      failure ? ui`Could not save settings: ${failure}` : ui('Global AI settings saved.'),
      failure !== '',
    );
    return failure === '';
  }

  form.node.addEventListener('change', () => void persistGlobalSettings());
  return {
    form,
    current: () => current,
    async load() {
      const stored = await store.load();
      if (typeof stored === 'string' || !isRecord(stored.value)) return;
      current = normalizeSettings(stored.value);
      store.keep(current);
      form.fillForm(current);
      onChange();
    },
  };
}
