/*
 * Builds the generation controls, the settings form, the presets and the history, puts them into
 * the existing page and connects them through callbacks. The shared generation states sit in the
 * middle: button clicks, holds taken by other features, status messages from the server and news
 * from another window are all given that one object. Other features reach this one through
 * functions stored on the context's extensions. A change of settings leads back to one redraw
 * function, which reads the active asset afresh.
 */
import type { AssetRecord, FileMove } from '../../../shared/records/asset.ts';
import type { AiSettings } from '../../../shared/records/generation.ts';
import type { WorkspaceContext } from '../../runtime/context.ts';
import { element } from '../../runtime/elements.ts';
import { pathKey } from '../../runtime/keys.ts';
import { activeAsset, shownAssets } from '../../state/selected-assets.ts';
import { followOtherWindow } from './elsewhere.ts';
import { createGenerateControls } from './generate-controls.ts';
import { createGenerateClick } from './generate-run.ts';
import { createGenerationStates } from './generation-states.ts';
import { createGenerationHistory } from './history/generation-history.ts';
import { createAssetSettings } from './settings/asset-settings.ts';
import { createGlobalSettings } from './settings/global-settings.ts';
import { createPresetEditor } from './settings/preset-editor.ts';
import { createPresets } from './settings/presets.ts';
import { createSettingsForm } from './settings/settings-form.ts';
import { connectSettingsHelp } from './settings/settings-help.ts';
import { createSettingsSources } from './settings/settings-source.ts';
import { createSourceSelectors } from './settings/source-selectors.ts';

/**
 * Optional, because initialize sets them only when it finds its parts of the page; callers have to
 * cope with a missing function.
 */
interface GenerationExtensions {
  /** The AI settings that apply to the asset now; always a new object. */
  getAiSettingsForAsset?: (asset: AssetRecord) => AiSettings;
  /** The same for many assets at once. */
  readAiSettings?: () => (asset: AssetRecord) => AiSettings;
  /**
   * Marks an asset as generating for another feature; answers how to release it, or null when it is generating
   * already.
   */
  holdAssetForGeneration?: (asset: AssetRecord) => (() => void) | null;
  /** Its words can only be read meanwhile. */
  isGenerating?: (asset: AssetRecord | undefined) => boolean;
  /** The tab with the history of generations opens. */
  prepareAiGenerationHistory?: () => void;
  /** Files have got other paths. */
  moveGenerationStates?: (moves: readonly FileMove[]) => void;
}

declare module '../../runtime/context.ts' {
  // Merges the functions above into the shared context type, so that other features can read them
  // from extensions without a cast.
  interface WorkspaceExtensions extends GenerationExtensions {}
}

/** Everything with which the user lets the server write metadata: the button, its settings and what became of it. */
export function initialize(context: WorkspaceContext): void {
  const { actions, api, extensions, state } = context;
  const settingsPage = document.getElementById('settings-page');
  const metadataPanel = document.getElementById('metadata-panel');
  const deliveryPanel = document.getElementById('delivery-panel');
  const deliveryTab = document.querySelector('.inspector [data-tab="delivery"]');
  // Without these four elements nothing is registered at all, and features that depend on
  // holdAssetForGeneration have to do without it.
  if (!settingsPage || !metadataPanel || !deliveryPanel || !deliveryTab) return;

  // The callback names controls before that constant exists. This works because the arrow function
  // looks it up when called, so it must not be called before the next statement has finished.
  const states = createGenerationStates(() => controls.refreshSoon());
  const controls = createGenerateControls(context, states, metadataPanel);
  const history = createGenerationHistory(context);

  const refreshSettings = () => {
    editor.renderPresetTabs();
    renderAssetSettings();
  };
  // Wrapped in a function for the same reason: renderAssetSettings needs selectors and
  // assetSettings, which are created further down.
  const global = createGlobalSettings(context, () => renderAssetSettings());
  const presets = createPresets(context, refreshSettings);
  const editor = createPresetEditor(context, { presets, global });
  const assetForm = createSettingsForm('asset');
  const sources = createSettingsSources(context, { presets, global, assetForm });
  const assetSettings = createAssetSettings(context, {
    form: assetForm,
    sources,
    onChange: () => renderAssetSettings(),
  });
  const selectors = createSourceSelectors(context, {
    presets,
    sources,
    targets: () => shownAssets(state),
    onChange: () => actions.renderInspector(),
    openSettings: () => assetSettings.tab.click(),
  });

  // Redraws the button, the source selectors and the form together, so that the three agree on the
  // asset that is active at this moment.
  function renderAssetSettings(): void {
    controls.refresh();
    selectors.refreshAiSource();
    assetSettings.renderAssetSettings(activeAsset(state));
  }

  const copyActions = document.getElementById('metadata-copy-actions');
  metadataPanel.prepend(
    element(
      'div',
      { className: 'metadata-generate-row' },
      controls.feedback,
      element('div', { className: 'metadata-generation-buttons' }, controls.button, selectors.quickSelect),
      copyActions,
    ),
  );
  deliveryTab.before(assetSettings.tab);
  deliveryPanel.before(assetSettings.panel);
  assetSettings.panel.querySelector('.ai-inherit-wrap')?.before(selectors.row);
  settingsPage.append(editor.section, history.card);
  connectSettingsHelp([editor.section, assetSettings.panel]);

  extensions.prepareAiGenerationHistory = history.prepareAiGenerationHistory;
  extensions.readAiSettings = sources.readAiSettings;
  // Makes a new reader for a single asset. Code that handles many should call readAiSettings once
  // and use the reader it returns for each of them.
  extensions.getAiSettingsForAsset = (asset) => sources.readAiSettings()(asset);
  extensions.moveGenerationStates = states.move;
  extensions.isGenerating = states.isGenerating;
  // The check and the start follow each other without an await, so two callers cannot both get
  // hold of the same asset. The release function works once: later calls find isHeld false and
  // neither remove a state nor refresh the history again.
  extensions.holdAssetForGeneration = (asset) => {
    if (states.isGenerating(asset)) return null;
    const held = states.begin(asset);
    let isHeld = true;
    return () => {
      if (!isHeld) return;
      isHeld = false;
      states.remove(held);
      history.refreshAiGenerationHistory();
    };
  };
  const generate = createGenerateClick(context, {
    states,
    controls,
    readAiSettings: sources.readAiSettings,
    refreshHistory: history.refreshAiGenerationHistory,
  });
  controls.button.addEventListener('click', () => void generate());
  api.onAiGenerationStatus(({ assetPath, state: stage }) => states.advance(pathKey(assetPath), stage));
  followOtherWindow(context, states, history.refreshAiGenerationHistory);
  // The earlier renderer is handed to whileUnlocked instead of being called here. The settings are
  // drawn after it, for the asset that is active by then.
  actions.extend('renderInspector', (previous) => () => {
    controls.whileUnlocked(previous);
    renderAssetSettings();
  });
  // The user may have written what a generation did not bring.
  actions.extend('renderAgencies', (previous) => () => {
    previous();
    controls.refreshSoon();
  });
  // Draws once before the two loads are started, so the page does not wait for them. They come
  // last because their callbacks use everything created above.
  renderAssetSettings();
  void global.load();
  void presets.load();
}
