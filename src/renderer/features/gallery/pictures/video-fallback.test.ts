// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from 'vitest';
import type { WorkspaceApi } from '../../../../shared/bridge/workspace.ts';
import { assetNamed, openGallery } from '../gallery.fixture.ts';
import { releaseVideo } from './video-fallback.ts';

type Opened = ReturnType<typeof openVideo>;

/**
 * The codec matters: a name with "prores" in it makes the fallback ask for a copy as soon as the
 * video starts, without waiting for an error.
 */
const film = assetNamed('film.mov', { technical: { codec: 'ProRes 422' } });
const other = assetNamed('other.mov');

afterEach(() => {
  vi.restoreAllMocks();
});

/**
 * The video is put into the workspace before it is bound, because the fallback ignores a detached
 * element and writes its message into the parent. `api` adds further bridge calls for a single
 * test.
 */
function openVideo(getVideoPlayback: (path: string, id: string) => Promise<string>, api: Partial<WorkspaceApi> = {}) {
  const { gallery, find } = openGallery([film], { getVideoPlayback, ...api });
  const video = document.createElement('video');
  find('.workspace').append(video);
  gallery.enableVideoProxyFallback(video, film);
  const status = () => find('.video-playback-status')?.textContent ?? null;
  return { gallery, video, status };
}

test('A video that needs one gets its playback copy, and plays it only if that is still wanted', async () => {
  for (const wantsPlay of ['true', 'false']) {
    const { gallery, video, status } = openVideo(async () => 'file:///copy.mp4');
    const play = vi.spyOn(video, 'play').mockResolvedValue();
    video.dataset.wantsPlay = wantsPlay;
    // Not awaited yet: the message is set synchronously, before the first await inside, so it can
    // be checked while the conversion is still open.
    const switching = gallery.startVideoProxyFallback(video, film);
    expect(status()).toBe('Preparing compatible playback…');
    await switching;
    expect(video.getAttribute('src')).toBe('file:///copy.mp4');
    expect(play).toHaveBeenCalledTimes(wantsPlay === 'true' ? 1 : 0);
  }
});

test('A video that the browser stops because it cannot play it goes on with its copy', async () => {
  const { video } = openVideo(async () => 'file:///copy.mp4');
  const play = vi.spyOn(video, 'play').mockResolvedValue();
  video.dataset.wantsPlay = 'true';
  vi.spyOn(video, 'error', 'get').mockReturnValue({ code: 4 } as MediaError);
  // The order is that of a browser giving up on a file. `error` starts the conversion; the `pause`
  // after it finds `video.error` set and so leaves `wantsPlay` at 'true', without which the copy
  // would load but not play.
  for (const event of ['error', 'pause']) video.dispatchEvent(new Event(event));
  await vi.waitFor(() => expect(play).toHaveBeenCalledOnce());
});

test('A player that goes back from the copy to the file gets the copy again', async () => {
  const convert = vi.fn(async () => 'file:///copy.mp4');
  const { gallery, video, status } = openVideo(convert);
  await gallery.startVideoProxyFallback(video, film);
  // With the copy in use, an error only shows a message. Asking for another copy here would raise
  // the count above 1.
  video.dispatchEvent(new Event('error'));
  expect([status(), convert.mock.calls.length]).toEqual(['Playback copy could not be opened', 1]);
  // Puts the marks back as they are for the original file. The next binding returns early, since
  // the path is still the bound one, so the second conversion comes from the first `onerror`
  // handler reading these marks afresh.
  Object.assign(video.dataset, { usingProxy: 'false', proxyAttempted: 'false' });
  gallery.enableVideoProxyFallback(video, film);
  video.dispatchEvent(new Event('error'));
  expect(convert).toHaveBeenCalledTimes(2);
});

test('A failed conversion is told once and not tried again', async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  const convert = vi.fn(async () => {
    throw new Error('FFmpeg exited with 1');
  });
  const { gallery, video, status } = openVideo(convert);
  await gallery.startVideoProxyFallback(video, film);
  // `proxyAttempted` stays 'true' after a failure, so this call returns before it reaches the
  // converter.
  await gallery.startVideoProxyFallback(video, film);
  expect(status()).toBe('Playback conversion failed: FFmpeg exited with 1');
  expect(convert).toHaveBeenCalledTimes(1);
});

test.each([
  { film: 'a film that was only looked at', wantsPlay: 'false', cancelled: 1 },
  { film: 'a film that was to be played', wantsPlay: 'true', cancelled: 0 },
])('Whoever goes on from $film takes back $cancelled conversions', ({ wantsPlay, cancelled }) => {
  const cancelThumbnail = vi.fn(async () => true);
  // The promise never settles, which keeps the conversion open and its cancel listener in place.
  const { gallery, video } = openVideo(() => new Promise(() => {}), { cancelThumbnail });
  void gallery.startVideoProxyFallback(video, film);
  // Read before the next binding, which empties the mark.
  const request = video.dataset.proxyRequestId;
  video.dataset.wantsPlay = wantsPlay;
  gallery.enableVideoProxyFallback(video, other);
  // `Array(1).fill([request])` is one call with the request as its only argument; `Array(0)`
  // stands for no call.
  expect(cancelThumbnail.mock.calls).toEqual(Array(cancelled).fill([request]));
});

test.each([
  { now: 'another film', show: ({ gallery, video }: Opened) => gallery.enableVideoProxyFallback(video, other) },
  { now: 'nothing', show: ({ video }: Opened) => releaseVideo(video) },
])('A copy that arrives when the player shows $now is dropped, with its message', async ({ show }) => {
  // Replaced as soon as the conversion is asked for, so that the test decides when the copy
  // arrives.
  let answer = (_: string) => {};
  const opened = openVideo(() => new Promise((resolve) => (answer = resolve)));
  const switching = opened.gallery.startVideoProxyFallback(opened.video, film);
  show(opened);
  expect(opened.status()).toBeNull();
  // Both ways of leaving the film empty `proxyRequestId`, so the late answer no longer matches its
  // request and sets no `src`.
  answer('file:///copy.mp4');
  await switching;
  expect(opened.video.hasAttribute('src')).toBe(false);
});
