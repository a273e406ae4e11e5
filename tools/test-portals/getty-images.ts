/*
 * Imitates a portal where files are uploaded into batches, with a password sign-in, pages and a
 * JSON interface. All of them work on the same list of batches in `state`, which tests can also
 * read and change. An upload adds its file to a batch in `begin` and marks it as received in
 * `finish`. The chosen case and `csvStatus` bring about refusals, code requests and failed or
 * unanswered imports.
 */
import { createSessions, html, json, redirect, type Site, type SiteRequest } from './site.ts';

type GettyCase =
  | ''
  /** After the password, the site asks for a code. */
  | 'one-time-code'
  /** The files whose names begin with "refused" never arrive, and the page does not say why. */
  | 'refusals';

/**
 * `begin` creates it as `transferring`, under the id of the upload; `finish` finds it again by
 * that id.
 */
interface Contribution {
  id: string;
  file_name: string;
  status: 'transferring' | 'received';
}

interface Batch {
  id: string;
  name: string;
  type: string;
  files: Contribution[];
  /** What the menu of types was opened with, if it was. */
  openedBy?: string;
  /** The rows of every metadata file that was imported. */
  imported: string[];
}

export const gettyLogin = Object.freeze({ username: 'ann', password: 'right' });
/**
 * Limits both what a batch accepts and how many files one answer lists.
 */
const maxFiles = 100;
const listPage = 5;

/** The site speaks another language than the program. */
const typeLabels: Record<string, string> = {
  istock_creative_still: 'Kreativfoto',
  istock_editorial_still: 'Redaktionelles Foto',
  istock_creative_illustration: 'Illustration und Vektorgrafik',
  istock_creative_video: 'Kreativvideo',
};

export function createGettyImages(domain: string) {
  const host = `esp.gettyimages.${domain}`;
  const sessions = createSessions();
  const state = {
    case: '' as GettyCase,
    /** How the import of a metadata file is answered; 0: never. */
    csvStatus: 200,
    uploadSeconds: 0,
    /** Newest first, as in the list. */
    batches: Array.from({ length: 7 }, (_, index) => oldBatch(index)),
  };
  // A missing id becomes an empty string, so callers can pass on whatever the path or query held
  // and get undefined when nothing matches.
  const find = (id = '') => state.batches.find((batch) => batch.id === id);

  const api = ({ method, url, body }: SiteRequest) => {
    // The path starts with a slash, so the first part is empty:
    // `/api/submission/v1/submission_batches/7001/contributions/5` gives the kind
    // `submission_batches`, the id `7001`, the list `contributions` and the file `5`.
    const [, , , , kind, id, list, file] = url.pathname.split('/');
    const batch = find(id);
    if (kind === 'csv_templates') {
      const csv = body.toString();
      if (method === 'GET') return json(200, []);
      // A promise that never settles leaves the request without an answer.
      if (state.csvStatus === 0) return new Promise<null>(() => {});
      // Only a successful import is recorded. An unknown batch changes nothing, and the answer is
      // the same.
      if (state.csvStatus < 300) find(url.searchParams.get('batch') ?? '')?.imported.push(csv);
      return json(state.csvStatus, {});
    }
    if (kind !== 'submission_batches') return json(404, {});
    // Goes on to the answer below, which then shows the files that remain.
    if (batch && file && method === 'DELETE') batch.files = batch.files.filter((one) => one.id !== file);
    if (batch) return json(200, list === 'contributions' ? batch.files.slice(0, maxFiles) : batch);
    if (method === 'POST') {
      // The fields after the spread win, so a request cannot choose its own id or bring files
      // along.
      const created: Batch = { ...JSON.parse(body.toString()), id: newId(), files: [], imported: [] };
      state.batches.unshift(created);
      return json(200, created);
    }
    // Pages count from 1. With 7 batches and 5 to a page there are 2 pages, and page 2 takes the
    // entries from index 5, which are the last two.
    const page = Number(url.searchParams.get('page') ?? 1);
    const total = state.batches.length;
    return json(200, {
      page,
      pages: Math.ceil(total / listPage),
      total,
      batches: state.batches.slice((page - 1) * listPage, page * listPage),
    });
  };
  const respond = (request: SiteRequest) => {
    const { pathname } = request.url;
    if (pathname === '/sign-in') {
      const { username, password, code } = JSON.parse(request.body.toString());
      if (username !== gettyLogin.username || password !== gettyLogin.password) return json(401, {});
      // The password was right, but no session starts until a code comes along; any code that is
      // not empty will do.
      if (state.case === 'one-time-code' && !code) return json(200, { needsCode: true });
      return { ...json(200, {}), headers: sessions.start() };
    }
    // This also holds for the interface: without a session its calls are redirected to the sign-in
    // page rather than answered with 401.
    if (!sessions.has(request)) return pathname === '/' ? html('getty-sign-in') : redirect('/');
    if (pathname.startsWith('/api/submission/v1/')) return api(request);
    // `/contribute/batches/7001` has its id in the fourth part, after the empty one; the list
    // itself has none.
    const [, , , id] = pathname.split('/');
    if (id) return find(id) ? html('getty-batch', { id }) : { status: 404, headers: {}, body: 'No such batch.' };
    return pathname === '/contribute/batches' ? html('getty-batches', { typeLabels }) : redirect('/contribute/batches');
  };
  return {
    name: host,
    state,
    signOutAll: sessions.endAll,
    isHost: (name) => name === host,
    isSignedIn: sessions.has,
    respond,
    // The file takes its place when the upload begins, so files still under way count towards the
    // limit. An unknown batch gets the same refusal as a full one.
    begin: ({ id, name, batch }) => {
      if (state.case === 'refusals' && name.startsWith('refused')) return 'Not wanted.';
      const files = find(batch)?.files;
      if (!files || files.length >= maxFiles) return 'This batch is full.';
      files.push({ id, file_name: name, status: 'transferring' });
      return null;
    },
    // A file that was deleted during its upload is not found any more and does not come back.
    finish: ({ id, batch }) => {
      for (const file of find(batch)?.files ?? []) if (file.id === id) file.status = 'received';
    },
  } satisfies Site & Record<string, unknown>;
}

/**
 * Shared by all sites made in this process, so no two batches get the same id.
 */
let lastId = 7000;
const newId = () => String(++lastId);

/**
 * Index 0 is named `09-01-2020` and index 6 `03-01-2020`, which keeps the list newest first. The
 * types repeat after four: index 5 gets the second one, `istock_editorial_still`.
 */
const oldBatch = (index: number): Batch => ({
  id: newId(),
  name: `0${9 - index}-01-2020`,
  type: Object.keys(typeLabels)[index % 4] ?? '',
  files: [{ id: `old-${index}`, file_name: `old-${index}.jpg`, status: 'received' }],
  imported: [],
});
