import { createHash, randomUUID } from 'node:crypto';
import { setTimeout as pause } from 'node:timers/promises';
import { json, type Reply, type SentFile, type Site, type SiteRequest } from './site.ts';

export interface ReceivedFile {
  /** Its host. */
  portal: string;
  name: string;
  size: number;
  sha256: string;
  /** Getty Images: the submission batch. */
  batch: string;
}

const PIECES = 8;

/**
 * Takes files in pieces, as the pages send them; what is cut off never counts as received. How long an upload lasts can
 * be changed while it is on its way.
 */
export function createReceiver(site: Site, received: ReceivedFile[]): (request: SiteRequest) => Promise<Reply | null> {
  const underWay = new Map<string, { file: SentFile; parts: Buffer[]; seconds: number }>();
  return async (request) => {
    const [, area, id = ''] = request.url.pathname.split('/');
    if (area !== 'upload' || request.method !== 'POST') return null;
    if (!site.isSignedIn(request)) return json(401, {});
    if (!id) {
      const file: SentFile = { id: randomUUID(), ...JSON.parse(request.body.toString()) };
      const refusal = site.begin(file);
      if (refusal) return json(422, { refusal });
      underWay.set(file.id, { file, parts: [], seconds: 3 + Math.random() * 3 });
      return json(200, { id: file.id, pieces: PIECES });
    }
    const upload = underWay.get(id);
    if (!upload) return json(404, {});
    const begunAt = Date.now();
    while ((Date.now() - begunAt) * PIECES < (site.state.uploadSeconds || upload.seconds) * 1000) {
      await pause(50);
      if (!site.isSignedIn(request)) return json(401, {});
    }
    // The page sends a piece again when it has not heard of its arrival.
    const piece = Number(request.url.searchParams.get('piece'));
    upload.parts[piece] = request.body;
    if (piece < PIECES - 1) return json(200, {});
    const content = Buffer.concat(upload.parts);
    underWay.delete(id);
    const { name, batch } = upload.file;
    const sha256 = createHash('sha256').update(content).digest('hex');
    received.push({ portal: site.name, name, size: content.length, sha256, batch });
    site.finish(upload.file);
    return json(200, {});
  };
}
