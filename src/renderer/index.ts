/*
 * Starts the workspace page. One context is built around the bridge and handed to the features in
 * turn; through it they share state, actions and what they publish for each other. The gallery,
 * the inspector and the agencies are drawn once all features are in place, and then the start-up
 * work is awaited. Two data attributes on the root element and one window event tell the outside
 * how far the start has come.
 */
import type { WorkspaceApi } from '../shared/bridge/workspace.ts';
import * as accountPanel from './features/account/account-panel.ts';
import * as offlineBanner from './features/account/offline-banner.ts';
import * as technicalRequirements from './features/agencies/requirements/technical-requirements.ts';
import * as agencySettings from './features/agencies/settings/agency-settings.ts';
import * as colorGroups from './features/color-groups/color-groups.ts';
import * as csvImportSettings from './features/csv-import/csv-import-settings.ts';
import * as fileActions from './features/file-actions/file-actions.ts';
import * as filters from './features/gallery/filters/filters.ts';
import * as metadataMenu from './features/gallery/metadata-menu.ts';
import * as creditEstimate from './features/generation/estimate/estimate-popup.ts';
import * as generation from './features/generation/generation.ts';
import * as gettyCreation from './features/generation/getty-creation.ts';
import * as insightsCard from './features/insights/connection-card.ts';
import * as credits from './features/inspector/credits/credits.ts';
import * as formerWords from './features/inspector/former-words.ts';
import * as inspectorLayout from './features/inspector/layout/inspector-layout.ts';
import * as photoRepair from './features/inspector/photo-repair.ts';
import * as resize from './features/inspector/resize.ts';
import * as detachedStudio from './features/inspector/second-window/detached-studio.ts';
import * as multiSelection from './features/inspector/selection/multi-selection.ts';
import * as keywordCompletions from './features/keywords/editor/autocomplete.ts';
import * as keywordAnalytics from './features/keywords/editor/chip-analytics.ts';
import * as keywordGestures from './features/keywords/editor/chip-gestures.ts';
import * as keywordTools from './features/keywords/keyword-tools.ts';
import * as keywordLibraryNotice from './features/keywords/library-notice.ts';
import * as metadataCopy from './features/metadata/copy.ts';
import * as attribution from './features/metadata/defaults/attribution.ts';
import * as prices from './features/metadata/defaults/prices.ts';
import * as standardPrices from './features/metadata/defaults/standard-prices.ts';
import * as characterCounts from './features/metadata/form/character-counts.ts';
import * as technicalRefresh from './features/metadata/form/technical-refresh.ts';
import * as persistence from './features/settings/persistence.ts';
import * as settingsTabs from './features/settings/settings-tabs.ts';
import * as uploadQueue from './features/uploads/queue-page.ts';
import * as uploadActions from './features/uploads/upload-actions.ts';
import type { WorkspaceContext } from './runtime/context.ts';
import { createRendererContext } from './runtime/create-context.ts';
import * as displayTexts from './runtime/display-texts.ts';
import * as keyShortcuts from './shell/key-shortcuts.ts';
import * as navigationGuard from './shell/navigation-guard.ts';
import * as workspace from './shell/workspace.ts';

/**
 * Needed because a file with imports is a module, whose own `Window` would not extend the global
 * one. The name has to match the key that preload-workspace.ts assigns.
 */
declare global {
  interface Window {
    /** The page's bridge to the main process. */
    ferlane: WorkspaceApi;
  }
}

/** In start order: each feature relies on what those before it have registered. */
const features: { initialize(context: WorkspaceContext): void }[] = [
  navigationGuard,
  keyShortcuts,
  workspace,
  fileActions,
  insightsCard,
  prices,
  technicalRequirements,
  technicalRefresh,
  photoRepair,
  formerWords,
  displayTexts,
  agencySettings,
  uploadQueue,
  uploadActions,
  persistence,
  generation,
  credits,
  characterCounts,
  keywordAnalytics,
  multiSelection,
  metadataCopy,
  keywordGestures,
  keywordCompletions,
  metadataMenu,
  resize,
  inspectorLayout,
  settingsTabs,
  csvImportSettings,
  accountPanel,
  offlineBanner,
  standardPrices,
  attribution,
  keywordLibraryNotice,
  keywordTools,
  gettyCreation,
  colorGroups,
  filters,
  detachedStudio,
  creditEstimate,
];

/**
 * An exception in one `initialize` ends the start: the features after it, the drawing and both
 * marks are then left out.
 */
async function start(): Promise<void> {
  // The bridge must be on the window before this module runs.
  const context = createRendererContext(window.ferlane);
  // `initialize` is not awaited. What a feature does later, in a promise or a timer, is not yet
  // done when the next one starts.
  for (const feature of features) feature.initialize(context);
  // Drawing waits for the whole list, since a feature may define or extend these actions. Drawn
  // earlier, the page would lack what later extensions add, and an action not yet defined could
  // not be called.
  context.actions.renderGrid();
  context.actions.renderInspector();
  context.actions.renderAgencies();
  // Until now the page's markup would have been shown as it stands: in English, and without an asset.
  document.documentElement.dataset.rendererStarted = 'true';
  // Read after the loop, so that a promise which a feature has put there during `initialize` is
  // the one awaited. The context begins with one that is already resolved. It never rejects by its
  // contract, so there is no `catch`.
  await context.startup;
  // Set before the event, so that a listener finds the mark in place. The event comes once; code
  // that arrives later can look at the attribute instead.
  document.documentElement.dataset.rendererReady = 'true';
  window.dispatchEvent(new Event('ferlane:renderer-ready'));
}

// `void` marks the promise as deliberately not awaited.
void start();
