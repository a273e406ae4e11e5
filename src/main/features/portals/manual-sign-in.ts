import type { PortalPage, PortalProfile } from '../../../desktop/types.ts';
import { errorText } from '../../../shared/values.ts';
import { loadPage } from './load-page.ts';

interface Options {
  profile: PortalProfile;
  width: number;
  height: number;
  /** Asked for each sign-in: the user may change the address. */
  url(): string;
  isSignedIn(url: string): boolean;
  /** The windows that the site may open for the sign-in. */
  mayOpen(url: string): boolean;
  limitMs: number;
  texts: { alreadyOpen: string; canceled: string; tooLate: string; notLoaded(reason: string): string };
}

interface ManualSignIn {
  signIn(): Promise<{ ok: true }>;
  /** Closes the window of a sign-in that is under way. */
  cancel(): void;
}

const READING_MS = 500;
/** An address that is only passed through on the way to a sign-in page does not count. */
const STABLE_MS = 2000;

/** Shows a portal until the user has signed in by hand; one window at a time. */
export function createManualSignIn(options: Options): ManualSignIn {
  const { profile, url, isSignedIn, mayOpen, limitMs, texts, ...size } = options;
  let isOpening = false;
  let open: PortalPage | null = null;

  const signIn = async (): Promise<{ ok: true }> => {
    if (isOpening) {
      open?.window.focus();
      throw new Error(texts.alreadyOpen);
    }
    isOpening = true;
    try {
      const page = await profile.createPage({ ...size, isFerlaneWorker: false }).catch((error) => {
        throw new Error(texts.notLoaded(errorText(error)));
      });
      open = page;
      await untilSignedIn(page);
      return { ok: true };
    } finally {
      open?.window.destroy();
      open = null;
      isOpening = false;
    }
  };

  const untilSignedIn = (page: PortalPage) =>
    new Promise<void>((resolve, reject) => {
      const { window } = page;
      let signedInSince = 0;
      const read = () => {
        if (!isSignedIn(window.url())) signedInSince = 0;
        else if (signedInSince === 0) signedInSince = Date.now();
        else if (Date.now() - signedInSince >= STABLE_MS) end();
      };
      const reading = setInterval(read, READING_MS);
      const limit = setTimeout(() => end(texts.tooLate), limitMs);
      const stopListening = window.on('closed', () => end(texts.canceled));
      const end = (failure?: string) => {
        clearInterval(reading);
        clearTimeout(limit);
        stopListening();
        if (failure) reject(new Error(failure));
        else resolve();
      };
      window.setNavigationRules({ mayNavigate: () => true, mayOpen, onOpenRequest: () => {} });
      window.show();
      loadPage(page, url()).catch((error) => end(texts.notLoaded(errorText(error))));
    });

  return { signIn, cancel: () => open?.window.destroy() };
}
