// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from 'vitest';
import { assetNamed, openGallery } from './test-gallery.ts';

const film = assetNamed('film.mov', { technical: { codec: 'ProRes 422' } });

afterEach(() => {
  // Takes back the spies, `console.warn` among them, so that a silenced warning does not stay
  // silent in the next test.
  vi.restoreAllMocks();
});

/**
 * Binds the video to `film` only once it stands in the workspace, where `status` looks for the
 * message. `status` gives null when no message is shown, which keeps that apart from an empty
 * text.
 */
function openVideo(getVideoPlayback: (path: string, id: string) => Promise<string>) {
  const { gallery, find } = openGallery([film], { getVideoPlayback });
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
    // Held as a promise so that the message can be checked before the copy arrives; awaiting it
    // here would miss the waiting state.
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
  // `error` comes first and `pause` second, with `video.error` already set: this pause must not
  // count as the user's wish to stop.
  for (const event of ['error', 'pause']) video.dispatchEvent(new Event(event));
  // The events return no promise to await, so the test polls until the copy is played.
  await vi.waitFor(() => expect(play).toHaveBeenCalledOnce());
});

test('A failed conversion is told once and not tried again', async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  const convert = vi.fn(async () => {
    throw new Error('FFmpeg exited with 1');
  });
  const { gallery, video, status } = openVideo(convert);
  await gallery.startVideoProxyFallback(video, film);
  // Same video and same file again: the converter's count has to stay at 1 and the first message
  // has to remain.
  await gallery.startVideoProxyFallback(video, film);
  expect(status()).toBe('Playback conversion failed: FFmpeg exited with 1');
  expect(convert).toHaveBeenCalledTimes(1);
});

test('An answer for a video that shows another file by now is dropped', async () => {
  // Filled in when the conversion is asked for, which lets the test bind the video to the other
  // file before it answers.
  let answer = (_: string) => {};
  const { gallery, video } = openVideo(() => new Promise((resolve) => (answer = resolve)));
  const switching = gallery.startVideoProxyFallback(video, film);
  gallery.enableVideoProxyFallback(video, assetNamed('other.mov'));
  answer('file:///copy.mp4');
  await switching;
  // The video never had a source, so a `src` here could only come from the late copy.
  expect(video.hasAttribute('src')).toBe(false);
});
