import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, dirname, join } from 'node:path';
import { afterAll, afterEach, expect, test, vi } from 'vitest';
import { readTagsOfMany } from './exiftool-batch.ts';
import { parseTagRecords } from './exiftool-records.ts';
import { locateFfmpeg, locateFfprobe } from './ffmpeg.ts';
import { ghostscriptExecutable } from './ghostscript.ts';
import { runProgram } from './run-program.ts';

const folder = mkdtempSync(join(tmpdir(), 'ferlane-tools-'));
afterAll(() => rmSync(folder, { recursive: true, force: true }));
afterEach(() => vi.unstubAllEnvs());
const warnings = vi.spyOn(console, 'warn').mockImplementation(() => {});

function place(...names: string[]): string {
  const file = join(folder, ...names);
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, '');
  return file;
}

test('FFmpeg is taken from the first place that has one, else by its bare name', () => {
  const onPath = join(folder, 'second');
  const places = { appRoot: folder, platform: 'linux' } as const;
  mkdirSync(join(folder, 'ffmpeg'));
  const env = { FERLANE_FFMPEG_PATH: join(folder, 'own'), PATH: ['/none', onPath].join(delimiter) };
  expect(locateFfmpeg({ ...places, env })).toBe('ffmpeg');
  expect(locateFfmpeg({ ...places, env })).toBe('ffmpeg');
  expect(warnings).toHaveBeenCalledOnce();
  const nearer = [['second', 'ffmpeg'], ['vendor', 'ffmpeg'], ['ffmpeg', 'ffmpeg'], ['own']];
  for (const names of nearer) {
    const file = place(...names);
    expect(locateFfmpeg({ ...places, env })).toBe(file);
  }
  expect(locateFfprobe('ffmpeg')).toBeNull();
  expect(locateFfprobe(join(onPath, 'ffmpeg'))).toBeNull();
  const probe = place('second', 'ffprobe');
  expect(locateFfprobe(join(onPath, 'ffmpeg'))).toBe(probe);
});

test('on Windows the newest installed Ghostscript is taken', () => {
  const env = { ProgramFiles: folder, PATH: '' };
  expect(ghostscriptExecutable('win32', env)).toBeNull();
  place('gs', 'gs9.56.1', 'bin', 'gswin64c.exe');
  const newest = place('gs', 'gs10.02.1', 'bin', 'gswin32c.exe');
  expect(ghostscriptExecutable('win32', env)).toBe(newest);
});

test('a program that fails, hangs, floods or is stopped rejects with its reason', async () => {
  const node = (script: string, options = {}) => runProgram(process.execPath, ['-e', script], options);
  expect((await node('process.stdout.write("ö")')).stdout.toString()).toBe('ö');
  await expect(node('console.error("no such codec"); process.exit(3)')).rejects.toMatchObject({
    message: 'no such codec',
    code: 3,
  });
  await expect(node('setInterval(() => {}, 1000)', { timeoutMs: 200 })).rejects.toThrow();
  await expect(node('console.log("x".repeat(9999))', { maxOutputBytes: 100 })).rejects.toThrow('maxBuffer');
  await expect(node('setInterval(() => {}, 1000)', { signal: AbortSignal.timeout(200) })).rejects.toThrow('aborted');
  await expect(runProgram('no-such-program', [])).rejects.toMatchObject({ code: 'ENOENT' });
});

test('file names are names for ExifTool, whatever they contain', async () => {
  const names = ['-夕日 #1 [a].svg', 'a\n-Title=changed\n-overwrite_original\n.svg', 'b .svg'];
  const files = names.map((name) => join(folder, name));
  for (const file of files) writeFileSync(file, '<svg xmlns="http://www.w3.org/2000/svg"><title>Hill</title></svg>');
  const records = await readTagsOfMany(files, ['Title']);
  expect(records).toEqual(files.map((SourceFile) => ({ SourceFile, Title: 'Hill' })));
});

test('a file that would keep ExifTool busy for hours costs its own tags and nothing else', async () => {
  const [open, close] = ['<rdf:Bag><rdf:li>', '</rdf:li></rdf:Bag>'].map((tag) => tag.repeat(40_000));
  const words = (text: string) =>
    `<svg xmlns="http://www.w3.org/2000/svg"><metadata><x:xmpmeta xmlns:x="adobe:ns:meta/"><rdf:RDF xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#"><rdf:Description xmlns:dc="http://purl.org/dc/elements/1.1/"><dc:subject>${text}</dc:subject></rdf:Description></rdf:RDF></x:xmpmeta></metadata></svg>`;
  const texts = [
    '<rdf:Bag><rdf:li>sea</rdf:li></rdf:Bag>',
    `${open}${close}`,
    '<rdf:Bag><rdf:li>sky</rdf:li></rdf:Bag>',
  ];
  const files = texts.map((text, index) => {
    const file = join(folder, `nested-${index}.svg`);
    writeFileSync(file, words(text));
    return file;
  });
  const records = await readTagsOfMany(files, ['Subject']);
  expect(records?.sort((a, b) => String(a.SourceFile).localeCompare(String(b.SourceFile)))).toEqual([
    { SourceFile: files[0], Subject: 'sea' },
    { SourceFile: files[1] },
    { SourceFile: files[2], Subject: 'sky' },
  ]);
}, 60_000);

test('the bundled ExifTool reads where none is installed; without Perl that is said once', async () => {
  const file = join(folder, 'drawing.svg');
  writeFileSync(file, '<svg xmlns="http://www.w3.org/2000/svg"><title>1.50</title></svg>');
  vi.stubEnv('PATH', join(folder, 'perl-only'));
  mkdirSync(join(folder, 'perl-only'));
  symlinkSync('/usr/bin/perl', join(folder, 'perl-only', 'perl'));
  expect(await readTagsOfMany([file], ['Title'])).toEqual([{ SourceFile: file, Title: '1.50' }]);

  rmSync(join(folder, 'perl-only', 'perl'));
  warnings.mockClear();
  for (const _batch of [1, 2]) expect(await readTagsOfMany([file], ['Title'])).toBeNull();
  expect(warnings).toHaveBeenCalledOnce();
});

test('values that look like numbers stay the texts they are', () => {
  const json = '[{ "SourceFile": "/a, 1:2.jpg", "Title": 1.50, "Subject": [1984,"say \\"7\\" [8]",-1e3,true] }]';
  expect(parseTagRecords(json)).toEqual([
    { SourceFile: '/a, 1:2.jpg', Title: '1.50', Subject: ['1984', 'say "7" [8]', '-1e3', 'true'] },
  ]);
});
