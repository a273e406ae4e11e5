import { readFileSync } from 'node:fs';
import { createServer, type IncomingMessage } from 'node:http';
import type { AddressInfo } from 'node:net';
import { isRecord } from '../../src/shared/values.ts';
import { createAccounts } from './accounts.ts';
import { type Answer, type Behaviour, changed, damaged, json, refusal, send } from './behaviour.ts';
import { createGeneration, type GenerationOptions, type SeenJob } from './generation.ts';
import { createNearestKeywords } from './nearest-keywords.ts';
import {
  createPublisher,
  type Dictionaries,
  dictionaryManifest,
  type PublishedUpdate,
  updateManifest,
} from './publishing.ts';

export { demoAccount } from './accounts.ts';

export interface LocalServerOptions {
  /** Any free one when not given. */
  port?: number;
  /** Without them none are published. */
  dictionaries?: Dictionaries;
  update?: PublishedUpdate;
  /** Where sessions outlive the server. */
  sessionsFile?: string;
  generation?: GenerationOptions;
}

/** A request as it came, without what is secret. */
interface SeenRequest {
  route: string;
  query: Record<string, string>;
  range?: string;
}

export interface LocalServer {
  origin: string;
  /** What an unpackaged run of the program must find in its environment. */
  environment: Record<string, string>;
  requests: SeenRequest[];
  /** Lets a route (`login`, `dictionaries/file`, `/updates/latest.json` …) misbehave, always or so many times. */
  steer(route: string, behaviour: Behaviour, times?: number): void;
  /** Every route behaves again. */
  behave(): void;
  /** From now on every session is refused. */
  expireSessions(): void;
  publish(dictionaries: Dictionaries): void;
  /** Every generation that the server has taken. */
  jobs: readonly SeenJob[];
  /** It no longer knows any of them. */
  forgetJobs(): void;
  close(): Promise<void>;
}

interface Request {
  route: string;
  query: URLSearchParams;
  token: string;
  range: string | undefined;
  body: Record<string, unknown>;
  behaviour: Behaviour;
}

const ROUTES = '/wp-json/ferlane/v1/desktop/';

/**
 * Stands in for Ferlane's server, for development and tests: it listens on this computer only, and signs
 * what it publishes with keys made at each start.
 */
