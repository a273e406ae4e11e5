// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import type { WorkspaceApi } from '../../../../shared/bridge/workspace.ts';
import { assetIndex } from '../../../runtime/keys.ts';
import { assetNamed, openGallery } from '../gallery.fixture.ts';

/** Opens the viewer on a file; an area of 1500 × 900 and the picture's true size are told. */
function view(name: string, answers: Partial<WorkspaceApi> = {}, [width, height]: number[] = [6000, 4000]) {
  const page = openGallery([assetNamed(name)], answers);
  page.gallery.openOriginalAsset();
  const image = page.find<HTMLImageElement>('dialog img');
  Object.defineProperties(image, { naturalWidth: { value: width }, naturalHeight: { value: height } });
  Object.defineProperties(image.parentElement, { clientWidth: { value: 1500 }, clientHeight: { value: 900 } });
  const press = (label: string) =>
    [...document.querySelectorAll<HTMLElement>('dialog button')]
      .find((button) => [button.textContent, button.getAttribute('aria-label')].includes(label))
      ?.click();
  return { ...page, image, press, level: () => page.find('.zoom-level').textContent };
}

test('A photo opens fitted, zooms in steps and finds back', () => {
  const { image, press, level, find } = view('a.jpg');
  image.dispatchEvent(new Event('load'));
  expect(level()).toBe('23%');
  press('Zoom in');
  press('Zoom in');
  expect(level()).toBe('35%');
  expect(find('dialog').classList.contains('zoomed')).toBe(true);
  for (let times = 0; times < 30; times += 1) press('Zoom in');
  expect(level()).toBe('800%');
  press('Fit');
  expect(level()).toBe('23%');
  press('Close original view');
  expect(find<HTMLDialogElement>('dialog').open).toBe(false);
});

test.each([
  { what: 'panorama', size: [30_000, 2000], button: 'Zoom out', fitted: '5%' },
  { what: 'icon', size: [100, 50], button: 'Zoom in', fitted: '1500%' },
])('“$button” does nothing to a fitted $what beyond the limits', ({ size, button, fitted }) => {
  const { image, press, level } = view('a.png', {}, size);
  image.dispatchEvent(new Event('load'));
  press(button);
  expect(level()).toBe(fitted);
});

test.each([
  { name: 'scan.tiff', rendered: 'file:///3200.jpg' },
  { name: 'scan.tiff', rendered: null },
  { name: 'logo.svg', rendered: null },
])('$name, which the page cannot draw, shows its rendering: $rendered', async ({ name, rendered }) => {
  const getDisplayPreview = vi.fn(async () => rendered);
  const { image, find } = view(name, { getDisplayPreview });
  if (name.endsWith('tiff')) image.dispatchEvent(new Event('error'));
  await vi.waitFor(() => expect(getDisplayPreview).toHaveBeenCalledWith(`/Photos/${name}`, 3200));
  await vi.waitFor(() => {
    if (rendered) expect(image.getAttribute('src')).toBe(rendered);
    else expect(find('.original-unavailable').textContent).toMatch(/^Preview unavailable\./);
  });
});

test('A video whose file is gone opens nothing', () => {
  const { gallery, deps, find } = openGallery([assetNamed('film.mp4', { unavailable: true })]);
  gallery.openSelectedVideoFullscreen();
  expect(deps.showMoveToast).toHaveBeenCalledWith('Video file unavailable.');
  expect(find<HTMLDialogElement>('dialog').open).toBe(false);
});

test('Whoever steps on from a film leaves it, and sees no other asset when the next film is gone', () => {
  const items = [assetNamed('film.mp4'), assetNamed('a.jpg'), assetNamed('gone.mp4', { unavailable: true })];
  const { gallery, find, state } = openGallery(items);
  gallery.openSelectedVideoFullscreen();
  const film = find('dialog video');
  expect(film.hasAttribute('src')).toBe(true);
  state.selection.index = assetIndex(1);
  gallery.openOriginalAsset();
  expect(film.hasAttribute('src')).toBe(false);
  state.selection.index = assetIndex(2);
  gallery.openSelectedVideoFullscreen();
  expect(find<HTMLDialogElement>('dialog').open).toBe(false);
});

test('Fullscreen goes on from film to film, and the viewer closes when it ends', () => {
  const { gallery, find, state } = openGallery([assetNamed('film.mp4'), assetNamed('next.mp4')]);
  gallery.openSelectedVideoFullscreen();
  const content = find('.original-content');
  state.selection.index = assetIndex(1);
  gallery.openSelectedVideoFullscreen();
  expect([find('.original-content') === content, content.querySelectorAll('video').length]).toEqual([true, 1]);
  const dialog = find<HTMLDialogElement>('dialog');
  expect(dialog.open).toBe(true);
  find('.original-content').dispatchEvent(new Event('fullscreenchange'));
  expect(dialog.open).toBe(false);
});
