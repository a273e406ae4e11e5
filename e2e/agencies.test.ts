import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterEach, expect, test } from 'vitest';
import { canServe, startTestServers, type TestServers } from '../src/main/integrations/transports/servers.fixture.ts';
import { copySamplePhotos } from './support/sample-photos.ts';
import { type Computer, openComputer, showFolder } from './support/signed-in.ts';
import { openStage, pagePause, type Stage } from './support/stage.ts';

const pictures = '.cache/pictures';
let computer: Computer | undefined;
let servers: TestServers | undefined;
let stage: Stage | undefined;
afterEach(async () => {
  await Promise.all([computer?.close(), servers?.stop(), stage?.close()]);
  [computer, servers, stage] = [undefined, undefined, undefined];
});

const card = (page: Page, title: string) =>
  page.locator('.connection-card', { has: page.getByRole('button', { name: title }) });
const row = (page: Page, agency: string) => page.getByRole('row', { name: agency });
const openSettings = (page: Page) => page.locator('[data-page="agency-inclusion"]').click();
const status = (page: Page, title: string) => card(page, title).getByRole('status').first();

test.skipIf(!canServe)(
  'agencies are connected with tested logins, take part in the delivery, and are there again after a restart',
  async () => {
    servers = await startTestServers();
    const { files } = servers;
    computer = await openComputer();
    const env = { NODE_EXTRA_CA_CERTS: files.certificate.file };
    const photos = join(computer.home, 'Photos');
    copySamplePhotos(photos);
    const { program, page } = await computer.openWorkspace({ env });
    await showFolder(page, photos);
    await page.locator('.asset-card').first().click();
    await page.getByRole('tab', { name: 'Agency delivery' }).click();
    await page.getByRole('button', { name: 'Open Agency settings' }).click();

    await page.getByRole('checkbox', { name: 'Include Shutterstock' }).check();
    await expect.poll(() => page.locator('.enabled-count').textContent()).toBe('1 enabled');
    await page.getByRole('button', { name: 'Shutterstock FTPS' }).click();
    const shutterstock = card(page, 'Shutterstock FTPS');
    await expect
      .poll(() => shutterstock.getByLabel('Server', { exact: true }).inputValue())
      .toBe('ftps.shutterstock.com');
    await shutterstock.getByLabel('Contributor username or email').fill(` ${files.username} `);
    await shutterstock.getByLabel('Password').fill('wrong');
    await shutterstock.getByLabel('Server', { exact: true }).fill(files.host);
    await shutterstock.getByRole('spinbutton').fill(String(files.ftpPort));
    const test = shutterstock.getByRole('button', { name: 'Test credentials' });
    const save = shutterstock.getByRole('button', { name: 'Save credentials' });
    await test.click();
    await expect
      .poll(() => status(page, 'Shutterstock FTPS').textContent())
      .toContain('Shutterstock rejected these credentials.');
    await shutterstock.getByLabel('Password').fill(files.password);
    await test.click();
    await expect.poll(() => save.isEnabled()).toBe(true);
    await save.click();
    await expect
      .poll(() => status(page, 'Shutterstock FTPS').textContent())
      .toBe(`Credentials saved · ${files.username}`);
    await expect
      .poll(() => row(page, 'Shutterstock').textContent())
      .toMatch(/ProvidedFTPSConnected - \d\d-\d\d-\d{4}$/);

    await page.getByRole('button', { name: 'Add agency' }).click();
    const add = card(page, 'Add agency');
    await add.getByLabel('Agency name').fill('constructor');
    await add.getByLabel('Connection type').selectOption('SFTP');
    expect(await add.getByRole('spinbutton').inputValue()).toBe('22');
    await add.getByLabel('Folder (optional)').fill('nowhere');
    await add.getByLabel('Contributor username or email').fill(files.username);
    await add.getByLabel('Password').fill(files.password);
    await add.getByLabel('Server', { exact: true }).fill(files.host);
    await add.getByRole('spinbutton').fill(String(files.sftpPort));
    await add.getByRole('button', { name: 'Test connection' }).click();
    await expect.poll(() => status(page, 'Add agency').textContent()).toMatch(/nowhere|folder/i);
    mkdirSync(join(files.folder, 'nowhere'));
    await add.getByRole('button', { name: 'Test connection' }).click();
    await add.getByRole('button', { name: 'Save agency' }).click();
    await expect.poll(() => status(page, 'Add agency').textContent()).toBe('Connected · agency added');
    await expect.poll(() => status(page, 'constructor').textContent()).toBe(`Credentials saved · ${files.username}`);
    await expect.poll(() => row(page, 'constructor').textContent()).toContain('ProvidedSFTPConnected');
    mkdirSync(pictures, { recursive: true });
    await page.screenshot({ path: join(pictures, 'agencies.png') });

    await program.stop();
    const again = (await computer.openWorkspace({ env })).page;
    await again.locator('.asset-card').first().click();
    await again.getByRole('tab', { name: 'Agency delivery' }).click();
    await expect.poll(() => again.getByLabel('constructor delivery status').inputValue()).toBe('To upload');
    await expect.poll(() => again.getByLabel('Shutterstock delivery status').count()).toBe(1);
    await again.screenshot({ path: join(pictures, 'agency-delivery.png') });
    await openSettings(again);
    await again.getByRole('button', { name: 'constructor' }).click();
    await card(again, 'constructor').getByRole('button', { name: 'Remove agency…' }).click();
    await again.getByRole('button', { name: 'Continue' }).click();
    await expect.poll(() => row(again, 'constructor').count()).toBe(0);
    await expect
      .poll(() => status(again, 'Shutterstock FTPS').textContent())
      .toBe(`Credentials saved · ${files.username}`);
    await again.locator('[data-folder-path]').first().click();
    await expect.poll(() => again.locator('.asset-card [title^="constructor"]').count()).toBe(0);
  },
);

test('opening a folder again saves nothing, whatever the agencies make of its files', async () => {
  stage = await openStage();
  const { page, calls } = stage;
  const saves = () =>
    (['saveAssetMetadata', 'saveAssetState', 'changeAssetStatuses'] as const).flatMap((name) => calls(name)).length;
  const lookAround = async () => {
    await page.locator('[data-folder-path]').last().click();
    for (const place of [0, 5, 12]) await page.locator('.asset-card').nth(place).click();
    await expect.poll(() => page.locator('.agency-row').count()).toBe(4);
  };
  await page.getByRole('tab', { name: 'Agency delivery' }).click();
  await lookAround();
  const first = saves();
  await lookAround();
  await pagePause(page, 500);
  expect(saves()).toBe(first);
});
