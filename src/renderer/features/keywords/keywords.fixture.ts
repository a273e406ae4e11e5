/*
 * Opens the metadata editor for a test, starts the keyword features on it and adds helpers to read
 * keywords and press keys. The bridge answers with empty results and a finished library by
 * default, and offers of undo are collected in `notices` instead of being shown. Work that is
 * still pending is waited for when the test ends.
 */
import { onTestFinished, vi } from 'vitest';
import type { WorkspaceApi } from '../../../shared/bridge/workspace.ts';
import type { AssetRecord } from '../../../shared/records/asset.ts';
import * as multiSelection from '../inspector/selection/multi-selection.ts';
import { type EditorStage, openEditor } from '../metadata/editor.fixture.ts';
import * as completions from './editor/autocomplete.ts';
import * as analytics from './editor/chip-analytics.ts';
import * as gestures from './editor/chip-gestures.ts';
import * as tools from './keyword-tools.ts';

interface Notice {
  message: string;
  undo(): Promise<unknown>;
}

export interface KeywordStage extends EditorStage {
  /** The messages that offer to take something back. */
  notices: Notice[];
  /** The keywords of every asset. */
  keywords(): unknown[];
  press(key: string, more?: KeyboardEventInit): void;
}

/** The inspector with all keyword tools; the library of keywords is ready unless the bridge says otherwise. */
export function openKeywords(items: AssetRecord[], api: Partial<WorkspaceApi> = {}): KeywordStage {
  const page = openEditor(items, {
    // Defaults only: `api` is spread after them, so an answer that the test passes wins.
    onKeywordEmbeddingCacheProgress: () => () => {},
    getKeywordEmbeddingCacheStatus: async () => ({ phase: 'ready', completed: 9, total: 9, percent: 100 }),
    getKeywordAnalytics: async () => ({}),
    getKeywordCompletions: async () => [],
    getKeywordSuggestions: async () => [],
    getGettyKeywordCompletions: async () => [],
    validateGettyKeywords: async (metadata) => ({ metadata, issues: [], version: '' }),
    ...api,
  });
  const notices: Notice[] = [];
  // Keeps the undo function beside its message, so that a test can call it whenever it likes.
  const showUndoToast = (message: string, undo: () => Promise<unknown>) => void notices.push({ message, undo });
  Object.assign(page.context.bindings, { showUndoToast, agencyNames: [] });
  // Has to be there before the loop below, because the keyword tools look it up once, while they
  // initialize, to append the preset card.
  document.body.insertAdjacentHTML('beforeend', '<div id="settings-panel-keywords"></div>');
  for (const feature of [analytics, multiSelection, gestures, completions, tools]) feature.initialize(page.context);
  // What this page still wants to draw must not reach the next one.
  onTestFinished(async () => {
    // Under fake timers the real wait in the other branch would never end, as its `setTimeout`
    // would be faked too.
    if (vi.isFakeTimers()) await vi.runAllTimersAsync();
    else await new Promise((resolve) => setTimeout(resolve, 20));
  });
  return {
    ...page,
    notices,
    keywords: () => page.context.state.assets.items.map(({ metadata }) => metadata?.keywords),
    press(key, more = {}) {
      // Bubbles so that listeners on ancestors of the focused element hear it; cancelable so that
      // `preventDefault` has an effect.
      const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true, ...more });
      document.activeElement?.dispatchEvent(event);
    },
  };
}

/**
 * Reads the first child alone, which leaves out what follows the word in a chip, such as the “+”
 * of a suggestion.
 */
export const chipTexts = (host = '#keyword-editor'): (string | null | undefined)[] =>
  [...document.querySelectorAll(`${host} .keyword`)].map((chip) => chip.firstChild?.textContent);
