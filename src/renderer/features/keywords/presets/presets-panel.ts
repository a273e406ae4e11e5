/*
 * Draws one button per preset and redraws them whenever the shared list changes. A click merges
 * the preset's keywords into the selected assets through `changeWithUndo` and reports the outcome
 * in a status line. `spokenOf` remembers the selection and keywords that the message describes, so
 * that a later rendering of the inspector can clear it once they differ.
 */
import type { AssetRecord } from '../../../../shared/records/asset.ts';
import { ui } from '../../../../shared/ui.ts';
import type { WorkspaceContext } from '../../../runtime/context.ts';
import { element, ownWords, setText } from '../../../runtime/elements.ts';
import { type AssetKey, assetKey } from '../../../runtime/keys.ts';
import { selectedAssets } from '../../../state/selected-assets.ts';
import { foldedKeyword, keywordsOf } from '../../metadata/keywords/keyword-list.ts';
import type { KeywordPreset, PresetList } from './preset-list.ts';

/** A button for each preset, which adds its keywords to all selected assets. */
export function createPresetsPanel(context: WorkspaceContext, list: PresetList): HTMLElement {
  const status = element('p', { className: 'keyword-presets-status', role: 'status', 'aria-live': 'polite' });
  const panel = element('div', {
    id: 'keyword-presets-panel',
    className: 'keyword-presets-panel workflow-tag',
    hidden: true,
  });

  async function applyPreset({ keywords }: KeywordPreset): Promise<void> {
    // Fixed at the click, so that the change and the count in the message concern the same assets
    // even if the selection moves on during the wait.
    const keys = selectedAssets(context.state).map(assetKey);
    if (keys.length === 0) {
      setText(status, ui('Select an asset first.'));
      return;
    }
    const added = new Map<AssetKey, number>();
    // Existing keywords keep their order and spelling, with the missing ones after them. Null
    // means that the asset needs no change.
    const withPreset = (asset: AssetRecord) => {
      const present = keywordsOf(asset);
      const known = new Set(present.map(foldedKeyword));
      const additions = keywords.filter((keyword) => !known.has(foldedKeyword(keyword)));
      const key = assetKey(asset);
      // A newer copy that has them already changes nothing about what was added.
      added.set(key, Math.max(added.get(key) ?? 0, additions.length));
      return additions.length > 0 ? { keywords: [...present, ...additions] } : null;
    };
    // A function, not a text, because the counts exist only after `withPreset` has run. Two
    // additions for one asset and three for another make “Added 5 keywords to 2 assets.”
    const notice = () =>
      addedNotice(
        [...added.values()].reduce((sum, count) => sum + count, 0),
        keys.length,
      );
    const changed = await context.bindings.changeWithUndo(keys, withPreset, notice, () => setText(status, ''));
    setText(status, changed.keys.length > 0 ? notice() : ui('All preset keywords are already present.'));
    // Taken after the change, so that a later rendering with the same selection and keywords
    // leaves the message standing.
    spokenOf = selectedKeywords();
  }

  // Holds paths as well as keywords, so both another selection and an edit make it differ.
  const selectedKeywords = () =>
    JSON.stringify(selectedAssets(context.state).map((asset) => [asset.path, keywordsOf(asset)]));
  /** What the message is about: once other keywords are there, it says nothing any more. */
  let spokenOf = '';
  window.addEventListener('ferlane:inspector-asset-rendered', () => {
    if (status.textContent && spokenOf !== selectedKeywords()) setText(status, '');
  });

  list.follow(() => {
    const buttons = list
      .presets()
      .map((preset) =>
        element(
          'button',
          { type: 'button', className: 'keyword-preset-option', onclick: () => void applyPreset(preset) },
          ownWords(preset.name, 'keyword-preset-name-text'),
        ),
      );
    const none = element('p', { className: 'caption' }, ui('No keyword presets yet.'));
    // The status line is passed again because `replaceChildren` removes whatever it is not given;
    // its message thus outlives a change of presets.
    panel.replaceChildren(...(buttons.length > 0 ? buttons : [none]), status);
  });
  return panel;
}

const addedNotice = (keywords: number, assets: number) =>
  assets === 1 ? ui`Added ${keywords} keywords to 1 asset.` : ui`Added ${keywords} keywords to ${assets} assets.`;
