// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import type { WorkspaceApi } from '../../../shared/bridge/workspace.ts';
import { createRendererContext } from '../../runtime/create-context.ts';
import { photo } from '../metadata/editor.fixture.ts';
import { connectPreviewKey } from './preview-key.ts';

const context = createRendererContext({} as WorkspaceApi);
const openOriginalAsset = vi.fn();
context.state.assets.items = [photo('a.jpg')];
// Takes whatever is pressed for the shortcut, so the outcome depends on the target alone.
context.extensions.ferlaneShortcuts = { matches: () => true } as never;
// Connected once for all cases, since the listener sits on the document and outlasts the replaced
// body.
connectPreviewKey(
  context,
  { openOriginalAsset, openSelectedVideoFullscreen: vi.fn(), exitActiveFullscreen: () => false },
  document.createElement('dialog'),
);

it.each([
  ['<article class="asset-card" role="button"><b></b></article>', true],
  ['<video id="preview-video"></video>', true],
  ['<video></video>', false],
  ['<textarea></textarea>', false],
  ['<button></button>', false],
  ['<details><summary><b></b></summary></details>', false],
])('the preview key pressed in %s opens the photo: %s', (html, opens) => {
  openOriginalAsset.mockClear();
  document.body.innerHTML = html;
  // The innermost element gets the key, such as the `<b>` in the card, so the search through its
  // ancestors is tested too.
  const target = [...document.body.querySelectorAll('*')].at(-1);
  // dispatchEvent answers false once the default was prevented, so a used key gives [1, false] and
  // an unused one [0, true].
  const isFree = target?.dispatchEvent(new KeyboardEvent('keydown', { bubbles: true, cancelable: true }));
  expect([openOriginalAsset.mock.calls.length, isFree]).toEqual([Number(opens), !opens]);
});
