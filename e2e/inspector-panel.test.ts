import { afterEach, expect, test } from 'vitest';
import type { AccountStatus } from '../src/shared/records/account.ts';
import { openStage, type Stage, type StageOptions } from './support/stage.ts';

let stage: Stage;
afterEach(() => stage.close());

async function open(options: StageOptions = {}) {
  stage = await openStage(options);
  return stage.page;
}

test('the credit balance opens at either button, stays in the window and follows the account', async () => {
  const units = (available_units: number) => ({ available_units });
  const status = (total: number) => {
    const credits = { wallet: units(total), monthly: units(2000), package: units(3000) };
    return { authenticated: true, account: { email: 'ann@ferlane.example', credits } } as unknown as AccountStatus;
  };
  const page = await open({
    answers: { getAccountStatus: () => status(5000), refreshAccount: () => status(5500) },
  });
  const popover = page.locator('#inspector-credits-popover');
  const wallet = page.locator('#metadata-panel .inspector-credits-button');
  await wallet.click();
  await expect
    .poll(() => popover.innerText())
    .toMatch(/5\.5\s+Plan credits\s+2\s+Package credits\s+3\s+Other credits\s+0\.5/);
  expect(await wallet.getAttribute('aria-expanded')).toBe('true');
  await wallet.click();
  await expect.poll(() => popover.isVisible()).toBe(false);

  await wallet.click();
  await page.locator('[data-tab=ai-settings]').click();
  await page.locator('#ai-settings-panel .inspector-credits-button').click();
  await expect.poll(() => popover.isVisible()).toBe(true);
  const { x = 0, width = 0 } = (await popover.boundingBox()) ?? {};
  expect(x + width).toBeLessThanOrEqual(1488);
  await stage.tell('onAccountChanged', { ...status(4000) });
  await expect.poll(() => popover.innerText()).toContain('Credits unavailable. Please retry.');
  await page.locator('.generate-metadata-button').evaluate((button: HTMLButtonElement) => {
    Object.assign(button, { disabled: true, textContent: 'Working' });
  });
  const copy = page.locator('.ai-settings-generate-button');
  await expect.poll(async () => [await copy.textContent(), await copy.isDisabled()]).toEqual(['Working', true]);
});

test('the inspector is widened by dragging and by keys, within what the gallery can spare', async () => {
  const page = await open({ width: 1440, storage: { 'ferlane.inspectorWidth': '5000' } });
  const handle = page.locator('.inspector-resize-handle');
  const width = async () => (await page.locator('.inspector').boundingBox())?.width;
  const stored = () => page.evaluate(() => localStorage.getItem('ferlane.inspectorWidth'));
  expect([await width(), await stored()]).toEqual([760, '5000']);
  await handle.press('Home');
  expect([await width(), await stored()]).toEqual([360, '360']);
  for (let press = 0; press < 5; press += 1) await handle.press('ArrowLeft');
  expect(await width()).toBe(440);

  await page.mouse.move(1440 - 437, 400);
  await page.mouse.down();
  await page.mouse.move(1440 - 540, 400);
  expect([await width(), await stored()]).toEqual([540, '440']);
  await page.mouse.up();
  expect(await stored()).toBe('540');
  await page.setViewportSize({ width: 1240, height: 900 });
  await expect.poll(width).toBe(540);
  await page.setViewportSize({ width: 1210, height: 900 });
  await expect.poll(width).toBe(530);
});

test('the preview key opens and closes the active photo, and types a blank in a field', async () => {
  const page = await open();
  const viewer = page.locator('.original-viewer');
  await page.locator('.asset-card').nth(1).click();
  await page.keyboard.press('Space');
  await expect.poll(() => viewer.isVisible()).toBe(true);
  expect(await viewer.locator('.original-name').textContent()).toBe(stage.library.assets[1]?.name);
  await page.keyboard.press('Space');
  await expect.poll(() => viewer.isVisible()).toBe(false);
  await expect.poll(() => viewer.locator('*').count()).toBe(0);
  await page.locator('#location-input').fill('Faro');
  await page.keyboard.press('Space');
  expect([await page.locator('#location-input').inputValue(), await viewer.isVisible()]).toEqual(['Faro ', false]);
});

