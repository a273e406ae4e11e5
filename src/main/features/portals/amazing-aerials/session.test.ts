/*
 * Runs the session check against a made-up page whose address the test changes halfway, with real
 * waits between the looks.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import type { PortalPage, PortalProfile } from '../../../../desktop/types.ts';
import { createAmazingAerialSession } from './session.ts';

test('a computer that sleeps during the check still learns that the user has to sign in', async () => {
  const hosts = { site: 'aerials.example', domain: 'example', signInHost: 'id.example', signInDomain: 'id.example' };
  const url = vi.fn(() => 'https://aerials.example/account/uploads');
  const page = { window: { url, destroy: () => {} }, navigate: async () => {} } as unknown as PortalPage;
  const profile = { createPage: async () => page } as unknown as PortalProfile;
  const checking = createAmazingAerialSession(profile, hosts).checkAmazingAerialBrowserSession();
  await vi.waitFor(() => expect(url).toHaveBeenCalled());
  // The clock jumps a minute, far past the 12 second limit. The check counts its own waits
  // instead, so it looks again and finds the sign-in page rather than answering with a timeout
  // error.
  const clock = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 60_000);
  onTestFinished(() => clock.mockRestore());
  url.mockReturnValue('https://aerials.example/sign-in');
  expect(await checking).toEqual({ configured: false });
});
