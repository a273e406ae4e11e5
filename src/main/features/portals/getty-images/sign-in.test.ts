// @vitest-environment happy-dom
import { runInThisContext } from 'node:vm';
import { expect, test } from 'vitest';
import type { PortalPage } from '../../../../desktop/types.ts';
import { authenticateGettyWindow } from './sign-in.ts';

test.each([
  ['https://esp.gettyimages.example/sign-in', 'open sesame'],
  ['https://other.example/sign-in', ''],
])('the password goes into the form at %s: “%s”', async (address, typed) => {
  // The script compares this address with the one that the window reports: the origins agree in
  // the first case and differ in the second.
  Reflect.get(window, 'happyDOM').setURL(address);
  document.body.innerHTML = '<form><input type="text"><input type="password"><button type="submit"></button></form>';
  // Nothing is laid out in happy-dom, so each element is given a box; without one the scripts
  // would take the form for hidden.
  for (const element of document.querySelectorAll('*')) element.getClientRects = () => [{}] as unknown as DOMRectList;
  const page = {
    // The page has left since.
    window: { url: () => 'https://esp.gettyimages.example/', isDestroyed: () => false, show() {}, hide() {} },
    evaluate: async (script: string) => runInThisContext(script),
  } as unknown as PortalPage;
  const hosts = { portal: 'esp.gettyimages.example', domains: ['gettyimages.example'] };
  // One millisecond is enough for a single round: the form is filled in, and the pause after it
  // outlasts the limit.
  await authenticateGettyWindow(page, hosts, { username: 'ann', password: 'open sesame' }, { timeoutMs: 1 });
  expect(document.querySelector<HTMLInputElement>('[type=password]')?.value).toBe(typed);
});
