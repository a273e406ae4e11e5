import { createHash } from 'node:crypto';
import { copyFileSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { canServe, startTestServers, type TestServers } from '../src/main/integrations/transports/servers.fixture.ts';
import { copySamplePhotos } from './support/sample-photos.ts';
import { type Computer, openComputer, showFolder } from './support/signed-in.ts';

const PHOTOS = 6;
let computer: Computer;
let servers: TestServers;
let home: string;
let folder: string;

beforeAll(async () => {
  home = mkdtempSync(join(tmpdir(), 'ferlane-deliveries-'));
  folder = join(home, 'Photos');
  mkdirSync(folder);
  const drawn = copySamplePhotos(join(home, 'drawn'));
  for (let n = 0; n < PHOTOS; n++) copyFileSync(drawn[n] ?? '', join(folder, `photo_${n}.jpg`));
  servers = await startTestServers();
  writeFileSync(join(home, 'servers.pem'), servers.files.certificate.text);
  computer = await openComputer();
});
afterAll(async () => {
  await computer.close();
  await servers.stop();
  rmSync(home, { recursive: true, force: true });
});

const sha256 = (file: string) => createHash('sha256').update(readFileSync(file)).digest('hex');

test.runIf(canServe)('photos are sent from the inspector, and arrive as they lie on the disk', async () => {
  const { login, folder: arrived } = servers.byName.FTPS;
  const env = { NODE_EXTRA_CA_CERTS: join(home, 'servers.pem') };
  const { page } = await computer.openWorkspace({ env });
  await page.evaluate(async (server) => {
    const agency = { ...server, name: 'My agency', folder: '' };
    const tested = await window.ferlane.testCustomAgency(agency);
    if (!tested.ok) throw new Error(tested.error);
    await window.ferlane.saveCustomAgency(agency);
    const choice = { enabled: true, photos: true, videos: true, exclusive: false };
    await window.ferlane.saveAgencyInclusion({ 'My agency': choice });
  }, login);
  await showFolder(page, folder);
  await page
    .locator('.asset-card')
    .nth(PHOTOS - 1)
    .waitFor();
  await page.locator('.asset-card').first().click();
  await page.keyboard.press('Control+a');
  await page.getByRole('tab', { name: 'Agency delivery' }).click();
  await page.getByLabel('Select My agency for upload').check();
  await page.locator('#upload-now:not([disabled])').click();
  await page.getByText(`${PHOTOS}/${PHOTOS} selected items moved to the upload queue.`).waitFor();

  const names = Array.from({ length: PHOTOS }, (_, n) => `photo_${n}.jpg`);
  await expect.poll(() => readdirSync(arrived).sort(), { timeout: 60_000 }).toEqual(names);
  await page.click('.sidebar-page-link[data-page=upload-queue]');
  await page.getByText(`${PHOTOS} recorded`).waitFor();
  for (const name of names) expect(sha256(join(arrived, name))).toBe(sha256(join(folder, name)));
  await page.getByRole('button', { name: '← Library' }).click();
  await expect.poll(() => page.locator('#agency-list select').inputValue()).toBe('Uploaded');
});
