import { copyFile, mkdtemp, rm, stat } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import type { Page } from 'playwright-core';
import { openComputer, showFolder } from '../e2e/support/signed-in.ts';
import { writtenTags } from '../src/main/features/metadata/written-tags.ts';
import { createExifTool } from '../src/main/integrations/media-tools/exiftool.ts';
import { median, type PrintRow } from './figures.ts';
import { cachedPhotos } from './large-folder.ts';

const PHOTOS = 12;

/** Milliseconds since 1970. */
interface Save {
  left: number;
  stored: number;
  written: number;
}

/** A title typed in the real program: when the library has it, and when the file. */
export async function run(print: PrintRow): Promise<void> {
  const drawn = await cachedPhotos('camera', 36, [[6000, 4000]]);
  const folder = await mkdtemp(join(tmpdir(), 'ferlane-bench-'));
  const photos = drawn.slice(0, PHOTOS).map((path) => join(folder, basename(path)));
  const computer = await openComputer();
  try {
    await Promise.all(photos.map((path, n) => copyFile(drawn[n] ?? '', path)));
    const { page } = await computer.openWorkspace();
    await showFolder(page, folder);
    await page.waitForSelector('html[data-renderer-ready=true]', { state: 'attached' });

    const saves: Save[] = [];
    for (const path of photos) saves.push(await saveTitle(page, path));
    const writes: number[] = [];
    const exiftool = createExifTool();
    for (const path of photos) {
      const start = Date.now();
      await exiftool.writeTags(path, writtenTags({ title: 'Written by hand' }));
      writes.push(Date.now() - start);
    }
    await exiftool.close();

    const toLibrary = median(saves.map(({ left, stored }) => stored - left));
    const [toFile, bare] = [median(saves.map(({ stored, written }) => written - stored)), median(writes)];
    print({ figure: 'From leaving a field to the saved record', value: `${toLibrary} ms` });
    const ratio = (toFile / bare).toFixed(2);
    print({
      figure: 'From the saved record to the written file',
      value: `${toFile} ms`,
      reference: `${bare} ms`,
      ratio,
    });
  } finally {
    await computer.close();
    await rm(folder, { recursive: true, force: true });
  }
}

async function saveTitle(page: Page, path: string): Promise<Save> {
  await page.click(`.asset-card[data-asset-name="${basename(path)}"]`);
  await page.waitForFunction((name) => document.querySelector('#asset-name')?.textContent === name, basename(path));
  const title = `Typed for ${basename(path)}`;
  await page.fill('#title-input', title);
  const before = await stat(path);
  const storing = page.evaluate(whenStored, { path, title });
  // ExifTool puts a new file in the old one's place.
  const writing = changed(path, before.ino);
  await page.press('#title-input', 'Tab');
  return { ...(await storing), written: await writing };
}

/** Runs in the page. */
async function whenStored({ path, title }: { path: string; title: string }): Promise<Omit<Save, 'written'>> {
  const left = await new Promise<number>((resolve) => {
    document.addEventListener('focusout', () => resolve(Date.now()), { capture: true, once: true });
  });
  while ((await window.ferlane.getAssetState(path))?.metadata?.title !== title);
  return { left, stored: Date.now() };
}

async function changed(path: string, inode: number): Promise<number> {
  while ((await stat(path).catch(() => null))?.ino === inode) await new Promise((resolve) => setTimeout(resolve, 1));
  return Date.now();
}
