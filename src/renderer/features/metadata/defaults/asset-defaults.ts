import type { AssetRecord } from '../../../../shared/records/asset.ts';
import { isRecord } from '../../../../shared/values.ts';
import type { WorkspaceContext } from '../../../runtime/context.ts';
import { element } from '../../../runtime/elements.ts';
import { assetKey } from '../../../runtime/keys.ts';
import { readStored } from '../../../runtime/page-storage.ts';
import { activeAsset } from '../../../state/selected-assets.ts';
import type { MetadataPatch } from '../types.ts';

/** One input of a defaults card, by the name of the value that it sets. */
interface DefaultInput {
  label: string;
  input: HTMLInputElement;
}

interface AssetDefaults<Name extends string, Value> {
  /** Key of the preference in the library; the page's storage has it under `ferlane.`. */
  preference: string;
  inputs: Readonly<Record<Name, DefaultInput>>;
  normalize(value: unknown): Value;
  /** The values that the asset lacks, or null. */
  missingIn(asset: AssetRecord, defaults: Readonly<Record<Name, Value>>): MetadataPatch | null;
  texts: {
    title: string;
    explanation: string;
    button: string;
    saved: string;
    failed: string;
    unreadable: string;
    unreadableChange: string;
  };
}

/**
 * Values that the user sets once, and that every asset without them receives. Answers the operation
 * for a single asset, or null while the settings have no place for the card.
 */
export function startAssetDefaults<Name extends string, Value>(
  context: WorkspaceContext,
  { preference, inputs, normalize, missingIn, texts }: AssetDefaults<Name, Value>,
  place: (panel: HTMLElement, card: HTMLElement) => void,
): ((asset: AssetRecord) => boolean) | null {
  const panel = document.getElementById('settings-panel-keywords');
  if (!panel) return null;
  const { actions, api, bindings, state } = context;
  const names = Object.keys(inputs) as Name[];
  const storageKey = `ferlane.${preference}`;
  let defaults = read(readStored(storageKey));

  function read(stored: unknown): Record<Name, Value> {
    const values = isRecord(stored) ? stored : {};
    return Object.fromEntries(names.map((name) => [name, normalize(values[name])])) as Record<Name, Value>;
  }

  const isEmpty = () => names.every((name) => defaults[name] === '');
  const missing = (asset: AssetRecord) =>
    isEmpty() || (asset.path && !asset.detailsLoaded) ? null : missingIn(asset, defaults);

  function applyTo(asset: AssetRecord): boolean {
    if (!missing(asset)) return false;
    void bindings.changeAssets([assetKey(asset)], missing, { isDefault: true });
    return true;
  }

  /** Thousands may lack a value: their saves go out in slices. */
  function applyToAll(): void {
    const assets = isEmpty() ? [] : state.assets.items.filter((asset) => missing(asset) !== null);
    if (assets.length > 0) void bindings.changeAssets(assets.map(assetKey), missing, { isDefault: true });
  }

  function adopt(next: Record<Name, Value>): void {
    defaults = next;
    for (const name of names) inputs[name].input.value = String(next[name]);
    applyToAll();
    if (activeAsset(state)) actions.renderInspector();
  }

  async function adoptPreference(): Promise<void> {
    try {
      const stored = await api.getAppPreference(preference);
      if (stored === null || stored === undefined || !isEmpty()) return;
      const next = read(stored);
      localStorage.setItem(storageKey, JSON.stringify(next));
      adopt(next);
    } catch (error) {
      console.warn(texts.unreadable, error);
    }
  }

  async function save(): Promise<void> {
    if (!form.reportValidity()) return;
    const next = read(Object.fromEntries(names.map((name) => [name, inputs[name].input.value])));
    button.disabled = true;
    status.textContent = '';
    try {
      if (!(await api.saveAppPreference(preference, next))) throw new Error(texts.failed);
      localStorage.setItem(storageKey, JSON.stringify(next));
      adopt(next);
      status.textContent = texts.saved;
    } catch (error) {
      status.textContent = (error instanceof Error && error.message) || texts.failed;
    } finally {
      button.disabled = false;
    }
  }

  const button = element('button', { type: 'submit', className: 'button' }, texts.button);
  const status = element('span', { className: 'caption', role: 'status' });
  const labels = names.map((name) => {
    inputs[name].input.name = name;
    return element('label', { className: 'field' }, inputs[name].label, inputs[name].input);
  });
  const form = element(
    'form',
    { className: 'setting-card asset-defaults', noValidate: true },
    element('h2', {}, texts.title),
    element('p', {}, texts.explanation),
    element('div', { className: 'asset-defaults-fields' }, ...labels),
    element('div', { className: 'asset-defaults-actions' }, button, status),
  );
  form.addEventListener('submit', (event) => {
    event.preventDefault();
    void save();
  });
  place(panel, form);

  window.addEventListener('storage', ({ key, newValue }) => {
    if (key !== storageKey) return;
    try {
      adopt(read(JSON.parse(newValue ?? 'null')));
    } catch (error) {
      console.warn(texts.unreadableChange, error);
    }
  });
  actions.extend('renderGrid', (previous) => () => {
    applyToAll();
    previous();
  });
  actions.extend('renderInspector', (previous) => () => {
    const asset = activeAsset(state);
    if (asset) applyTo(asset);
    previous();
  });
  void adoptPreference();
  adopt(defaults);
  return applyTo;
}
