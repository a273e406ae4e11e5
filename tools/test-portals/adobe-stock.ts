/*
 * Imitates a stock agency's upload site for tests. One `respond` serves both the sign-in host and
 * the portal, and sends visitors without a session from the second to the first. Uploads pass
 * through `begin` and `finish`, and finished files show up under `/files`. The shared `state` is
 * read at each request, so a change of case takes effect at once.
 */
import { createSessions, html, json, redirect, type SentFile, type Site, type SiteRequest } from './site.ts';

type AdobeCase =
  | ''
  | 'dutch'
  /** The page reports a failure for each new file. */
  | 'upload-failed'
  /** The page tells nothing while it sends. */
  | 'never-busy'
  | 'no-button'
  /** The page never opens its file chooser. */
  | 'dead-button';

export function createAdobeStock(domain: string) {
  const host = `contributor.stock.adobe.${domain}`;
  const signInHost = `auth.services.adobe.${domain}`;
  const sessions = createSessions();
  const state = { case: '' as AdobeCase, files: [] as SentFile[], uploadSeconds: 0 };

  const respond = (request: SiteRequest) => {
    const { hostname, pathname, search, searchParams, href } = request.url;
    if (hostname === signInHost) return html('adobe-sign-in', { back: searchParams.get('back') });
    if (pathname === '/signed-in') return redirect(searchParams.get('back') ?? '/', sessions.start());
    // Encoding keeps an address with its own query, such as `/uploads?upload=1`, whole within
    // `back`. `/signed-in` is handled above this check, because the visitor has no session yet
    // when arriving there.
    if (!sessions.has(request)) return redirect(`https://${signInHost}/?back=${encodeURIComponent(href)}`);
    if (pathname === '/files') return json(200, state.files);
    return html('adobe-uploads', { case: state.case, isUploadPage: pathname + search === '/uploads?upload=1' });
  };
  return {
    name: host,
    state,
    signOutAll: sessions.endAll,
    isHost: (name) => name === host || name === signInHost,
    isSignedIn: sessions.has,
    respond,
    begin: () => (state.case === 'upload-failed' ? 'Upload failed' : null),
    // Puts the newest file first.
    finish: (file) => void state.files.unshift(file),
  } satisfies Site & Record<string, unknown>;
}
