import { createHash, randomUUID } from 'node:crypto';
import { json, type Reply, type SentFile, type Site, type SiteRequest } from './site.ts';

export interface ReceivedFile {
  portal: string;
  name: string;
  size: number;
  sha256: string;
  /** Getty Images: the submission batch. */
  batch: string;
}

/** Takes files in pieces, as the pages send them; what is cut off never counts as received. */
export function createReceiver(site: Site, received: ReceivedFile[]): (request: SiteRequest) => Reply | null {
  const underWay = new Map<string, { file: SentFile; parts: Buffer[] }>();
  return (request) => {
    const [, area, id = ''] = request.url.pathname.split('/');
    if (area !== 'upload' || request.method !== 'POST') return null;
    if (!site.isSignedIn(request)) return json(401, {});
    if (!id) {
      const file: SentFile = { id: randomUUID(), ...JSON.parse(request.body.toString()) };
      const refusal = site.begin(file);
      if (refusal) return json(422, { refusal });
      underWay.set(file.id, { file, parts: [] });
      return json(200, { id: file.id, seconds: site.state.uploadSeconds });
    }
    const upload = underWay.get(id);
    if (!upload) return json(404, {});
    upload.parts.push(request.body);
    const content = Buffer.concat(upload.parts);
    if (!request.url.searchParams.has('last')) return json(200, {});
    underWay.delete(id);
    const { name, batch } = upload.file;
    const sha256 = createHash('sha256').update(content).digest('hex');
    received.push({ portal: site.name, name, size: content.length, sha256, batch });
    site.finish(upload.file);
    return json(200, {});
  };
}
