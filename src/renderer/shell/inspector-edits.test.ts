// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import type { WorkspaceApi } from '../../shared/bridge/workspace.ts';
import type { AssetRecord } from '../../shared/records/asset.ts';
import { createRendererContext } from '../runtime/create-context.ts';
import { element } from '../runtime/elements.ts';
import { watchInspectorEdits } from './inspector-edits.ts';

test('leaving a changed text saves the asset once, a ticked box at once; untouched and foreign controls save nothing', () => {
  const title = element('textarea', { id: 'title-input' });
  const language = element('select', { id: 'ai-language' });
  const generated = element('input', { id: 'ai-generated-input', type: 'checkbox' });
  const panel = element('div', {}, title, language, generated);
  document.body.replaceChildren(panel);
  const context = createRendererContext({} as WorkspaceApi);
  context.state.assets.items = [{ name: 'sea.jpg' } as AssetRecord];
  context.state.selection.offered = { asset: context.state.assets.items[0], instead: [] };
  const saved: (string | undefined)[] = [];
  watchInspectorEdits(context, panel, {
    saveMetadataForAsset: (asset) => void saved.push(asset?.name),
    keepTypedWords: () => {},
    syncEditorialTitle: () => {},
  });
  const leave = (control: HTMLElement) => control.dispatchEvent(new Event('focusout', { bubbles: true }));

  leave(title);
  expect(context.state.selection.offered).not.toBeNull();
  for (const control of [title, language]) control.dispatchEvent(new Event('input', { bubbles: true }));
  // Whoever types into an asset works on it, whatever becomes of the text.
  expect(context.state.selection.offered).toBeNull();
  leave(language);
  leave(title);
  leave(title);

  expect(saved).toEqual(['sea.jpg']);

  generated.click();
  expect(saved).toEqual(['sea.jpg', 'sea.jpg']);
  leave(generated);
  expect(saved).toHaveLength(2);
});
