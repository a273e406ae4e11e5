// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { assetNamed, openGallery } from '../gallery.fixture.ts';

type Answer = (url: string | null) => void;

/** A large picture in a box 700 px wide, and the main process's side of its previews. */
function openDisplay() {
  const asked: { path: string; size: number; id: string | undefined; answer: Answer }[] = [];
  const cancelThumbnail = vi.fn(async () => true);
  const { gallery, find } = openGallery([], {
    getThumbnail: (path, size, _, id) => new Promise((answer) => asked.push({ path, size, id, answer })),
    cancelThumbnail,
  });
  const image = document.createElement('img');
  const box = document.createElement('div');
  Object.defineProperty(box, 'clientWidth', { value: 700 });
  box.append(image);
  find('.workspace').append(box);
  const answer = async (index: number, url: string | null) => {
    asked[index]?.answer(url);
    await new Promise((resolve) => setTimeout(resolve));
  };
  return { gallery, image, box, asked, answer, cancelThumbnail, source: () => image.getAttribute('src') };
}

test.each([
  { width: 150, ratio: 2, tier: 480 },
  { width: 267, ratio: 2, tier: 960 },
  { width: 2000, ratio: 2, tier: 3200 },
  { width: Number.NaN, ratio: 1, tier: 480 },
])('A box $width px wide at $ratio× gets the $tier px preview', ({ width, ratio, tier }) => {
  vi.stubGlobal('devicePixelRatio', ratio);
  expect(openGallery([]).gallery.previewTierFor(width)).toBe(tier);
  vi.unstubAllGlobals();
});

test('Only the newest choice is shown, and showing it again loads nothing', async () => {
  const { gallery, image, asked, answer, cancelThumbnail, source } = openDisplay();
  gallery.loadDisplayImage(image, assetNamed('first.jpg'));
  gallery.loadDisplayImage(image, assetNamed('second.jpg'));
  expect(cancelThumbnail).toHaveBeenCalledWith(asked[0]?.id);
  await answer(1, 'file:///second.jpg');
  await answer(0, 'file:///first.jpg');
  expect(source()).toBe('file:///second.jpg');
  gallery.loadDisplayImage(image, assetNamed('second.jpg'));
  expect(asked.map(({ size }) => size)).toEqual([1600, 1600]);
});

test('A saved title does not blank the picture; a picture that cannot be had says so once, and is tried again', async () => {
  const { gallery, image, box, asked, answer, source } = openDisplay();
  gallery.loadDisplayImage(image, assetNamed('a.jpg'));
  await answer(0, 'file:///a.jpg');
  const saved = assetNamed('a.jpg', { size: 1001 });
  gallery.loadDisplayImage(image, saved);
  expect(source()).toBe('file:///a.jpg');
  await answer(1, null);
  expect(box.textContent).toContain('Cannot find image path');
  gallery.loadDisplayImage(image, saved);
  await answer(2, 'file:///again.jpg');
  expect([image.hidden, box.textContent, asked.length]).toEqual([false, '', 3]);
});
