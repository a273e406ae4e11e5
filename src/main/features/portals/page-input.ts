import type { PortalPage } from '../../../desktop/types.ts';
import type { Ending } from './ending.ts';
import { PortalError } from './types.ts';

export interface Point {
  x: number;
  y: number;
}

/** A press of the mouse that the page must take for the user's. */
export async function pressMouse(page: PortalPage, point: Point): Promise<void> {
  const press = { ...point, button: 'left', clickCount: 1 };
  await page.send('Input.dispatchMouseEvent', { type: 'mouseMoved', ...point });
  await page.send('Input.dispatchMouseEvent', { type: 'mousePressed', ...press });
  await page.send('Input.dispatchMouseEvent', { type: 'mouseReleased', ...press });
}

interface FileChoice {
  files: string[];
  /** Makes the page open its file chooser. */
  open(): Promise<void>;
  limitMs: number;
  /** The page gets the files right after this. */
  onGiven?: () => void;
  texts: { notOpened: string; noInput: string };
}

/** Answers the next file chooser of the page, so that no dialog opens; a batch that has ended gives no files. */
export async function chooseFiles(page: PortalPage, { step, cause }: Ending, choice: FileChoice): Promise<void> {
  const { files, open, limitMs, onGiven, texts } = choice;
  for (const command of ['Page.enable', 'DOM.enable']) await step(() => page.send(command));
  let timer: NodeJS.Timeout | undefined;
  let stopListening = () => {};
  const chosen = new Promise<void>((resolve, reject) => {
    timer = setTimeout(() => reject(new PortalError(texts.notOpened)), limitMs);
    stopListening = page.on('Page.fileChooserOpened', ({ backendNodeId }) => {
      if (cause()) return;
      if (!backendNodeId) return reject(new PortalError(texts.noInput));
      onGiven?.();
      page.send('DOM.setFileInputFiles', { files, backendNodeId }).then(() => resolve(), reject);
    });
  });
  chosen.catch(() => {});
  try {
    await step(() => page.send('Page.setInterceptFileChooserDialog', { enabled: true }));
    await open();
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
