// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { assetNamed } from '../gallery.fixture.ts';
import { createThumbnailLoader } from './thumbnail-loader.ts';
import type { ThumbnailRequest } from './thumbnail-state.ts';

type Answer = (url: string | null) => void;

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
  document.body.replaceChildren();
});

/** A scheduler whose answers the test gives, over cards at chosen heights of a window 800 px high. */
function openLoader(options: { maxActive?: number; maxRetained?: number } = {}) {
  // Keeps the two ends of each promise, so nothing is answered until the test does it.
  const asked: { path: string; pixels: number; id: string | undefined; answer: Answer; refuse: () => void }[] = [];
  const queue: ThumbnailRequest[] = [];
  const unavailable = vi.fn();
  const cancelThumbnail = vi.fn(async () => true);
  let tier = 480;
  let scrollTop = 0;
  const loader = createThumbnailLoader({
    api: {
      getThumbnail: (path, pixels, _, id) =>
        new Promise((answer, refuse) => asked.push({ path, pixels, id, answer, refuse: () => refuse(new Error()) })),
      cancelThumbnail,
    },
    queue,
    getViewport: () => ({ top: 0, bottom: 800 }),
    getScrollTop: () => scrollTop,
    pixelsFor: () => tier,
    unavailable,
    // A frame is a timer of 16 ms here, so the fake clock drives it; the 20 ms of settle cover one
    // frame and the promises around it.
    requestFrame: (run) => Number(setTimeout(run, 16)),
    cancelFrame: (frame) => clearTimeout(frame),
    ...options,
  });
  const settle = () => vi.advanceTimersByTimeAsync(20);
  return {
    loader,
    asked,
    queue,
    unavailable,
    cancelThumbnail,
    settle,
    grow: (pixels: number) => {
      tier = pixels;
    },
    scrollTo: (top: number) => {
      scrollTop = top;
    },
    show(name: string, top = 0) {
      const card = document.createElement('div');
      const image = document.createElement('img');
      card.append(image);
      // The loader ignores images that are not connected to the document.
      document.body.append(card);
      // Nothing is laid out in this environment, so each card is given its place by hand, 100 px
      // high.
      card.getBoundingClientRect = () => ({ top, bottom: top + 100 }) as DOMRect;
      const asset = assetNamed(name);
      loader.request(image, asset, card);
      return { image, card, asset };
    },
  };
}

test('Visible pictures load first, from the top; then those that scrolling will reach', async () => {
  const { show, asked, settle, scrollTo } = openLoader({ maxActive: 1 });
  // Against the starting position of 0 this counts as scrolling down. behind.png ends 10 px above
  // the window and gets 800 added for lying the other way, 810 in all; ahead.png starts 300 px
  // below it and goes first.
  scrollTo(500);
  show('behind.png', -110);
  show('ahead.png', 1100);
  show('low.png', 600);
  show('top.png', 0);
  // With a single place, each answer makes room for the next picture in the following frame.
  for (let step = 0; step < 4; step += 1) {
    await settle();
    asked.at(-1)?.answer('file:///preview.jpg');
  }
  expect(asked.map(({ path }) => path.split('/').at(-1))).toEqual(['top.png', 'low.png', 'ahead.png', 'behind.png']);
});

test('A grown card keeps its picture until the sharper one has arrived', async () => {
  const { loader, show, asked, settle, grow } = openLoader();
  const { image, asset, card } = show('a.png');
  await settle();
  asked[0]?.answer('file:///480.jpg');
  await settle();
  grow(960);
  // The file is the same, so its state is kept; 480 loaded against 960 desired is what starts the
  // second job.
  loader.request(image, asset, card);
  await settle();
  expect(image.getAttribute('src')).toBe('file:///480.jpg');
  expect(asked[1]?.pixels).toBe(960);
  asked[1]?.answer('file:///960.jpg');
  await settle();
  expect(image.getAttribute('src')).toBe('file:///960.jpg');
});

test('A picture whose waiting job was thrown away with a new scan is asked for again', async () => {
  // With no places at all, the job stays in the queue and never starts.
  const { loader, show, asked, queue, settle } = openLoader({ maxActive: 0 });
  const { image, asset, card } = show('a.png');
  await settle();
  expect(queue).toHaveLength(1);
  // The state still holds its job after this, but a job neither started nor in the queue does not
  // count as under way.
  queue.length = 0;
  loader.request(image, asset, card);
  expect(queue).toHaveLength(1);
  expect(asked).toHaveLength(0);
});

test('Three failures end the attempts until the card comes back', async () => {
  const { loader, show, asked, settle, unavailable } = openLoader();
  const { image, asset, card } = show('broken.png');
  for (let attempt = 0; attempt < 5; attempt += 1) {
    await settle();
    // After the third round this answers a promise that is already settled, which does nothing.
    asked.at(-1)?.answer(null);
    // Outlasts the longer retry delay of 1200 ms and the frame after it, so each retry that is due
    // has been sent by the next round.
    await vi.advanceTimersByTimeAsync(1300);
  }
  expect(asked).toHaveLength(3);
  expect(unavailable).toHaveBeenCalled();
  // With nothing loaded, release forgets the state and its count of failures, so the request below
  // starts from zero.
  loader.release(image);
  loader.request(image, asset, card);
  await settle();
  expect(asked).toHaveLength(4);
});

test('A card that leaves frees its place at once, and its late answer changes nothing', async () => {
  const { loader, show, asked, settle, cancelThumbnail } = openLoader({ maxActive: 1 });
  const { image } = show('gone.png');
  await settle();
  show('next.png');
  // Ends the wait of gone.png without an answer from the api, which lets next.png start in the
  // next frame.
  loader.release(image);
  await settle();
  expect(cancelThumbnail).toHaveBeenCalledWith(asked[0]?.id);
  expect(asked[1]?.path).toContain('next.png');
  asked[0]?.answer('file:///late.jpg');
  await settle();
  expect(image.hasAttribute('src')).toBe(false);
});

test('Pictures scrolled away keep their pixels within bounds, the oldest go first', async () => {
  const { loader, show, asked, settle } = openLoader({ maxRetained: 2 });
  const images = ['a.png', 'b.png', 'c.png'].map((name) => show(name).image);
  await settle();
  for (const { answer } of asked) answer('file:///preview.jpg');
  await settle();
  // The order of release sets the age: with c.png there are three kept pictures for two places,
  // and a.png loses its own.
  for (const image of images) loader.release(image);
  expect(images.map((image) => image.hasAttribute('src'))).toEqual([false, true, true]);
});

test('A file that was written to loads anew under its old picture, another file without it', async () => {
  const { loader, show, asked, settle } = openLoader();
  const { image, asset, card } = show('a.jpg');
  const source = () => image.getAttribute('src');
  await settle();
  asked[0]?.answer('file:///old.jpg');
  await settle();
  // The size is part of the key, so this makes a new state with nothing loaded; the path is the
  // same, so the old picture stays.
  loader.request(image, { ...asset, size: 2000 }, card);
  await settle();
  expect(source()).toBe('file:///old.jpg');
  asked[1]?.answer('file:///new.jpg');
  await settle();
  expect(source()).toBe('file:///new.jpg');
  // Another path drops the old picture within the call itself, hence no settling before the check.
  loader.request(image, assetNamed('b.png'), card);
  expect(source()).toBeNull();
});
