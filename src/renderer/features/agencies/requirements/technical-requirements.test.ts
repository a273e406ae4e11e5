// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import type { AssetRecord, TechnicalMetadata } from '../../../../shared/records/asset.ts';
import { openEditor, photo } from '../../metadata/editor.fixture.ts';
import { initialize } from './technical-requirements.ts';

// Popovers do nothing here; the tests read the tooltip's lines from the document instead of
// relying on its being shown.
Object.assign(HTMLElement.prototype, { showPopover: () => {}, hidePopover: () => {} });

/**
 * A film that draws no flag by itself, so that a test can spoil a single measure and see only that
 * one reported.
 */
const measures = { width: 3840, height: 2160, duration: 12, frameRate: 25, codec: 'H.264/AVC' };
/**
 * The given measures are spread last and win: film({ duration: null }) replaces the 12 seconds but
 * keeps the rest.
 */
const film = (technical: TechnicalMetadata = {}) =>
  photo('film.mov', {}, { isVideo: true, technical: { ...measures, ...technical } });

/**
 * Opens the editor with these assets and sets up the requirements on it, as the page would.
 */
function open(...assets: AssetRecord[]) {
  const stage = openEditor(assets);
  const flags = { enabled: true, photos: true, videos: true, exclusive: false };
  // With these turned off, the exact lines expected below depend on the remaining agencies alone.
  const off = ['Storyblocks', 'AmazingAerials', 'VideoHive', '123RF'];
  Object.assign(
    stage.context.state.delivery.agencyInclusion,
    Object.fromEntries(off.map((agency) => [agency, { ...flags, enabled: false }])),
  );
  // This draws the inspector and the grid at once, so the agencies are turned off before it.
  initialize(stage.context);
  return stage;
}

/**
 * The flag sits inside its row, so the text of a row that is objected to ends with ⚑.
 */
const rows = () =>
  [...document.querySelectorAll('.technical-rows [data-asset-technical]')].map((row) => row.textContent);

test('the card measures the shown asset, and flags what agencies object to', () => {
  const stage = open(
    photo('a.jpg', {}, { technical: { width: 1000, height: 800, colorSpace: 'sRGB' } }),
    film({ frameRate: 61 }),
    photo('unread.jpg', {}, { detailsLoaded: false }),
  );
  // The details of this photo are not loaded, so its missing measures must not be taken for
  // faults.
  stage.select(2);
  expect(document.querySelector('.requirement-flag')).toBeNull();
  stage.select(0);
  // 1000 × 800 is 800,000 pixels, shown as 0.80 MP.
  expect(rows()).toEqual(['Pixel dimensions 1000 × 800 px⚑', 'Resolution 0.80 MP⚑']);

  stage.select(1);
  // Only the frame rate is out of bounds: 61 is just above the 60 that Getty/iStock allows.
  expect(rows()).toEqual([
    'Duration 12.0 seconds',
    'Pixel dimensions 3840 × 2160 px',
    'Resolution 8.29 MP',
    'Orientation Horizontal',
    'Frame rate 61 fps⚑',
    'Video codec H.264/AVC',
  ]);
  const flag = document.querySelector<HTMLElement>('.requirement-flag');
  expect(flag?.classList).toContain('advice');
  // Focus fills the tooltip, whose paragraphs are read next.
  flag?.focus();
  const lines = [...document.querySelectorAll('.requirement-tooltip p')].map((line) => line.textContent);
  expect(lines).toEqual([
    'Depositphotos: requires 23.976, 24, 25, 29.97, 30, 50, 59.93, or 60 FPS.',
    'Getty/iStock: Getty/iStock video must be 60 fps or lower.',
    expect.stringContaining('Frame rates above 30 fps may be converted'),
  ]);
});

test('the player’s length of a film is kept, but not that of a copy made for playing', async () => {
  const asset = film({ duration: null });
  const stage = open(asset);
  stage.context.bindings.persistAssetState = vi.fn(async () => true);
  const player = document.createElement('video');
  // The listener recognises the player by this id and ignores other videos.
  player.id = 'preview-video';
  document.querySelector('.preview-wrap')?.append(player);
  // Acts as the player that has just loaded a film. The path leads back to the asset, and
  // usingProxy is compared as text, hence String().
  const play = (duration: number, usingProxy: boolean) => {
    Object.assign(player.dataset, { sourcePath: asset.path, usingProxy: String(usingProxy) });
    // Must be configurable, because play runs several times and redefining a fixed property with
    // another value throws.
    Object.defineProperty(player, 'duration', { value: duration, configurable: true });
    player.dispatchEvent(new Event('loadedmetadata'));
  };
  stage.select(0);
  // The 11 seconds belong to a copy, so the length stays unknown and flagged.
  play(11, true);
  expect(rows()[0]).toBe('Duration -⚑');
  play(12.5, false);
  // The same length again is no news, which is why saving is expected only once.
  play(12.5, false);
  expect(rows()[0]).toBe('Duration 12.5 seconds');
  expect(stage.context.bindings.persistAssetState).toHaveBeenCalledOnce();
});

test('the length of a film counts also when its player was faster than its details', () => {
  // With its details still unread, the film cannot take the length yet; the player is remembered
  // instead.
  const asset = { ...film({ duration: null }), detailsLoaded: false };
  const stage = open(asset);
  stage.context.bindings.persistAssetState = vi.fn(async () => true);
  const player = document.createElement('video');
  player.id = 'preview-video';
  Object.assign(player.dataset, { sourcePath: asset.path, usingProxy: 'false' });
  Object.defineProperty(player, 'duration', { value: 12.5 });
  document.querySelector('.preview-wrap')?.append(player);
  stage.select(0);
  player.dispatchEvent(new Event('loadedmetadata'));
  // Nothing may be saved before the details are there.
  expect(stage.context.bindings.persistAssetState).not.toHaveBeenCalled();
  const [shown] = stage.context.state.assets.items;
  if (shown) shown.detailsLoaded = true;
  // The first drawing takes the 12.5 seconds from the remembered player and forgets it; the second
  // finds nothing left to do, so one save remains.
  stage.context.actions.renderInspector();
  stage.context.actions.renderInspector();
  expect(rows()[0]).toBe('Duration 12.5 seconds');
  expect(stage.context.bindings.persistAssetState).toHaveBeenCalledOnce();
});
