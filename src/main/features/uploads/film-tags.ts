import { open } from 'node:fs/promises';
import { type Box, type BoxFile, boxes, withBoxFile } from '../metadata/boxes.ts';

/** The boxes of a movie that tell about it: words, place, camera. */
const TAGS = ['udta', 'meta'];
/** Begins the box in which other programs keep their words. */
const XMP = Buffer.from('be7acfcb97a942e89c71999491e3afac', 'hex');
const MOST_BYTES = 32 * 1024 * 1024;

/**
 * Gives a film that FFmpeg has just written the tags of its source as they are: FFmpeg carries only those that it knows.
 * Films without such boxes stay as they are.
 */
export async function carryTags(source: string, copy: string): Promise<void> {
  const tags = await withBoxFile(source, readTags);
  const ending = tags && (await withBoxFile(copy, (file) => movieWith(tags, file)));
  if (!ending) return;
  const file = await open(copy, 'r+');
  try {
    await file.write(ending.bytes, 0, ending.bytes.length, ending.position);
    await file.truncate(ending.position + ending.bytes.length);
  } finally {
    await file.close();
  }
}

interface FilmTags {
  ofMovie: { type: string; bytes: Buffer }[];
  words: Buffer[];
}

async function readTags(file: BoxFile): Promise<FilmTags | null> {
  const outer = await boxes(file, 0, file.size);
  const movie = outer.find(({ type }) => type === 'moov');
  const inner = movie ? await boxes(file, movie.start, movie.end) : [];
  const told = inner.filter(({ type }) => TAGS.includes(type));
  const own: Box[] = [];
  for (const box of outer) if (box.type === 'uuid' && XMP.equals(await file.read(box.start, XMP.length))) own.push(box);
  const size = [...told, ...own].reduce((sum, { start, end }) => sum + end - start, 0);
  if (size === 0 || size > MOST_BYTES) return null;
  const ofMovie = [];
  for (const box of told) ofMovie.push({ type: box.type, bytes: await whole(file, box) });
  const words = [];
  for (const box of own) words.push(await whole(file, box));
  return { ofMovie, words };
}

/** FFmpeg writes the movie's description last, so that it can change its length. Null where it did not. */
async function movieWith({ ofMovie, words }: FilmTags, file: BoxFile) {
  const movie = (await boxes(file, 0, file.size)).at(-1);
  if (movie?.type !== 'moov') return null;
  const kept = [];
  for (const box of await boxes(file, movie.start, movie.end)) {
    if (!ofMovie.some(({ type }) => type === box.type)) kept.push(await whole(file, box));
  }
  const content = Buffer.concat([...kept, ...ofMovie.map(({ bytes }) => bytes)]);
  return { position: movie.start - HEADER_BYTES, bytes: Buffer.concat([boxOf('moov', content), ...words]) };
}

const HEADER_BYTES = 8;

async function whole(file: BoxFile, { type, start, end }: Box): Promise<Buffer> {
  const content = await file.read(start, end - start);
  if (content.length < end - start) throw new Error(`The film’s description could not be read: ${type}`);
  return boxOf(type, content);
}

function boxOf(type: string, content: Buffer): Buffer {
  const header = Buffer.alloc(HEADER_BYTES);
  header.writeUInt32BE(HEADER_BYTES + content.length);
  header.write(type, 4, 'latin1');
  return Buffer.concat([header, content]);
}
