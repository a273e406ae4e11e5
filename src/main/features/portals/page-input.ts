import type { PortalPage } from '../../../desktop/types.ts';
import type { Ending } from './ending.ts';
import { within } from './load-page.ts';
import { PortalError } from './types.ts';

/** Some pages listen to the mouse alone: what the keyboard has not done by then needs it. */
export const MOUSE_AFTER_MS = 4000;

/** Something that can be pressed: where it lies, and whether it has the keyboard now and takes the Enter key. */
export interface Control {
  x: number;
  y: number;
  isFocused: boolean;
}

/** A function for scripts in the page: makes an element ready to be pressed, and answers its `Control`. */
export const readyToPress = `(element) => {
  element.scrollIntoView({ block: 'center', inline: 'center' });
  element.focus();
  const { x, y, width, height } = element.getBoundingClientRect();
  const takesEnter = element.localName === 'button' || element.role === 'combobox';
  const isFocused = takesEnter && document.activeElement === element;
  return { x: x + width / 2, y: y + height / 2, isFocused };
}`;

/**
 * Presses a control so that the page must take it for the user's doing: with the keyboard where that is enough, as the
 * mouse brings a hidden window up.
 */
export const press = (page: PortalPage, control: Control): Promise<void> =>
  control.isFocused ? pressEnter(page) : pressMouse(page, control);

async function pressEnter(page: PortalPage): Promise<void> {
  const key = { key: 'Enter', code: 'Enter', windowsVirtualKeyCode: 13 };
  await page.send('Input.dispatchKeyEvent', { type: 'keyDown', text: '\r', ...key });
  await page.send('Input.dispatchKeyEvent', { type: 'keyUp', ...key });
}

export async function pressMouse(page: PortalPage, { x, y }: Control): Promise<void> {
  const wasHidden = !page.window.isVisible();
  const button = { x, y, button: 'left', clickCount: 1 };
  await page.send('Input.dispatchMouseEvent', { type: 'mouseMoved', x, y });
  await page.send('Input.dispatchMouseEvent', { type: 'mousePressed', ...button });
  await page.send('Input.dispatchMouseEvent', { type: 'mouseReleased', ...button });
  if (wasHidden) page.window.hide();
}

interface FileChoice {
  files: string[];
  /** Finds what opens the page's file chooser. */
  find(): Promise<Control>;
  limitMs: number;
  /** The page gets the files right after this. */
  onGiven?: () => void;
  texts: { notOpened: string; noInput: string };
}

/** Answers the next file chooser of the page, so that no dialog opens; a batch that has ended gives no files. */
export async function chooseFiles(page: PortalPage, { step, cause }: Ending, choice: FileChoice): Promise<void> {
  const { files, find, limitMs, onGiven, texts } = choice;
  for (const command of ['Page.enable', 'DOM.enable']) await step(() => page.send(command));
  let timer: NodeJS.Timeout | undefined;
  let stopListening = () => {};
  let isOpen = false;
  const chosen = new Promise<void>((resolve, reject) => {
    timer = setTimeout(() => reject(new PortalError(texts.notOpened)), limitMs);
    stopListening = page.on('Page.fileChooserOpened', ({ backendNodeId }) => {
      if (cause() || isOpen) return;
      isOpen = true;
      if (!backendNodeId) return reject(new PortalError(texts.noInput));
      onGiven?.();
      page.send('DOM.setFileInputFiles', { files, backendNodeId }).then(() => resolve(), reject);
    });
  });
  chosen.catch(() => {});
  try {
    await step(() => page.send('Page.setInterceptFileChooserDialog', { enabled: true }));
    const control = await step(find);
    await step(() => press(page, control));
    await step(() => within(MOUSE_AFTER_MS, chosen));
    if (!isOpen && control.isFocused) await step(() => pressMouse(page, control));
    await step(() => chosen);
  } finally {
    clearTimeout(timer);
    stopListening();
    page.send('Page.setInterceptFileChooserDialog', { enabled: false }).catch(() => {});
  }
}

interface InputFiles {
  selector: string;
  files: string[];
  noInput: string;
}

/** Puts files into a file input, as if the user had chosen them; it may lie in a frame or be hidden. */
export async function setFileInput(page: PortalPage, { step }: Ending, input: InputFiles): Promise<void> {
  const { selector, files, noInput } = input;
  await step(() => page.send('DOM.enable'));
  const { root } = (await step(() => page.send('DOM.getDocument', { depth: -1, pierce: true }))) as {
    root: { nodeId: number };
  };
  const { nodeId } = (await step(() => page.send('DOM.querySelector', { nodeId: root.nodeId, selector }))) as {
    nodeId: number;
  };
  if (!nodeId) throw new PortalError(noInput);
  await step(() => page.send('DOM.setFileInputFiles', { files, nodeId }));
}
