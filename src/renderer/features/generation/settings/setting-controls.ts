import type { FormControl } from '../../metadata/form/form-controls.ts';

/** Each control names its setting in `data-ai-setting`; the page has one form for all assets and one for the shown one. */
const GLOBAL_FORM = '.ai-global-settings-form';
const ASSET_FORM = '.ai-asset-settings-form';
const NUMBERS = new Set(['number', 'range']);

/** What a form holds, as it stands there. */
export type FormValues = Record<string, unknown>;

export function assetSettingControls(): FormControl[] {
  return controlsOf(document.querySelector(ASSET_FORM));
}

/** What assets without settings of their own follow. */
export function globalSettings(): FormValues {
  return readForm(document.querySelector(GLOBAL_FORM));
}

export function controlsOf(form: Element | null): FormControl[] {
  return [...(form?.querySelectorAll<FormControl>('[data-ai-setting]') ?? [])];
}

export function readForm(form: Element | null): FormValues {
  const chosen = controlsOf(form).filter((control) => control.type !== 'radio' || isChecked(control));
  return Object.fromEntries(chosen.map((control) => [settingOf(control), settingValue(control)]));
}

export function settingOf({ dataset }: FormControl): string {
  return dataset.aiSetting ?? '';
}

export function settingValue(control: FormControl): unknown {
  if (control.type === 'checkbox') return isChecked(control);
  const isNumber = NUMBERS.has(control.type) || settingOf(control) === 'videoStills';
  return isNumber ? Number(control.value) : control.value.trim();
}

const isChecked = (control: FormControl) => control instanceof HTMLInputElement && control.checked;
