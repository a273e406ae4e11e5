import { createHash, X509Certificate } from 'node:crypto';
import { chmodSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { mkdir } from 'node:fs/promises';
import type { IncomingMessage } from 'node:http';
import { createServer } from 'node:https';
import type { AddressInfo, Socket } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { findBrowser } from '../../src/desktop/browser/find-browser.ts';
import { isRecord } from '../../src/shared/values.ts';
import { type Certificate, makeCertificate } from '../agency-servers/certificates.ts';
import { createAdobeStock } from './adobe-stock.ts';
import { createAmazingAerials } from './amazing-aerials.ts';
import { createGettyImages } from './getty-images.ts';
import { json, type Reply, type Site, type SiteRequest } from './site.ts';
import { createReceiver, type ReceivedFile } from './uploads.ts';

type Sites = {
  adobe: ReturnType<typeof createAdobeStock>;
  amazingAerials: ReturnType<typeof createAmazingAerials>;
  getty: ReturnType<typeof createGettyImages>;
};

export interface TestPortals extends Sites {
  /** The same portals once more, with a state of their own, below this name: "contributor.stock.adobe.second.example". */
  copy(name: string): Sites;
  /** Lets an unpackaged program find the portals, in a browser that knows them by name and reaches nothing else. */
  environment: { FERLANE_TEST_PORTALS: string; FERLANE_BROWSER_PATH: string };
  port: number;
  /** Every file that arrived whole, at all portals, in order. */
  received: ReceivedFile[];
  /** Breaks every connection off, and every new one, until it is called with false. */
  setOffline(isOffline: boolean): void;
  close(): Promise<void>;
}

/**
 * Plays the agencies' web portals on this computer. A case is set on the sites themselves, or by a request:
 * `POST /control` with `{"adobe": {"case": "dutch"}}`; `GET /control` tells what has arrived.
 */
export async function startTestPortals(options: { folder?: string; port?: number } = {}): Promise<TestPortals> {
  const folder = options.folder ?? mkdtempSync(join(tmpdir(), 'ferlane-test-portals-'));
  await mkdir(folder, { recursive: true });
  const certificate = await makeCertificate(folder, { names: ['portals.example'] });
  const received: ReceivedFile[] = [];
  const receivers: { site: Site; receive: ReturnType<typeof createReceiver> }[] = [];
  const addSites = (domain: string): Sites => {
    const made: Sites = {
      adobe: createAdobeStock(domain),
      amazingAerials: createAmazingAerials(domain),
      getty: createGettyImages(domain),
    };
    receivers.push(...Object.values(made).map((site: Site) => ({ site, receive: createReceiver(site, received) })));
    return made;
  };
  const sites = addSites('example');
  const sockets = new Set<Socket>();
  let isOffline = false;

  const files = { key: readFileSync(certificate.keyFile), cert: certificate.text };
  const server = createServer(files, async (request, response) => {
    const url = new URL(request.url ?? '/', `https://${request.headers.host}`);
    const body = await readBody(request).catch(() => null);
    if (!body) return;
    const asked: SiteRequest = { method: request.method ?? 'GET', url, body, cookies: readCookies(request) };
    const { site, receive } = receivers.find((one) => one.site.isHost(url.hostname)) ?? {};
    const reply =
      control(asked, sites, received) ?? page(url.pathname) ?? (await receive?.(asked)) ?? (await site?.respond(asked));
    const { status, headers, body: text } = reply ?? { status: 404, headers: {}, body: '' };
    response.writeHead(status, headers).end(text);
  });
  server.on('connection', (socket: Socket) => {
    if (isOffline) return socket.destroy();
    sockets.add(socket);
    socket.on('close', () => sockets.delete(socket));
    return socket;
  });
  await new Promise<void>((resolve) => server.listen(options.port ?? 0, '127.0.0.1', resolve));
  const { port } = server.address() as AddressInfo;
  const breakOff = () => {
    for (const socket of sockets) socket.destroy();
  };
  return {
    ...sites,
    copy: (name) => addSites(`${name}.example`),
    port,
    received,
    environment: { FERLANE_TEST_PORTALS: '1', FERLANE_BROWSER_PATH: writeBrowser(folder, port, certificate) },
    setOffline: (next) => {
      isOffline = next;
      if (next) breakOff();
    },
    close: async () => {
      const closed = new Promise((resolve) => server.close(resolve));
      breakOff();
      await closed;
      if (!options.folder) rmSync(folder, { recursive: true, force: true });
    },
  };
}

function control({ method, url, body }: SiteRequest, sites: Sites, received: ReceivedFile[]): Reply | null {
  if (url.pathname !== '/control') return null;
  const changes: unknown = method === 'POST' ? JSON.parse(body.toString()) : {};
  for (const [name, change] of Object.entries(isRecord(changes) ? changes : {})) {
    if (name in sites && isRecord(change)) Object.assign(sites[name as keyof Sites].state, change);
  }
  return json(200, { received });
}

/** The scripts that all pages share. */
const page = (path: string): Reply | null =>
  path === '/common.js'
    ? {
        status: 200,
        headers: { 'Content-Type': 'text/javascript' },
        body: readFileSync('tools/test-portals/pages/common.js', 'utf8'),
      }
    : null;

async function readBody(request: IncomingMessage): Promise<Buffer> {
  const parts: Buffer[] = [];
  for await (const part of request) parts.push(part);
  return Buffer.concat(parts);
}

const readCookies = ({ headers }: IncomingMessage): Record<string, string> =>
  Object.fromEntries((headers.cookie ?? '').split('; ').map((cookie) => cookie.split('=', 2)));

/**
 * The installed browser, which finds every reserved name here and no other name at all. Its portal profiles also open
 * a port (in their file `DevToolsActivePort`) through which a test can play the user.
 */
function writeBrowser(folder: string, port: number, { text }: Certificate): string {
  const key = new X509Certificate(text).publicKey.export({ type: 'spki', format: 'der' });
  const hash = createHash('sha256').update(key).digest('base64');
  const file = join(folder, 'browser');
  // Where the portals' settings are exported, the browser they name is this script, or that of other portals.
  const { FERLANE_TEST_PORTALS: hasPortals, FERLANE_BROWSER_PATH: named } = process.env;
  const browser = findBrowser({ ...process.env, FERLANE_BROWSER_PATH: hasPortals ? '' : named });
  const script = `#!/bin/sh
case "$*" in */portals/*) set -- "$@" --remote-debugging-port=0 ;; esac
exec '${browser}' "$@" \\
  --host-resolver-rules='MAP *.example 127.0.0.1:${port}, MAP * ~NOTFOUND, EXCLUDE 127.0.0.1' \\
  --ignore-certificate-errors-spki-list='${hash}'
`;
  writeFileSync(file, script);
  chmodSync(file, 0o755);
  return file;
}
