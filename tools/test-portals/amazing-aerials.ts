import { createSessions, html, json, redirect, type SentFile, type Site, type SiteRequest } from './site.ts';

type AerialCase =
  | ''
  /** The files whose names begin with "duplicate" are refused. */
  | 'duplicates'
  /** The files whose names begin with "lost" never appear in the list. */
  | 'lost-rows'
  /** The rows of earlier uploads are still listed. */
  | 'old-rows';

export function createAmazingAerials(domain: string) {
  const host = `www.amazingaerials.${domain}`;
  const sessions = createSessions();
  const state = { case: '' as AerialCase, files: [] as SentFile[], uploadSeconds: 0 };

  const respond = (request: SiteRequest) => {
    const { pathname, searchParams } = request.url;
    if (pathname === '/signed-in') return redirect(searchParams.get('back') ?? '/', sessions.start());
    if (pathname === '/state') return json(200, { isSignedIn: sessions.has(request), files: state.files });
    return html('amazing-aerials', { case: state.case });
  };
  return {
    name: host,
    state,
    signOutAll: sessions.endAll,
    isHost: (name) => name === host,
    isSignedIn: sessions.has,
    respond,
    begin: ({ name }) =>
      state.case === 'duplicates' && name.startsWith('duplicate') ? 'Duplicate of an earlier clip' : null,
    finish: (file) => void state.files.push(file),
  } satisfies Site & Record<string, unknown>;
}