export async function startLocalServer(options: LocalServerOptions = {}): Promise<LocalServer> {
  const generation = createGeneration(options.dictionaries ? createNearestKeywords() : () => [], options.generation);
  const accounts = createAccounts(generation.spentUnits, options.sessionsFile);
  const dictionaryPublisher = createPublisher();
  const updatePublisher = createPublisher();
  const steered = new Map<string, { behaviour: Behaviour; times: number }>();
  const requests: SeenRequest[] = [];
  let dictionaries = options.dictionaries;
  let manifest = dictionaries && dictionaryManifest(dictionaries);

  const dictionaryFile = ({ query, range, behaviour }: Request): Answer => {
    const slot = query.get('slot') ?? '';
    const source = dictionaries?.[slot]?.[query.get('path') ?? ''];
    if (!source || manifest?.slots[slot]?.version !== query.get('version')) return refusal(404, 'not_found');
    return partOf(damaged(readFileSync(source), behaviour), behaviour.ignoreRange ? undefined : range);
  };

  /** Routes that need a session. */
  const signedIn: Record<string, (request: Request) => Answer> = {
    'upload-result': () => json(200, {}),
    'bug-report': ({ body }) => (body.report_id && body.message ? json(200, {}) : refusal(400, 'invalid_request')),
    'dictionaries/manifest': () =>
      manifest ? text('application/json', dictionaryPublisher.envelope(manifest)) : refusal(404, 'not_found'),
    'dictionaries/file': dictionaryFile,
    ...Object.fromEntries(
      Object.entries(generation.routes).map(([route, serve]) => [route, ({ body }: Request) => serve(body)]),
    ),
  };

  const open: Record<string, (request: Request) => Answer> = {
    login: ({ body }) => accounts.login(body),
    session: ({ token }) => accounts.session(token),
    logout: ({ token }) => accounts.logout(token),
    '/updates/latest.json': () =>
      text('application/json', updatePublisher.envelope(updateManifest(origin, options.update))),
    '/updates/installer': ({ behaviour }) =>
      options.update ? partOf(damaged(options.update.installer, behaviour)) : refusal(404, 'not_found'),
    '/account-2/': () => text('text/html; charset=utf-8', accountPage),
  };

  const answer = (request: Request): Answer => {
    const { route, token } = request;
    if (Object.hasOwn(open, route)) return open[route]?.(request) ?? refusal(404, 'not_found');
    if (!accounts.isOpen(token)) return refusal(401, 'invalid_session');
    const own = Object.hasOwn(signedIn, route) ? signedIn[route]?.(request) : undefined;
    return own ?? refusal(404, 'not_found');
  };

  const behaviourOf = (route: string): Behaviour => {
    const known = steered.get(route);
    if (!known || known.times-- <= 0) return {};
    return known.behaviour;
  };

  const server = createServer(async (incoming, response) => {
    const address = new URL(incoming.url ?? '/', 'http://localhost');
    const route = address.pathname.startsWith(ROUTES) ? address.pathname.slice(ROUTES.length) : address.pathname;
    const { range, authorization = '' } = incoming.headers;
    const behaviour = behaviourOf(route);
    requests.push({ route, query: Object.fromEntries(address.searchParams), ...(range && { range }) });
    const request = { route, query: address.searchParams, token: authorization.slice('Bearer '.length), range };
    const body = await readBody(incoming);
    const answered = changed(() => answer({ ...request, body, behaviour }), behaviour);
    await behaviour.waitFor;
    send(response, answered, behaviour.cutAfter);
  });
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject).listen(options.port ?? 0, '127.0.0.1', resolve);
  });
  const origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;

  return {
    origin,
    environment: {
      FERLANE_SERVER: origin,
      FERLANE_DICTIONARY_PUBLIC_KEY: dictionaryPublisher.publicKey,
      FERLANE_UPDATE_URL: `${origin}/updates/latest.json`,
      FERLANE_UPDATE_PUBLIC_KEY: updatePublisher.publicKey,
    },
    requests,
    steer: (route, behaviour, times = Number.POSITIVE_INFINITY) => {
      steered.set(route, { behaviour, times });
    },
    behave: () => steered.clear(),
    expireSessions: accounts.expireAll,
    publish: (published) => {
      dictionaries = published;
      manifest = dictionaryManifest(published);
    },
    jobs: generation.seen,
    forgetJobs: generation.forgetJobs,
    close: () =>
      new Promise((resolve) => {
        server.close(() => resolve());
        server.closeAllConnections();
      }),
  };
}

async function readBody(incoming: IncomingMessage): Promise<Record<string, unknown>> {
  const chunks: Buffer[] = [];
  for await (const chunk of incoming) chunks.push(chunk);
  try {
    const body: unknown = JSON.parse(Buffer.concat(chunks).toString());
    return isRecord(body) ? body : {};
  } catch {
    return {};
  }
}

/** The whole file, or its rest from an offset when one is asked for. */
function partOf(file: Buffer, range?: string): Answer {
  const headers = { 'Content-Type': 'application/octet-stream' };
  const offset = Number(/^bytes=(\d+)-$/.exec(range ?? '')?.[1] ?? Number.NaN);
  if (!(offset < file.length)) return { status: 200, headers, body: file };
  const contentRange = `bytes ${offset}-${file.length - 1}/${file.length}`;
  return { status: 206, headers: { ...headers, 'Content-Range': contentRange }, body: file.subarray(offset) };
}

const text = (type: string, body: string): Answer => ({
  status: 200,
  headers: { 'Content-Type': type },
  body: Buffer.from(body),
});

const accountPage = `<!doctype html>
<html lang="en">
  <meta charset="utf-8">
  <title>Ferlane account</title>
  <h1>Ferlane account</h1>
  <p>This page stands in for Ferlane’s web site while the program is being developed.</p>
</html>
`;
