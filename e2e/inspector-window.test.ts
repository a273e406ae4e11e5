import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import sharp from 'sharp';
import { afterEach, expect, test } from 'vitest';
import type { WorkspaceApi } from '../src/shared/bridge/workspace.ts';
import { type Computer, LOGIN, openComputer, showFolder, signIn, WORKSPACE } from './support/signed-in.ts';

declare const ferlane: WorkspaceApi;

const folder = mkdtempSync(join(tmpdir(), 'ferlane-photos-'));
let computer: Computer;
afterEach(async () => {
  await computer?.close();
  rmSync(folder, { recursive: true, force: true });
});

/** On a signal the program's clock jumps ahead, as after the computer has slept. */
const clock = 'let slept=0;const now=Date.now;Date.now=()=>now()+slept;process.on("SIGUSR2",()=>{slept=36e4})';
const NODE_OPTIONS = `--import=data:text/javascript,${encodeURIComponent(clock)}`;

const titles = (page: Page) =>
  page.evaluate(async (directory) => {
    const assets = await ferlane.getCachedDirectoryAssets(directory);
    return Object.fromEntries(assets.map(({ name, metadata }) => [name, metadata?.title]));
  }, folder);

test('the end of a window, a session or the program keeps what was being typed, and a new file name reaches the gallery', async () => {
  const picture = sharp({ create: { width: 600, height: 400, channels: 3, background: '#468' } }).jpeg();
  for (const name of ['one.jpg', 'two.jpg']) await picture.clone().toFile(join(folder, name));
  computer = await openComputer();
  const { program, page } = await computer.openWorkspace({ env: { NODE_OPTIONS } });
  await showFolder(page, folder);
  const detach = async (name: string) => {
    await page.locator(`.asset-card[data-asset-name="${name}"]`).click();
    await page.locator('#detach-inspector').click();
    const inspector = await program.page('inspector=1');
    await inspector.locator('#asset-name', { hasText: name }).waitFor();
    return inspector;
  };

  const first = await detach('one.jpg');
  await first.locator('#title-input').fill('Typed as the inspector');
  await first.close({ runBeforeUnload: true });
  await page.locator('.inspector').waitFor();
  await page.locator('#detach-inspector').click();
  const next = await program.page('inspector=1');
  await next.locator('#title-input:focus').waitFor();
  await next.keyboard.type(' closd');
  await next.keyboard.press('ArrowLeft');
  await next.close({ runBeforeUnload: true });
  await page.locator('#title-input:focus').waitFor();
  await page.keyboard.type('e');

  // Writing goes on at the same place, whatever window shows the inspector and whatever the file is called meanwhile.
  await page.locator('.asset-card[data-asset-name="two.jpg"]').click();
  await page.locator('#description-input').fill('A har');
  await page.locator('#description-input').press('ArrowLeft');
  await page.locator('#detach-inspector').click();
  const second = await program.page('inspector=1');
  await second.locator('#description-input:focus').waitFor();
  await second.keyboard.type('qu');
  await second.locator('#asset-name').dblclick();
  await second.locator('.inline-filename-editor').fill('other');
  await second.keyboard.press('Enter');
  await second.keyboard.type('iet ');
  await second.locator('#asset-name', { hasText: 'other.jpg' }).waitFor();
  await second.locator('#asset-name').dblclick();
  await second.locator('.inline-filename-editor').fill('renamed');
  await second.locator('#return-inspector').click();
  await page.locator('.asset-card.selected[data-asset-name="renamed.jpg"]').waitFor();
  await page.locator('#description-input:focus').waitFor();
  await page.keyboard.type('bou');
  expect(await page.locator('#description-input').inputValue()).toBe('A haquiet bour');
  await page.locator('#asset-name', { hasText: 'renamed.jpg' }).waitFor();
  await page.locator('#title-input').fill('Typed as the workspace closed');
  // The server has to confirm the session before the page's last words are let in.
  computer.server.steer('session', { waitFor: new Promise((resolve) => setTimeout(resolve, 2000)) });
  process.kill(program.pid, 'SIGUSR2');
  await page.close({ runBeforeUnload: true });
  await program.ended;

  const again = await computer.start();
  const restored = await again.page(WORKSPACE);
  await restored.locator('.asset-card').first().waitFor();
  expect(await titles(restored)).toEqual({
    'one.jpg': 'Typed as the inspector closed',
    'renamed.jpg': 'Typed as the workspace closed',
  });

  await restored.locator('.asset-card[data-asset-name="one.jpg"]').click();
  await restored.locator('#title-input').fill('Typed as the session ended');
  computer.server.expireSessions();
  restored.evaluate(() => ferlane.refreshAccount()).catch(() => {});
  await signIn(await again.page(LOGIN));
  await expect.poll(() => restored.isClosed()).toBe(true);
  const last = await again.page(WORKSPACE);
  await last.locator('.asset-card[data-asset-name="one.jpg"]').click();
  expect(await last.locator('#title-input').inputValue()).toBe('Typed as the session ended');

  await last.locator('#title-input').fill('Typed as the program quit');
  last.evaluate(() => ferlane.quitApp()).catch(() => {});
  await again.ended;
  const written = execFileSync('exiftool', ['-s3', '-XMP:Title', join(folder, 'one.jpg')], { encoding: 'utf8' });
  expect(written).toBe('Typed as the program quit\n');
});
