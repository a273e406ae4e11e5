import { randomUUID } from 'node:crypto';
import { readFileSync } from 'node:fs';

export interface SiteRequest {
  method: string;
  url: URL;
  body: Buffer;
  cookies: Record<string, string>;
}

export interface Reply {
  status: number;
  headers: Record<string, string>;
  body: string;
}

/** One portal: its names, its pages, and what it does with files. */
export interface Site {
  name: string;
  /** How long each upload takes; 0: three to six seconds. */
  state: { uploadSeconds: number };
  isHost(host: string): boolean;
  respond(request: SiteRequest): Reply | null | Promise<Reply | null>;
  /** Whether this request comes from someone who is signed in. */
  isSignedIn(request: SiteRequest): boolean;
  /** The first byte is on its way; a refusal is the text for the page. */
  begin(file: SentFile): string | null;
  /** The last byte has arrived. */
  finish(file: SentFile): void;
}

export interface SentFile {
  id: string;
  name: string;
  size: number;
  batch: string;
}

export const json = (status: number, value: unknown): Reply => ({
  status,
  headers: { 'Content-Type': 'application/json' },
  body: JSON.stringify(value),
});

export const redirect = (address: string, headers: Record<string, string> = {}): Reply => ({
  status: 302,
  headers: { Location: address, ...headers },
  body: '',
});

/** A page from the folder `pages`; the settings reach its script as `settings`. */
export function html(page: string, settings: Record<string, unknown> = {}): Reply {
  const text = readFileSync(`tools/test-portals/pages/${page}.html`, 'utf8');
  const script = `<script>const settings = ${JSON.stringify(settings).replaceAll('<', '\\u003c')};</script>`;
  return {
    status: 200,
    headers: { 'Content-Type': 'text/html; charset=utf-8', 'Cache-Control': 'no-store' },
    body: text.replace('<script', `${script}<script`),
  };
}

/** Who is signed in, told by a cookie without an end date, as the agencies do it. */
export function createSessions() {
  const open = new Set<string>();
  return {
    start: (): Record<string, string> => {
      const id = randomUUID();
      open.add(id);
      return { 'Set-Cookie': `session=${id}; Path=/; Secure` };
    },
    has: ({ cookies }: SiteRequest) => open.has(cookies.session ?? ''),
    endAll: () => open.clear(),
  };
}