test('the full-size view opens by double click, steps on with the arrow keys, and the gallery goes on from there', async () => {
  const page = await open();
  const names = await page
    .locator('.asset-card')
    .evaluateAll((cards) => cards.map((card) => card.getAttribute('data-asset-name')));
  const shown = () => page.locator('.original-name').textContent();
  await page.locator('.asset-card').nth(0).dblclick();
  await page.keyboard.press('ArrowRight');
  await expect.poll(shown).toBe(names[1]);
  await page.keyboard.press('Control+ArrowRight');
  await expect.poll(shown).toBe(names[2]);
  await page.keyboard.press('Escape');
  const focused = () => page.evaluate(() => (document.activeElement as HTMLElement).dataset.assetName);
  await expect.poll(focused).toBe(names[2]);
  expect(await page.locator('#asset-name').textContent()).toBe(names[2]);
  await page.locator('.video-play').focus();
  for (const key of ['Space', 'Control+ArrowLeft', 'Escape']) await page.keyboard.press(key);
  await expect.poll(focused).toBe(names[1]);
});

test('a label leads to its own field, the Tab key from field to field, and an arrow key to the keywords', async () => {
  const page = await open();
  const focused = () =>
    page.evaluate(() => document.activeElement?.id || document.activeElement?.textContent?.split(' ')[0]);
  await page.locator('.field-label-text', { hasText: 'Location' }).click();
  expect(await focused()).toBe('location-input');
  const keywordTools = ['Getty', 'Suggestions', 'Presets'];
  for (const id of ['editorial-input', 'illustration-input', ...keywordTools, 'releases-input']) {
    await page.keyboard.press('Tab');
    expect(await focused()).toBe(id);
  }
  const toggle = page.locator('.keyword-header-row [aria-pressed]');
  for (const [place, entry] of ['getty-keyword-input', 'keyword-entry-input'].entries()) {
    await toggle.nth(1 - place).click();
    await page.locator(`#${entry}`).click();
    for (const [key, id] of [
      ['Control+ArrowRight', entry],
      ['Shift+Tab', 'description-input'],
      ['Shift+Tab', 'title-input'],
      ['Tab', 'description-input'],
      ['Tab', entry],
      ['Tab', 'category-input'],
      ['Shift+Tab', entry],
    ] as const) {
      await page.keyboard.press(key);
      expect(await focused()).toBe(id);
    }
  }
  await page.locator('#title-input').focus();
  await page.keyboard.press('Tab');
  const description = await page.locator('#description-input').inputValue();
  expect(await page.evaluate(() => String(getSelection()))).toBe(description);
  const keywords = page.locator('.keyword');
  const count = await keywords.count();
  await page.locator('#keyword-entry-input').focus();
  for (const key of ['ArrowLeft', 'ArrowLeft', 'Enter', 'ArrowRight']) await page.keyboard.press(key);
  expect([await keywords.count(), await focused()]).toEqual([count - 1, 'keyword-entry-input']);
});

test('the detached studio takes the form apart and puts it together again', async () => {
  const page = await open({ query: { inspector: '1' } });
  const order = () =>
    page.locator('#metadata-panel').evaluate((panel) => [...panel.querySelectorAll('[id]')].map(({ id }) => id));
  const change = (name: string) =>
    page.evaluate((type) => void window.dispatchEvent(new Event(type)), `ferlane:inspector-layout-${name}`);
  await change('changing');
  const before = await order();
  await change('changed');
  expect(await page.locator('.detached-classification-flags input').count()).toBe(3);
  expect(await page.locator('.detached-asset-overview .detached-studio-copy').count()).toBe(2);
  // A keyword tool that came later stays with the keywords.
  await page.locator('.detached-keyword-card').evaluate((card) => {
    card.insertAdjacentHTML('beforeend', '<div class="keyword-presets-panel" id="late"></div>');
  });
  await change('changing');
  expect(await order()).toEqual(before.flatMap((id) => (id === 'releases-input' ? ['late', id] : [id])));
  expect(await page.locator('.detached-studio-copy, .detached-studio-bottom').count()).toBe(0);
  await page.locator('.getty-keywords-panel + #late').waitFor({ state: 'attached' });
});

test('a price keeps the cents after a comma, typed or pasted, and the mouse wheel leaves it alone', async () => {
  const page = await open();
  const price = page.locator('#price-input');
  await price.click();
  for (const [text, amount] of [
    ['89,5', '89.5'],
    ['1,250', '1250'],
    ['0.99', '0.99'],
  ] as const) {
    await price.press('Control+a');
    await page.keyboard.type(text);
    expect(await price.inputValue()).toBe(amount);
  }
  for (const [text, amount] of [
    ['1,250.00', '1250.00'],
    ['1.234,50', '1234.50'],
  ] as const) {
    await price.press('Control+a');
    await page.keyboard.insertText(text);
    expect(await price.inputValue()).toBe(amount);
  }
  await price.hover();
  for (const _ of [1, 2, 3]) await page.mouse.wheel(0, 60);
  expect(await price.inputValue()).toBe('1234.50');
});
