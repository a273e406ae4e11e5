import { execFileSync } from 'node:child_process';
import { appendFileSync, existsSync, mkdirSync, mkdtempSync, readdirSync, rmSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, afterEach, expect, test, vi } from 'vitest';
import { hashFile } from '../../platform/hash-file.ts';
import { tag, tagsOf } from '../metadata/media.fixture.ts';
import { createSilentCopies } from './silent-copies.ts';

const disks = vi.hoisted(() => ({ free: {} as Record<string, number> }));
const GIB = 1024 ** 3;
vi.mock('node:fs/promises', async (load) => {
  const real = await load<typeof import('node:fs/promises')>();
  const statfs = async (folder: string) => {
    const [, free = 100 * 1024 ** 3] = Object.entries(disks.free).find(([part]) => folder.includes(part)) ?? [];
    return { bavail: BigInt(free), bsize: 1n };
  };
  return { ...real, statfs };
});

const folder = mkdtempSync(join(tmpdir(), 'ferlane-silent-'));
afterAll(() => rmSync(folder, { recursive: true, force: true }));
afterEach(() => {
  disks.free = {};
});

const film = join(folder, 'films', 'harbour.mp4');
mkdirSync(join(folder, 'films'));
const streams = [
  '-f',
  'lavfi',
  '-i',
  'testsrc=s=160x120:d=1',
  '-f',
  'lavfi',
  '-i',
  'sine=d=1',
  '-metadata',
  'title=Port',
];
execFileSync('ffmpeg', ['-v', 'error', ...streams, film]);
const tags = {
  'XMP-dc:Subject': 'boat',
  'Keys:Make': 'Nikon',
  'Keys:GPSCoordinates': '52.1, 4.3, 0',
  'UserData:Model': 'Z 9',
};
tag(film, ...Object.entries(tags).map(([name, value]) => `${name}=${value}`));
const original = await hashFile(film);

const retained: string[] = [];
const locateFfmpeg = vi.fn(() => 'ffmpeg');
const cache = join(folder, 'cache');
const create = () =>
  createSilentCopies({
    folder: cache,
    getDatabase: () => ({ getRetainedUploadSourcePaths: () => retained }),
    locateFfmpeg,
  });

test('the sound goes; picture, words, place and camera stay; the copy is made once', async () => {
  const copies = create();
  const [copy, same] = await Promise.all([1, 2].map(() => copies.createSilentVideoUploadCopy(film, original)));
  expect(same).toBe(copy);
  expect(copy).toMatchObject({ reusable: true, fingerprint: await hashFile(copy?.path ?? '') });
  const probe = [
    '-v',
    'error',
    '-show_entries',
    'stream=codec_type:format_tags=title',
    '-of',
    'csv=p=0',
    copy?.path ?? '',
  ];
  expect(execFileSync('ffprobe', probe, { encoding: 'utf8' }).trim().split('\n')).toEqual(['video', 'Port']);
  const [before, after] = [film, copy?.path ?? ''].map(tagsOf);
  const names = ['XMP-dc:Subject', 'Keys:Make', 'Keys:GPSCoordinates', 'UserData:Model', 'ItemList:Title'];
  expect(names.map((name) => after?.[name])).toEqual(names.map((name) => before?.[name] ?? 'missing'));
  execFileSync('ffmpeg', ['-v', 'error', '-xerror', '-i', copy?.path ?? '', '-f', 'null', '-']);

  expect(await create().createSilentVideoUploadCopy(film, original)).toEqual(copy);
  expect(locateFfmpeg).toHaveBeenCalledTimes(1);
  appendFileSync(copy?.path ?? '', 'damaged');
  expect((await copies.createSilentVideoUploadCopy(film, original))?.size).toBe(copy?.size);
  expect(await copies.createSilentVideoUploadCopy(join(folder, 'photo.jpg'), '')).toBeNull();
});

test('copies that no upload needs are deleted, and so is what a killed program left', async () => {
  const copies = create();
  const copy = await copies.createSilentVideoUploadCopy(film, original);
  const leftover = join(cache, 'x-building-1');
  mkdirSync(leftover);
  retained.push(film);
  await copies.cleanupUnusedSilentVideoCopies();
  expect([leftover, copy?.directory ?? ''].map(existsSync)).toEqual([false, true]);
  retained.pop();
  await copies.cleanupUnusedSilentVideoCopies();
  expect(existsSync(copy?.directory ?? '')).toBe(false);
});

test('the disk with more room is taken, and too little on both is told', async () => {
  disks.free = { cache: GIB / 2, films: 20 * GIB };
  const copies = create();
  const copy = await copies.createSilentVideoUploadCopy(film, original);
  expect(copy).toMatchObject({ reusable: false, directory: expect.stringContaining('films/.ferlane-silent-upload-') });
  const stays = () => existsSync(copy?.directory ?? '');
  await copies.cleanupUnusedSilentVideoCopies();
  expect(stays()).toBe(true);
  // The program was killed before the upload could delete it.
  await create().cleanupUnusedSilentVideoCopies();
  expect(stays()).toBe(false);
  disks.free = { cache: 10 * 1024 ** 2, films: 5 * 1024 ** 2 };
  await expect(create().createSilentVideoUploadCopy(film, original)).rejects.toMatchObject({
    message: expect.stringContaining('About 64 MB is required and 10 MB is available.'),
    failureCode: 'insufficient-disk-space',
  });
});

test('a source that changed, and quitting, leave nothing behind', async () => {
  const before = readdirSync(cache);
  await expect(create().createSilentVideoUploadCopy(film, 'another state')).rejects.toMatchObject({
    message: 'Could not remove audio from the upload copy: Source video changed while preparing the upload copy.',
    failureCode: 'video-audio-processing',
  });
  const copies = create();
  const copy = copies.createSilentVideoUploadCopy(film, 'a third one');
  copies.stop();
  await expect(copy).rejects.toMatchObject({ failureCode: 'video-audio-processing' });
  expect(copies.pending()).toEqual([]);
  expect(readdirSync(cache)).toEqual(before);
  expect(statSync(film).size).toBeGreaterThan(0);
});
