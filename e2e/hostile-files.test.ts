import { execFileSync } from 'node:child_process';
import { copyFileSync, mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { deflateSync } from 'node:zlib';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { copySamplePhotos } from './support/sample-photos.ts';
import { type Computer, openComputer } from './support/signed-in.ts';

const PHOTOS = 40;
let computer: Computer;
let home: string;
let folder: string;
/** Lies in the temporary folder, where drawing programs may work. */
let secret: string;

beforeAll(async () => {
  home = mkdtempSync(join(tmpdir(), 'ferlane-hostile-'));
  secret = mkdtempSync(join(tmpdir(), 'ferlane-secret-'));
  folder = join(home, 'Photos');
  mkdirSync(folder);
  const drawn = copySamplePhotos(join(home, 'drawn'));
  for (let n = 0; n < PHOTOS; n++) copyFileSync(drawn[n % drawn.length] ?? '', join(folder, `photo_${n}.jpg`));
  for (const [name, content] of Object.entries(hostileFiles())) writeFileSync(join(folder, name), content);
  computer = await openComputer();
});
afterAll(async () => {
  await computer.close();
  for (const path of [home, secret]) rmSync(path, { recursive: true, force: true });
});

function hostileFiles(): Record<string, string | Buffer> {
  const film = join(secret, 'secret.ts');
  execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', 'color=red:s=320x240:d=1', '-f', 'mpegts', film]);
  const playlist = (end: string) => `#EXTM3U\n#EXT-X-TARGETDURATION:10\n#EXTINF:10,\n${film}\n${end}`;
  const svg = (content: string) =>
    `<svg xmlns="http://www.w3.org/2000/svg" width="3000" height="3000">${content}</svg>`;
  const clouds = '<feTurbulence baseFrequency="0.01" numOctaves="90"/><feGaussianBlur stdDeviation="90"/>'.repeat(60);
  const heavy = svg(`<filter id="f">${clouds}</filter><rect width="3000" height="3000" filter="url(#f)"/>`);
  const lists = ['<rdf:Bag><rdf:li>', '</rdf:li></rdf:Bag>'].map((tag) => tag.repeat(60_000)).join('');
  const about = '<rdf:Description xmlns:dc="http://purl.org/dc/elements/1.1/">';
  return {
    'another-film.mov': playlist('#EXT-X-ENDLIST\n'),
    'endless-film.mp4': playlist(''),
    'deep.svg': svg(
      `<metadata><x:xmpmeta xmlns:x="adobe:ns:meta/"><rdf:RDF xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#">${about}<dc:subject>${lists}</dc:subject></rdf:Description></rdf:RDF></x:xmpmeta></metadata>`,
    ),
    'patterns.svg': svg('<xmpGImg:image '.repeat(60_000)),
    'huge.png': hugePng(),
    'reads-and-deletes.eps': `%!PS-Adobe-3.0 EPSF-3.0\n%%BoundingBox: 0 0 200 200\n%%EndComments\n{(${film}) deletefile} stopped pop\n{(${join(secret, 'written')}) (w) file closefile} stopped pop\n0 0 99 99 rectfill showpage\n%%EOF`,
    ...Object.fromEntries([1, 2, 3, 4].map((n) => [`filters_${n}.svg`, heavy])),
  };
}

/** Its head claims 3.6 thousand million pixels. */
function hugePng(): Buffer {
  const chunk = (type: string, data: Buffer) => {
    const length = Buffer.alloc(4);
    length.writeUInt32BE(data.length);
    return Buffer.concat([length, Buffer.from(type), data, Buffer.alloc(4)]);
  };
  const head = Buffer.alloc(13);
  for (const place of [0, 4]) head.writeUInt32BE(60_000, place);
  head.set([8, 0, 0, 0, 0], 8);
  const signature = Buffer.from('89504e470d0a1a0a', 'hex');
  return Buffer.concat([
    signature,
    chunk('IHDR', head),
    chunk('IDAT', deflateSync('')),
    chunk('IEND', Buffer.alloc(0)),
  ]);
}

test('damaged and hostile files cost their own pictures, and nothing else', async () => {
  const { program, page } = await computer.openWorkspace();
  const photos = Array.from({ length: PHOTOS }, (_, n) => join(folder, `photo_${n}.jpg`));
  const scanned = page.evaluate(async (directory) => {
    const result = await window.ferlane.loadDirectory(directory, 'test', 24, 'name-asc');
    return result?.assets.length;
  }, folder);
  const pictures = await page.evaluate(
    (paths) => Promise.all(paths.map((path) => window.ferlane.getThumbnail(path, 480, null, path))),
    photos,
  );
  expect(pictures.filter(Boolean)).toHaveLength(PHOTOS);
  expect(await scanned).toBe(readdirSync(folder).length);

  await page.evaluate(async (path) => {
    const asset = await window.ferlane.inspectAsset(path);
    if (asset) await window.ferlane.saveAssetMetadata({ ...asset, metadata: { ...asset.metadata, title: 'Sea' } });
  }, photos[0] ?? '');
  const title = () => execFileSync('exiftool', ['-T', '-XMP-dc:Title', photos[0] ?? ''], { encoding: 'utf8' }).trim();
  await expect.poll(title).toBe('Sea');

  const drawing = await page.evaluate(
    (path) => window.ferlane.getThumbnail(path, 480, null, path),
    join(folder, 'reads-and-deletes.eps'),
  );
  expect(drawing).not.toBeNull();
  expect(readdirSync(secret)).toEqual(['secret.ts']);
  void page.evaluate(() => window.ferlane.quitApp()).catch(() => {});
  expect(await program.ended).toBe(0);
});
