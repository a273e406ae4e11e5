import { setTimeout as wait } from 'node:timers/promises';
import type { PortalPage } from '../../../../desktop/types.ts';
import { ui } from '../../../../shared/ui.ts';
import type { Ending } from '../ending.ts';
import { within } from '../load-page.ts';
import { type Control, press, readyToPress } from '../page-input.ts';
import { PortalError } from '../types.ts';
import { inPage } from './page-scripts.ts';

interface WaitOptions {
  timeoutMs?: number;
  everyMs?: number;
  message?: string;
  /** Cuts the wait short when the batch ends. */
  ending?: Ending | undefined;
}

const closed = ui('Getty Images browser window was closed.');
const noControl = (selector: string) => ui`Could not find Getty control ${selector}.`;

/** Asks the page until it answers something other than false, nothing, 0 or an empty text. */
export async function waitFor<T>(page: PortalPage, condition: string, options: WaitOptions = {}): Promise<T> {
  const { timeoutMs = 15_000, everyMs = 350, message = ui('Timed out waiting for Getty Images.'), ending } = options;
  const deadline = Date.now() + timeoutMs;
  while (Date.now() < deadline) {
    const cause = ending?.cause();
    if (cause) throw cause;
    if (page.window.isDestroyed()) throw new PortalError(closed);
    const answer = await within(deadline - Date.now(), page.evaluate<T>(condition)).catch(() => null);
    if (answer) return answer;
    await (ending ? ending.pause(everyMs) : wait(everyMs));
  }
  throw new PortalError(message);
}

/** A click by the page itself, on the first rendered match. */
export async function clickSelector(page: PortalPage, selector: string, message = noControl(selector)): Promise<void> {
  const hasClicked = await page.evaluate<boolean>(
    inPage(`
      const element = all(${JSON.stringify(selector)}).find(isRendered);
      if (!element || !isEnabled(element)) return false;
      element.click();
      return true;
    `),
  );
  if (!hasClicked) throw new PortalError(message);
}

/** Makes the first match that can be used ready to be pressed. */
export async function findControl(page: PortalPage, selector: string, message = noControl(selector)): Promise<Control> {
  const control = await page.evaluate<Control | null>(
    inPage(`
      const element = all(${JSON.stringify(selector)}).find((one) => isRendered(one) && isEnabled(one));
      return element ? (${readyToPress})(element) : null;
    `),
  );
  if (!control) throw new PortalError(message);
  return control;
}

/** For controls that want the user's own press. */
export const pressSelector = async (page: PortalPage, selector: string, message?: string): Promise<void> =>
  press(page, await findControl(page, selector, message));

/** Types a value in place of what the field holds. */
export async function setInput(page: PortalPage, selector: string, value: string): Promise<void> {
  const field = `document.querySelector(${JSON.stringify(selector)})`;
  const isReady = await page.evaluate<boolean>(
    inPage(`
      const field = ${field};
      if (!field || field.disabled || !hasBox(field)) return false;
      field.focus();
      field.select();
      return true;
    `),
  );
  if (!isReady) throw new PortalError(ui`Getty upload page is missing visible field ${selector}.`);
  await page.send('Input.insertText', { text: value });
  await wait(150);
  await waitFor(page, `${field}?.value === ${JSON.stringify(value)}`, {
    timeoutMs: 5000,
    everyMs: 100,
    message: ui`Getty did not accept the value for ${selector}.`,
  });
}
