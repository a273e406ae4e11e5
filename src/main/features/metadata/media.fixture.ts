import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { afterAll } from 'vitest';

/** A folder for one test file, removed at its end. */
export function createMediaFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), 'ferlane-metadata-'));
  afterAll(() => rmSync(folder, { recursive: true, force: true }));
  return folder;
}

export function run(program: string, ...args: string[]): string {
  return execFileSync(program, args, { encoding: 'utf8', stdio: ['ignore', 'pipe', 'pipe'], timeout: 20_000 });
}

/** Sets tags with the installed ExifTool: `tag(photo, 'XMP-dc:Title=Sunset')`. */
export function tag(file: string, ...assignments: string[]): void {
  run('exiftool', '-q', '-overwrite_original', ...assignments.map((assignment) => `-${assignment}`), file);
}

/** Every tag of a file as the installed ExifTool prints it, with its group. */
export function tagsOf(file: string): Record<string, unknown> {
  return JSON.parse(run('exiftool', '-json', '-a', '-G1', file))[0];
}

const SVG = '<svg xmlns="http://www.w3.org/2000/svg" width="120" height="80"><path d="M0 0h9v9z"/></svg>';
const POSTSCRIPT = '%!PS\n0 0 100 50 rectfill\nshowpage\n';

/** A small real picture of the kind its name says. */
export async function makePicture(folder: string, name: string): Promise<string> {
  const file = join(folder, name);
  const photo = sharp({ create: { width: 64, height: 48, channels: 3, background: '#a33' } });
  if (name.endsWith('.svg')) writeFileSync(file, SVG);
  else if (name.endsWith('.heic')) run('heif-enc', await makePicture(folder, `${name}.png`), '-o', file);
  else if (name.endsWith('.eps')) {
    writeFileSync(`${file}.ps`, POSTSCRIPT);
    run('gs', '-q', '-dBATCH', '-dNOPAUSE', '-sDEVICE=eps2write', `-sOutputFile=${file}`, `${file}.ps`);
  } else await photo.toFile(file);
  return file;
}
